/*
 * Builds the forms for blocks that hold a list of entries: schedules, prices, and questions with
 * answers. Each form describes its texts as columns, and one shared component draws a row of
 * inputs per entry with buttons to delete and add. The rows live under `items` in the form state,
 * which makes the changes; nothing is kept here. Settings of the block as a whole stand before or
 * after the rows.
 */
import type { ComponentChildren } from 'preact';
import { ActionPillButton, ChipWrap, TopIconButton } from '../../../ui/inputs/buttons.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { icons } from '../../../ui/look/icons.tsx';
import { textOrEmpty } from '../../../values/json.ts';
import css from './block-forms.module.css';
import { type BlockFormProps, SwitchField, TextChoice, TextField } from './fields.tsx';

interface Column {
  /**
   * Names the text within an entry and is part of the input's test id, so it must be unique among
   * the columns of a list.
   */
  readonly key: string;
  readonly hint: string;
  /** In characters; one of more than 200 gets several lines. */
  readonly limit: number;
}

interface ItemRowsProps extends BlockFormProps {
  readonly columns: readonly Column[];
  readonly addLabel: string;
  /**
   * At this many rows the add button goes away. Rows beyond the limit are still drawn and can be
   * edited or deleted.
   */
  readonly limit?: number;
}

/** The entries of a list, each with the same few texts. */
function ItemRows({ form, columns, addLabel, limit = 50 }: ItemRowsProps) {
  // A row is changed and deleted by its place, but its element key comes from `keyOfRow`. With the
  // place as key, deleting the first of three rows would leave its input elements to the entry
  // that moves up.
  const rows = form.rows('items');
  return (
    <>
      {rows.map((row, place) => (
        <div key={form.keyOfRow(place)} class={css.row} data-testid={`row-${place}`}>
          <div class={css.cells}>
            {columns.map((column) => (
              <FormTextInput
                key={column.key}
                value={textOrEmpty(row[column.key])}
                onInput={(text) => form.setInRow('items', place, column.key, text)}
                hint={column.hint}
                label={column.hint}
                maxLength={column.limit}
                lines={column.limit > 200 ? 3 : 1}
                testId={`row-${place}-${column.key}`}
              />
            ))}
          </div>
          <TopIconButton
            icon={icons.trash}
            label="删除"
            testId={`row-${place}-delete`}
            onTap={() => form.deleteRow('items', place)}
          />
        </div>
      ))}
      {rows.length < limit && (
        <ChipWrap>
          <ActionPillButton
            label={addLabel}
            icon={icons.add}
            compact
            testId="row-add"
            onTap={() => form.addRow('items')}
          />
        </ChipWrap>
      )}
    </>
  );
}

const After = ({ children }: { children: ComponentChildren }) => <div class={css.after}>{children}</div>;

/**
 * Dates and times are plain texts here. Their limits fit the formats in the hints: 10 characters
 * for YYYY-MM-DD and 5 for HH:MM. Nothing in this form checks the format itself.
 */
const scheduleColumns: readonly Column[] = [
  { key: 'date', hint: '开始日期 YYYY-MM-DD', limit: 10 },
  { key: 'end_date', hint: '结束日期（选填）', limit: 10 },
  { key: 'time', hint: '时间 HH:MM（选填）', limit: 5 },
  { key: 'event', hint: '活动名称', limit: 60 },
  { key: 'venue', hint: '场馆 / 城市（选填）', limit: 60 },
  { key: 'role', hint: '出的角色（选填）', limit: 60 },
];

/**
 * The kind is a setting of the block; both kinds use the same columns, so switching keeps the
 * entries.
 */
export function ScheduleForm({ form }: BlockFormProps) {
  return (
    <>
      <TextChoice
        form={form}
        label="样式"
        name="kind"
        fallback="event"
        options={[
          ['event', '活动日程'],
          ['live', '直播日程'],
        ]}
      />
      <ItemRows form={form} columns={scheduleColumns} addLabel="添加一场" />
    </>
  );
}

/**
 * The price is free text, so it can hold a currency sign or words.
 */
const priceColumns: readonly Column[] = [
  { key: 'name', hint: '项目名', limit: 40 },
  { key: 'price', hint: '价格，如 ¥300', limit: 20 },
  { key: 'note', hint: '备注（选填）', limit: 80 },
];

export function PriceListForm({ form }: BlockFormProps) {
  return (
    <>
      <ItemRows form={form} columns={priceColumns} addLabel="添加一项" />
      <After>
        <TextField
          form={form}
          label="底部说明（选填）"
          name="footnote"
          limit={300}
          lines={4}
          hint="如：节假日加价、定金规则"
        />
      </After>
    </>
  );
}

/**
 * At 600 characters the answer passes the mark of 200 and gets three lines, while the question
 * stays on one.
 */
const faqColumns: readonly Column[] = [
  { key: 'title', hint: '问题', limit: 60 },
  { key: 'body', hint: '回答', limit: 600 },
];

/**
 * The row limit comes from the loaded catalog. Until that is there it is `undefined`, and the
 * default of 50 applies.
 */
export function FaqForm({ form }: BlockFormProps) {
  return (
    <>
      <ItemRows
        form={form}
        columns={faqColumns}
        addLabel="添加一条"
        limit={form.editor.data.value?.catalog.faqLimit}
      />
      <After>
        <SwitchField form={form} label="默认展开第一条" name="open_first" />
      </After>
    </>
  );
}
