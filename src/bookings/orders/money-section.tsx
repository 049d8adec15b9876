/*
 * Draws the part of the order form about the terms, the prices and the payments received. Controls
 * read the form's signals and write through `form.change`; a preset goes through
 * `form.choosePreset` instead. The chosen terms decide what else is seen: a field for the user's
 * own words, and a different look for the price part when the order is unpaid. Nothing is saved
 * from here, the editor state does that.
 */
import { useAppScope } from '../../app-scope.ts';
import { pickDay } from '../../state/pick-day.ts';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { DropDownField, FieldGroup, FieldPair, PickerField } from '../../ui/inputs/form-rows.tsx';
import { CheckRow } from '../../ui/inputs/switches.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { coop, coopLabels } from '../common/ledger-codes.ts';
import type { BookingEditorState } from './booking-editor-state.ts';
import { BookingFormSection, OrderTextField } from './form-section.tsx';
import css from './money-section.module.css';
import { presetChoices } from './order-choices.ts';
import type { OrderForm } from './order-form.ts';
import { isUnpaid } from './order-record.ts';

/**
 * For unpaid terms only the class of the price part changes. Its fields stay in place with their
 * values, so switching the terms back and forth doesn't by itself clear a price here. The field
 * for the user's own words, in contrast, is drawn only while those terms are chosen.
 */
export function MoneySection({ state }: { state: BookingEditorState }) {
  const { form } = state;
  const terms = form.fields.coop.value;
  // May be missing when no preset applies; the test id then ends in "null".
  const presetId = form.presetId.value;
  return (
    <BookingFormSection title="合作与价格">
      <FieldGroup label="合作方式">
        <ChoiceChipGroup
          options={coopLabels}
          value={terms}
          onSelect={(chosen) => form.change('coop', chosen)}
          keyPrefix="bk-coop"
        />
      </FieldGroup>
      {terms === coop.ownWords && (
        <OrderTextField state={state} field="coop_text" label="自定义" hint="自定义合作方式" maxLength={40} />
      )}
      <div class={isUnpaid(terms) ? css.unpaid : undefined}>
        <FieldGroup label="价位预设">
          <DropDownField
            options={presetChoices(state.options.value)}
            value={presetId}
            onSelect={(id) => form.choosePreset(id)}
            testId={`bk-preset-${presetId ?? 'null'}`}
          />
        </FieldGroup>
        <FieldPair>
          <OrderTextField state={state} field="price_total" label="总价（元）" keyboard="decimal" />
          <OrderTextField state={state} field="deposit" label="定金（元）" keyboard="decimal" />
        </FieldPair>
        <FieldPair>
          <OrderTextField state={state} field="balance" label="尾款（元）" keyboard="decimal" />
          <OrderTextField
            state={state}
            field="deliver_days"
            label="交片天数"
            keyboard="whole"
            maxLength={6}
            help={<Deadline form={form} />}
          />
        </FieldPair>
        <ReceivedRow form={form} field="deposit_received" label="已收定金" testId="bk-received-deposit" />
        <ReceivedRow form={form} field="balance_received" label="已收尾款" testId="bk-received-balance" />
        <div class={css.notice}>
          <NoticeBanner message="这里只是记录金额，Tavlo 不发起、不经手任何付款。" />
        </div>
      </div>
    </BookingFormSection>
  );
}

/**
 * Stands as help under the delivery days, and takes no room while the form has no deadline to
 * show.
 */
function Deadline({ form }: { form: OrderForm }) {
  const day = form.deadline.value;
  return day ? <span class={css.deadline}>交片截止 {day}</span> : null;
}

interface ReceivedRowProps {
  readonly form: OrderForm;
  /**
   * Each of these flags has a partner field with `_on` at the end, which holds the day. A further
   * name here needs such a partner in the form too.
   */
  readonly field: 'deposit_received' | 'balance_received';
  readonly label: string;
  readonly testId: string;
}

/**
 * One payment: whether it was received, and on which day. The day can be picked only once the box
 * is ticked, because the picker field gets no tap handler before that.
 */
function ReceivedRow({ form, field, label, testId }: ReceivedRowProps) {
  const { deps } = useAppScope();
  const isReceived = form.fields[field].value;
  // For `deposit_received` this reads `deposit_received_on`. The union type of `field` lets the
  // compiler check the built name.
  const date = form.fields[`${field}_on`].value;
  const pick = async () => {
    // The picker starts from the day already set. Closing it without a day leaves that one as it
    // is, so this way can change a day but not clear it.
    const day = await pickDay(deps.clock, date);
    if (day) form.change(`${field}_on`, day);
  };
  return (
    <div class={css.received}>
      <CheckRow
        label={label}
        checked={isReceived}
        onChange={(received) => form.change(field, received)}
        testId={testId}
      />
      <PickerField
        value={date}
        placeholder="日期"
        icon={icons.calendar}
        label={`${label}日期`}
        onTap={isReceived ? () => void pick() : undefined}
      />
    </div>
  );
}
