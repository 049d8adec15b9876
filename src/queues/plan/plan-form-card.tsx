/*
 * Draws the form over the signals of `PlanForm`: the text inputs are handed the signals
 * themselves, while day, place and props are read as values during rendering and written back by
 * callbacks. A new prop goes through `state.addProp`, which can show an error at the input;
 * ticking and removing go straight to the form. Once the form has both a day and a place with an
 * id, a card for the sun of that day and place joins them.
 */
import { useAppScope } from '../../app-scope.ts';
import { placeLabel } from '../../artwork/places/place-label.ts';
import { showPlacePickerSheet } from '../../artwork/places/place-picker-sheet.tsx';
import { pickDay } from '../../state/pick-day.ts';
import { SunSummaryCard } from '../../tools/photo-calendar/sun-summary-card.tsx';
import { ActionPillButton, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { FieldGroup, PickerField } from '../../ui/inputs/form-rows.tsx';
import { CheckRow } from '../../ui/inputs/switches.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import type { PlanForm } from './plan-form.ts';
import css from './plan-form-card.module.css';
import type { ShootPlanEditorState } from './shoot-plan-editor-state.ts';

/** The fields of a plan: who, when, where and with what. */
export function PlanFormCard({ state }: { state: ShootPlanEditorState }) {
  const { form } = state;
  return (
    <CardBox>
      <DayAndPlace form={form} />
      <FieldGroup label="角色">
        <AppTextInput value={form.character} maxLength={80} testId="sp-character" />
      </FieldGroup>
      <FieldGroup label="服装">
        <AppTextInput value={form.costume} maxLength={80} testId="sp-costume" />
      </FieldGroup>
      <FieldGroup label="道具清单">
        <Props form={form} />
        <div class={css.newProp}>
          <AppTextInput
            value={form.newProp}
            hint="添加道具，回车确认"
            maxLength={80}
            faulty={state.isFaulty(form.newProp)}
            testId="sp-prop-input"
            onSubmit={() => state.addProp()}
          />
          <ActionPillButton label="添加" compact testId="sp-prop-add" onTap={() => state.addProp()} />
        </div>
      </FieldGroup>
      <FieldGroup label="注意事项">
        <AppTextInput value={form.notes} lines={3} maxLength={2000} testId="sp-notes" />
      </FieldGroup>
    </CardBox>
  );
}

function DayAndPlace({ form }: { form: PlanForm }) {
  const { deps } = useAppScope();
  const [date, place] = [form.shootDate.value, form.place.value];
  // A result without a day leaves the former day in place, so backing out of the picker cannot
  // empty the field. Emptying it is the job of `onClear`.
  const pickDate = async () => {
    const day = await pickDay(deps.clock, date);
    if (day) form.shootDate.value = day;
  };
  // `undefined` leaves the place as it is. Null and a choice without a `placeId` both become null,
  // so a place picked here has an id whenever it is set.
  const pickPlace = async () => {
    const choice = await showPlacePickerSheet();
    if (choice !== undefined) form.place.value = choice?.placeId === undefined ? null : choice;
  };
  // Covers both no place and a place without an id: either way `where` is undefined and the sun
  // card is left out, though the field may still show the place's label.
  const where = place?.placeId === undefined ? undefined : String(place.placeId);
  return (
    <>
      <FieldGroup label="拍摄日期">
        <PickerField
          value={date}
          placeholder="选择日期"
          icon={icons.calendar}
          testId="sp-date"
          onTap={() => void pickDate()}
          onClear={() => {
            // The empty string stands for no day. It is falsy, so the sun card goes away with it.
            form.shootDate.value = '';
          }}
        />
      </FieldGroup>
      <FieldGroup label="拍摄地点">
        <PickerField
          value={place ? placeLabel(place) : ''}
          placeholder="在站内地点库里查找"
          icon={icons.pin}
          testId="sp-place"
          onTap={() => void pickPlace()}
          onClear={() => {
            form.place.value = null;
          }}
        />
      </FieldGroup>
      {date && where && (
        // The key makes a new card for each day and place: the former one's light must not show until the
        // reply comes.
        <SunSummaryCard
          key={`${date} ${where}`}
          where={{ place: where }}
          date={date}
          class={css.sun}
          testId="sp-sun"
        />
      )}
    </>
  );
}

/**
 * The index serves as key and as the argument of `setDone` and `removeProp`, so the rows must keep
 * the order of the whole list: filtering or sorting them here would tick or delete the wrong prop.
 * The text would not do as a key, since `addProp` lets the same text in twice.
 */
function Props({ form }: { form: PlanForm }) {
  return (
    <>
      {form.props.value.map(({ text, done }, index) => (
        <div key={index} class={`${css.prop} ${done ? css.done : ''}`} data-testid={`sp-prop-${index}`}>
          <CheckRow label={text} checked={done} onChange={(isDone) => form.setDone(index, isDone)} />
          <TopIconButton icon={icons.close} label={`删除 ${text}`} onTap={() => form.removeProp(index)} />
        </div>
      ))}
    </>
  );
}
