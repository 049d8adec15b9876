/*
 * Builds an .xlsx file from a ledger without a spreadsheet library. `workbookOf` describes four
 * sheets as columns with getters, and `sheetOf` runs these to get a grid of typed cells.
 * `zipWorkbook` then writes the XML parts of the package, with `sheetXml` and `cellXml` for the
 * grids, and zips them. The kind of a `Cell` decides its number format, so a getter has to mark
 * amounts and days with `cents` and `date`. Nothing in the ledger is changed on the way.
 */
import { strToU8, zipSync } from 'fflate';
import {
  coop,
  coopLabels,
  eventKinds,
  expenseCategories,
  peopleLabels,
  statusLabels,
} from '../../src/bookings/common/ledger-codes.ts';
import { daysBetween } from '../../src/values/days.ts';
import { escapeMarkup } from '../core/escape-markup.ts';
import { compareOrders } from './events.ts';
import type { Ledger } from './ledger.ts';
import type { Order } from './ledger-records.ts';
import { moneyByMonth, newestExpenses } from './money.ts';

/** Texts stay texts, whatever they look like. Days become dates, and cents yuan that can be summed. */
type Cell = string | number | null | { readonly cents: number } | { readonly day: string };

/**
 * What `sheetXml` needs of a column. The width counts characters of the default font, as the file
 * format does.
 */
interface ColumnHead {
  readonly heading: string;
  readonly width: number;
}

/**
 * Only `sheetOf` needs the getter. A `Sheet` keeps its columns as `ColumnHead`, so sheets with
 * different row types fit into one list.
 */
interface Column<Row> extends ColumnHead {
  readonly value: (row: Row) => Cell;
}

interface Sheet {
  readonly name: string;
  readonly columns: readonly ColumnHead[];
  /**
   * Each row has one cell per column, in the order of `columns`.
   */
  readonly rows: readonly (readonly Cell[])[];
}

const sheetOf = <Row>(name: string, rows: readonly Row[], columns: readonly Column<Row>[]): Sheet => ({
  name,
  columns,
  rows: rows.map((row) => columns.map(({ value }) => value(row))),
});

/**
 * The wrapper tells an amount from a count: `cents(12345)` is written as 123.45 in the yuan
 * format, while a `photo_count` of 12 stays 12.
 */
const cents = (amount: number): Cell => ({ cents: amount });
/**
 * Null and the empty string pass through `&&` unchanged and end as an empty cell, so no missing
 * day reaches `daysBetween`.
 */
const date = (day: string | null): Cell => day && { day };
const yesNo = (flag: boolean) => (flag ? '是' : '否');

/** The whole ledger as a file for spreadsheet programs. */
export function workbookOf(ledger: Ledger): Uint8Array {
  const { events, orders } = ledger.data;
  // Where `find` gives no event, the title is left empty.
  const titleOf = (eventId: number | null) => ledger.events.find(eventId)?.title ?? '';
  // The owner's wording counts only under the code `coop.ownWords` and only when it isn't empty.
  // Otherwise the code's label is used, and a code without a label leaves the cell empty.
  const coopOf = ({ coop: code, coop_text }: Order) =>
    (code === coop.ownWords && coop_text) || (coopLabels.get(code) ?? '');
  // `toSorted` works on a copy, so an export doesn't reorder the ledger's own list.
  const eventsByDay = events.toSorted((a, b) => (a.start_date < b.start_date ? -1 : 1));
  // The order of this list is the order of the tabs.
  return zipWorkbook([
    sheetOf('漫展', eventsByDay, [
      { heading: '标题', width: 28, value: (event) => event.title },
      { heading: '种类', width: 10, value: (event) => eventKinds.get(event.kind) ?? '' },
      { heading: '开始日期', width: 12, value: (event) => date(event.start_date) },
      { heading: '结束日期', width: 12, value: (event) => date(event.end_date) },
      { heading: '城市', width: 10, value: (event) => event.city },
      { heading: '场馆', width: 22, value: (event) => event.venue },
      { heading: '已归档', width: 8, value: (event) => yesNo(event.archived_at !== null) },
      { heading: '备注', width: 40, value: (event) => event.note },
    ]),
    sheetOf('单子', orders.toSorted(compareOrders), [
      { heading: '漫展', width: 24, value: (order) => titleOf(order.event_id) },
      { heading: '日期', width: 12, value: (order) => date(order.date) },
      { heading: '开始', width: 8, value: (order) => order.start_time },
      { heading: '结束', width: 8, value: (order) => order.end_time },
      { heading: 'CN', width: 14, value: (order) => order.client_cn },
      { heading: '联系方式', width: 18, value: (order) => order.client_contact },
      { heading: '角色', width: 14, value: (order) => order.character_text },
      { heading: '服装 / 造型', width: 14, value: (order) => order.costume },
      { heading: '人数', width: 8, value: (order) => peopleLabels.get(order.people) ?? '' },
      { heading: '张数', width: 8, value: (order) => order.photo_count },
      { heading: '合作方式', width: 10, value: coopOf },
      { heading: '进度', width: 10, value: (order) => statusLabels.get(order.status) ?? '' },
      { heading: '总价', width: 12, value: (order) => cents(order.price_total) },
      { heading: '定金', width: 12, value: (order) => cents(order.deposit) },
      { heading: '已收定金', width: 10, value: (order) => yesNo(order.deposit_received) },
      { heading: '尾款', width: 12, value: (order) => cents(order.balance) },
      { heading: '已收尾款', width: 10, value: (order) => yesNo(order.balance_received) },
      { heading: '交片天数', width: 10, value: (order) => order.deliver_days },
      { heading: '备注', width: 40, value: (order) => order.note },
    ]),
    sheetOf('支出', newestExpenses(ledger), [
      { heading: '日期', width: 12, value: (expense) => date(expense.date) },
      { heading: '漫展', width: 24, value: (expense) => titleOf(expense.event_id) },
      { heading: '类别', width: 10, value: (expense) => expenseCategories.get(expense.category) ?? '' },
      { heading: '金额', width: 12, value: (expense) => cents(expense.amount) },
      { heading: '备注', width: 40, value: (expense) => expense.note },
    ]),
    sheetOf('按月收支', moneyByMonth(ledger), [
      { heading: '月份', width: 12, value: ({ month }) => (month === 'none' ? '未定日期' : month) },
      { heading: '单数', width: 8, value: (month) => month.bookings },
      { heading: '收入', width: 12, value: (month) => cents(month.income) },
      { heading: '已收', width: 12, value: (month) => cents(month.received) },
      { heading: '待收', width: 12, value: (month) => cents(month.pending) },
      { heading: '支出', width: 12, value: (month) => cents(month.expense) },
      { heading: '结余', width: 12, value: (month) => cents(month.net) },
    ]),
  ]);
}

const main = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const relations = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
/**
 * Only the common beginning: each part's own ending, such as `.styles+xml`, is added where it is
 * declared.
 */
const contentTypes = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

/** The styles below, by their place in the list. */
const style = { plain: 0, heading: 1, date: 2, yuan: 3 } as const;

/**
 * A cell names its format by its place in `cellXfs`, so the four entries there must stay in the
 * order of `style`: `style.date` is 2, the third entry. Custom number formats start at 164 because
 * lower ids are reserved for built-in ones. The first two fills are reserved as well, though no
 * cell uses gray. The doubled backslashes reach the file as single ones, which make the hyphens
 * literal.
 */
const styles = `<styleSheet xmlns="${main}">
<numFmts count="2"><numFmt numFmtId="164" formatCode="yyyy\\-mm\\-dd"/><numFmt numFmtId="165" formatCode="#,##0.00"/></numFmts>
<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts>
<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>
<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>
<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>
<cellXfs count="4"><xf xfId="0"/><xf xfId="0" fontId="1" applyFont="1"/><xf xfId="0" numFmtId="164" applyNumberFormat="1"/><xf xfId="0" numFmtId="165" applyNumberFormat="1"/></cellXfs>
<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>
</styleSheet>`;

function zipWorkbook(sheets: readonly Sheet[]): Uint8Array {
  // One id ties a sheet's parts together: the second sheet is `rId2` and `sheet2.xml` in the
  // content types, the workbook and its relationships. They must agree, or the program opening the
  // file can't find the sheet. The styles take the next free number, `rId5` after four sheets.
  const numbered = sheets.map((sheet, index) => ({ ...sheet, id: index + 1 }));
  const each = (write: (sheet: (typeof numbered)[number]) => string) => numbered.map(write).join('');
  const files: Record<string, string> = {
    '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/xl/workbook.xml" ContentType="${contentTypes}.sheet.main+xml"/><Override PartName="/xl/styles.xml" ContentType="${contentTypes}.styles+xml"/>${each(({ id }) => `<Override PartName="/xl/worksheets/sheet${id}.xml" ContentType="${contentTypes}.worksheet+xml"/>`)}</Types>`,
    '_rels/.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="${relations}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    'xl/workbook.xml': `<workbook xmlns="${main}" xmlns:r="${relations}"><sheets>${each(({ id, name }) => `<sheet name="${escapeMarkup(name)}" sheetId="${id}" r:id="rId${id}"/>`)}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${each(({ id }) => `<Relationship Id="rId${id}" Type="${relations}/worksheet" Target="worksheets/sheet${id}.xml"/>`)}<Relationship Id="rId${sheets.length + 1}" Type="${relations}/styles" Target="styles.xml"/></Relationships>`,
    'xl/styles.xml': styles,
  };
  for (const sheet of numbered) files[`xl/worksheets/sheet${sheet.id}.xml`] = sheetXml(sheet);
  // An XML declaration may only stand at the very start of a part, so it is put in front here and
  // the templates begin with their root element. `strToU8` encodes in UTF-8, as it declares.
  const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(head + xml)])));
}

/**
 * The format prescribes the order of the elements: views, column widths, then data. The pane
 * freezes the first row, so the headings stay in sight while the rows from A2 on scroll.
 */
function sheetXml({ columns, rows }: Sheet): string {
  const widths = columns.map(({ width }, index) => {
    // Columns are counted from 1, and an equal `min` and `max` limit the width to this one.
    const place = index + 1;
    return `<col min="${place}" max="${place}" width="${width}" customWidth="1"/>`;
  });
  const headings = columns.map(({ heading }) => textCell(heading, style.heading)).join('');
  const lines = rows.map((row) => `<row>${row.map(cellXml).join('')}</row>`);
  return `<worksheet xmlns="${main}"><sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews><cols>${widths.join('')}</cols><sheetData><row>${headings}</row>${lines.join('')}</sheetData></worksheet>`;
}

/**
 * Null and texts must be dealt with before the `in` check, which throws on anything but an object.
 */
function cellXml(cell: Cell): string {
  // Cells are written without a reference such as "B2" and take their place from their order.
  // Leaving an empty one out would shift the rest of the row to the left.
  if (cell === null || cell === '') return '<c/>';
  if (typeof cell === 'number') return `<c><v>${cell}</v></c>`;
  if (typeof cell === 'string') return textCell(cell, style.plain);
  if ('cents' in cell) return `<c s="${style.yuan}"><v>${cell.cents / 100}</v></c>`;
  // Spreadsheets store a day as a serial number: 2024-01-01 is 45292. Counting from 1899-12-30
  // makes up for the 29 February 1900 that they include although it never existed.
  return `<c s="${style.date}"><v>${daysBetween('1899-12-30', cell.day)}</v></c>`;
}

/** An inline text is never read as a formula, whatever a client has sent. */
const textCell = (text: string, format: number) =>
  `<c s="${format}" t="inlineStr"><is><t xml:space="preserve">${escapeMarkup(text)}</t></is></c>`;
