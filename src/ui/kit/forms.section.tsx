/*
 * Shows the rows that forms are built from, grouped as they would stand in a form, with long
 * labels and help texts among them. The text fields receive a signal itself and read and write it
 * on their own. The picker and the dropdown receive a plain value, so their handlers write the
 * signal and the component has to render again to pass the result down.
 */
import { signal } from '@preact/signals';
import { ChoiceChipGroup } from '../inputs/choices.tsx';
import {
  DraftRestoreBar,
  DropDownField,
  FieldGroup,
  FieldPair,
  FieldSection,
  FormSectionLabel,
  LabeledTextField,
  LabelledSegmentedField,
  PickerField,
} from '../inputs/form-rows.tsx';
import { AppTextInput, BareTextInput, FormTextInput, InputFrame } from '../inputs/text-inputs.tsx';
import { icons } from '../look/icons.tsx';
import { longText, nothing, States } from './sample.tsx';

export const title = 'Form rows';

/**
 * Shared by five fields, so typing in the first title also fills the other title, the phone, the
 * password and the e-mail sample.
 */
const text = signal('');
const secret = signal('secret');
/**
 * Starts filled so that the date picker can be cleared; `clear` then leaves an empty string, the
 * same value that the time picker beside it starts with.
 */
const day = signal('11.23 周六');
/**
 * `undefined` is a real choice here and not a missing one: it matches the first row of `orders`,
 * so the field opens on '不关联'.
 */
const order = signal<number | undefined>(undefined);
/**
 * The values are numbers or `undefined`, and `as const` lets the type of the selected value follow
 * from them. The last row tests an overlong label.
 */
const orders = [
  [undefined, '不关联'],
  [7, '11.23 周六 · 小白 · 初音未来'],
  [8, longText],
] as const;
/**
 * Used by both the chip group and the segmented field, with 1 and 2 selected, so that the two
 * looks show different choices.
 */
const people = [
  [1, '单人'],
  [2, '双人'],
] as const;

/**
 * Subscribed to `day` and `order`, whose values it reads. Typing changes `text` or `secret`, which
 * are passed on unread, and so does not render the whole section again.
 */
export default function Forms() {
  const clear = () => {
    day.value = '';
  };
  return (
    <States>
      <DraftRestoreBar name="小白 · 初音未来" onRestore={nothing} onDiscard={nothing} />
      <div>
        <FieldGroup label="标题">
          <AppTextInput value={text} hint="例如：买胶带、给小白发精修" />
        </FieldGroup>
        <FieldPair>
          <FieldGroup label="截止日期">
            <PickerField
              value={day.value}
              placeholder="不设截止"
              icon={icons.calendar}
              onTap={nothing}
              onClear={clear}
            />
          </FieldGroup>
          <FieldGroup label="时间（非必选）">
            <PickerField value="" placeholder="不设时间" icon={icons.clock} onTap={nothing} />
          </FieldGroup>
        </FieldPair>
        <FieldGroup label="关联单子（可选）" highlighted help="没有识别到单子，请自己选。">
          <DropDownField
            options={orders}
            value={order.value}
            onSelect={(value) => {
              // Choosing the second row stores 7, and the render that follows hands 7 back as
              // `value`.
              order.value = value;
            }}
          />
        </FieldGroup>
        <FieldGroup label={longText} help={longText}>
          <PickerField
            value={longText}
            placeholder="日期"
            icon={icons.calendar}
            onTap={nothing}
            onClear={clear}
          />
        </FieldGroup>
        <FieldGroup label="日期">
          <PickerField value="11.23 周六" placeholder="日期" icon={icons.calendar} />
        </FieldGroup>
        <FieldGroup label="人数">
          <ChoiceChipGroup options={people} value={1} onSelect={nothing} />
        </FieldGroup>
      </div>
      <div>
        <FieldSection label="标题">
          <FormTextInput value={text} />
        </FieldSection>
        <LabelledSegmentedField
          label="人数"
          keyPrefix="people"
          options={people}
          value={2}
          onSelect={nothing}
        />
      </div>
      <div>
        <FormSectionLabel label="手机号" first>
          <InputFrame>
            <BareTextInput value={text} keyboard="phone" />
          </InputFrame>
        </FormSectionLabel>
        <FormSectionLabel label="密码">
          <InputFrame>
            <BareTextInput value={text} />
          </InputFrame>
        </FormSectionLabel>
      </div>
      <div>
        <LabeledTextField label="当前密码" value={secret} obscured />
        <LabeledTextField label="新邮箱" value={text} keyboard="email" hint="name@example.com" />
      </div>
    </States>
  );
}
