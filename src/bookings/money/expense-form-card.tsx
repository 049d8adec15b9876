/*
 * Renders the card in which an expense is written or changed. It keeps no values of its own: the
 * fields come from the form's signals, and each input goes straight back through form.change,
 * which leads to a new rendering. Saving goes through the page's state, which also announces
 * success, while clearing speaks to the form directly. During a save the fields are inert and the
 * clearing button has no action.
 */
import { useAppScope } from '../../app-scope.ts';
import { pickDayKey } from '../../state/pick-day.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { DropDownField, FieldGroup, FieldPair, PickerField } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { formatListedDay } from '../../values/days.ts';
import { expenseCategories } from '../common/ledger-codes.ts';
import type { ExpenseEditorState } from './expense-editor-state.ts';
import css from './expense-form-card.module.css';
import type { ExpenseEvent } from './ledger-money.ts';

interface ExpenseFormCardProps {
  readonly state: ExpenseEditorState;
  /**
   * The events on offer. The one that the expense already belongs to may be absent, which
   * eventChoices makes up for.
   */
  readonly events: readonly ExpenseEvent[];
}

export function ExpenseFormCard({ state, events }: ExpenseFormCardProps) {
  const { deps } = useAppScope();
  const { form } = state;
  const busy = form.busy.value;
  // A finished save empties the form under a finger that may still be on the button, and a second
  // tap there would try to save the empty form.
  useChangeUnderFinger(busy);
  // Undefined while a new expense is being written. It decides the title and is part of the
  // drop-down's test id, together with the chosen event.
  const editedId = form.editedId.value;
  const { amount, category, date, eventId, note } = form.fields.value;
  const pickExpenseDate = async () => {
    // The picker starts from the date now in the form; when it yields no day, the form keeps that
    // date.
    const day = await pickDayKey(deps.clock, date);
    if (day) form.change('date', day);
  };
  return (
    <CardBox testId="bk-expense-form">
      <h2 class={css.title}>{editedId === undefined ? '记一笔支出' : '编辑支出'}</h2>
      {/* While saving nothing can be typed: the form is cleared afterwards. */}
      <div inert={busy}>
        <FieldGroup label="漫展 / 月份">
          <DropDownField
            options={eventChoices(events, eventId, deps.clock.now())}
            value={eventId}
            testId={`bk-expense-event-${editedId ?? 'null'}-${eventId ?? 'null'}`}
            onSelect={(id) => form.change('eventId', id)}
          />
        </FieldGroup>
        <FieldGroup label="类别">
          <ChoiceChipGroup
            keyPrefix="bk-category"
            options={expenseCategories}
            value={category}
            onSelect={(chosen) => form.change('category', chosen)}
          />
        </FieldGroup>
        <FieldPair>
          <FieldGroup label="金额（元）">
            <AppTextInput
              value={amount}
              keyboard="decimal"
              faulty={form.isFaulty('amount')}
              onInput={(text) => form.change('amount', text)}
              testId="bk-expense-amount"
            />
          </FieldGroup>
          <FieldGroup label="日期">
            <PickerField
              value={date}
              placeholder="选择日期"
              icon={icons.calendar}
              testId="bk-expense-date"
              onTap={() => void pickExpenseDate()}
            />
          </FieldGroup>
        </FieldPair>
        <FieldGroup label="备注">
          <AppTextInput
            value={note}
            onInput={(text) => form.change('note', text)}
            hint="例如：高铁往返"
            maxLength={400}
            testId="bk-expense-note"
          />
        </FieldGroup>
      </div>
      <div class={css.error}>
        <InlineMessageBox message={form.errorText.value} testId="bk-expense-error" />
      </div>
      <ChipWrap>
        <ActionPillButton
          label="清空"
          compact
          testId="bk-expense-clear"
          onTap={busy ? undefined : () => form.clear()}
        />
        <ActionPillButton
          label="保存"
          primary
          compact
          busy={busy}
          testId="bk-expense-save"
          onTap={() => void state.saveExpenseFromForm()}
        />
      </ChipWrap>
    </CardBox>
  );
}

/** The expense's event has an entry even if it is no longer offered: the drop-down would show another one. */
function eventChoices(events: readonly ExpenseEvent[], held: number | undefined, now: number) {
  // The type is spelled out because the list must also take an undefined id, for the choice
  // without an event. An archived event stays selectable and is marked as such.
  const choices: [number | undefined, string][] = events.map((event) => [
    event.id,
    `${event.title}（${formatListedDay(event.startDate, now)}）${event.isArchived ? ' · 已归档' : ''}`,
  ]);
  // An expense of event 4, with only 1 and 2 on offer, gets a last entry for 4 marked as
  // unavailable, so that the drop-down can show its value. An undefined event needs none, since
  // the first choice stands for it.
  if (held !== undefined && !choices.some(([id]) => id === held)) choices.push([held, '（已不可用）']);
  // The choice without an event always comes first, even when no events are on offer. ExpenseForm
  // sends its undefined as null, and the expense is then counted by the month of its date.
  return [[undefined, '不挂漫展（按日期归到月份）'] as const, ...choices];
}
