/*
 * Lets the user build the day's slots: rows to edit or remove one by one, a generator for a run,
 * and buttons to add one or clear them. The `SlotPlan` owns the slots and the generator's inputs;
 * the components here only read its signals and call its methods. The step itself redraws when the
 * number of slots changes, while each row follows its own slot. Times go through `TimeBox`, which
 * opens the clock picker and reports the choice to its parent.
 */
import { useComputed } from '@preact/signals';
import { useRef } from 'preact/hooks';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { pickClockTime } from '../../ui/inputs/date-time-pickers.tsx';
import { DropDownField } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import css from './auto-schedule.module.css';
import type { AutoScheduleState } from './auto-schedule-state.ts';
import { type SlotPlan, slotLengths } from './slot-plan.ts';
import { SlotTemplates } from './slot-templates.tsx';

/** The slots of the day, one by one or in a run. */
export function SlotsStep({ state }: { state: AutoScheduleState }) {
  const { plan } = state;
  const buttons = useRef<HTMLDivElement>(null);
  // Rows are keyed by index, so removing the second of three slots takes away the last row, and
  // the second row then shows what was the third slot.
  const count = plan.slotCount.value;
  return (
    <>
      {count === 0 && <p class={css.none}>还没有坑位。用下面“生成”一次排一组，或逐条加。</p>}
      {count > 0 && (
        <ol class={css.slots}>
          {Array.from({ length: count }, (_, index) => (
            <SlotRow key={index} plan={plan} index={index} />
          ))}
        </ol>
      )}
      <Generator plan={plan} />
      <div ref={buttons}>
        <ChipWrap>
          <ActionPillButton
            label="＋ 加一档"
            compact
            testId="as-add-slot"
            onTap={() => keepInPlace(buttons.current!, () => plan.addSlot())}
          />
          {count > 0 && (
            <ActionPillButton
              label="清空坑位"
              compact
              danger
              testId="as-clear-slots"
              onTap={() => void state.clearSlots()}
            />
          )}
        </ChipWrap>
      </div>
      <SlotTemplates state={state} />
    </>
  );
}

/** Scrolls by the height of the row that was added above, so that the button can be tapped again at once. */
function keepInPlace(buttons: HTMLElement, change: () => void): void {
  const top = () => buttons.getBoundingClientRect().top;
  // Has to be measured before the change. The value is relative to the viewport, so it also
  // reflects how far the sheet is scrolled.
  const before = top();
  change();
  // Both assertions rest on this step being drawn inside a `section` that has a parent element;
  // that parent is what scrolls.
  const sheet = buttons.closest('section')!.parentElement!;
  // The new row is not in the page yet when `change` returns, so the second measurement waits for
  // the next frame. A button that went from 400 to 452 scrolls the sheet by 52 and is back at 400,
  // as far as the sheet can scroll.
  requestAnimationFrame(() => sheet.scrollBy(0, top() - before));
}

/** Reads its slot through a signal of its own, so that a change redraws one row. */
function SlotRow({ plan, index }: { plan: SlotPlan; index: number }) {
  // A computed signal passes on only a changed result, and objects are compared by identity. An
  // edit must therefore keep the objects of the untouched slots, or their rows redraw too.
  const slot = useComputed(() => plan.slots.value[index]).value;
  // After a removal a row may run once more before its parent drops it, with an index past the
  // end.
  if (!slot) return null;
  // `slot` is the object drawn when the box was tapped, `peek` reads the list as it stands once a
  // time is picked. A slot replaced by an equal copy counts as another one, and the pick is
  // dropped.
  const edit = (edge: 'start' | 'end') => (time: string) => {
    // Skipped if slots of another phone were loaded while the time was picked: the index may be another
    // slot's.
    if (plan.slots.peek()[index] === slot) plan.editSlotTime(index, edge, time);
  };
  return (
    <li class={css.slot} data-testid={`as-slot-${index}`}>
      <span class={css.number}>{index + 1}</span>
      <TimeBox
        value={slot.start}
        label={`第 ${index + 1} 档开始`}
        testId={`as-slot-start-${index}`}
        onPick={edit('start')}
      />
      –
      <TimeBox
        value={slot.end}
        label={`第 ${index + 1} 档结束`}
        isEnd
        testId={`as-slot-end-${index}`}
        onPick={edit('end')}
      />
      <button
        type="button"
        class={css.remove}
        aria-label={`删除第 ${index + 1} 档`}
        data-testid={`as-slot-x-${index}`}
        onClick={() => plan.removeSlot(index)}
      >
        <PathIcon commands={icons.close} size={14} strokeWidth={2.4} />
      </button>
    </li>
  );
}

interface TimeBoxProps {
  /**
   * Empty while no time is set; the box then shows `--:--` and is read out as 未定.
   */
  readonly value: string;
  readonly label: string;
  /** The end of a slot may be 24:00. */
  readonly isEnd?: boolean;
  readonly testId: string;
  readonly onPick: (time: string) => void;
}

function TimeBox({ value, label, isEnd, testId, onPick }: TimeBoxProps) {
  const pick = async () => {
    const time = await pickClockTime(value, { isEnd });
    // Leaving the picker without a time changes nothing.
    if (time) onPick(time);
  };
  return (
    <button
      type="button"
      class={css.time}
      aria-label={`${label} ${value || '未定'}`}
      data-testid={testId}
      onClick={() => void pick()}
    >
      {value || '--:--'}
    </button>
  );
}

/**
 * Each field writes straight into the plan, so `generateSlots` takes no arguments. The count is
 * handed over as the signal itself, whereas start and length are read here and redraw the
 * generator when they change.
 */
function Generator({ plan }: { plan: SlotPlan }) {
  return (
    <div class={css.generator}>
      <div class={css.part}>
        从
        <TimeBox
          value={plan.genStart.value}
          label="从"
          testId="as-gen-start"
          onPick={(time) => plan.setGenStart(time)}
        />
      </div>
      <div class={css.part}>
        每档
        <div class={css.length}>
          <DropDownField
            options={slotLengths.map((minutes) => [minutes, `${minutes} 分钟`])}
            value={plan.genLength.value}
            label="每档"
            testId="as-gen-len"
            onSelect={(minutes) => plan.setGenLength(minutes)}
          />
        </div>
      </div>
      <div class={css.part}>
        共
        <div class={css.count}>
          <AppTextInput
            value={plan.genCount}
            onInput={(text) => plan.setGenCount(text)}
            keyboard="whole"
            maxLength={4}
            label="共几档"
            testId="as-gen-count"
          />
        </div>
        档
      </div>
      <ActionPillButton label="生成" compact testId="as-generate" onTap={() => plan.generateSlots()} />
    </div>
  );
}
