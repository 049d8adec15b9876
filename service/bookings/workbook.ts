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
import { moneyByMonth, newestExpenses } from './money.ts';

/** Texts stay texts, whatever they look like. Days become dates, and cents yuan that can be summed. */
type Cell = string | number | null | { readonly cents: number } | { readonly day: string };

interface Sheet {
  readonly name: string;
  /** Heading and width of each column. */
  readonly columns: readonly (readonly [string, number])[];
  readonly rows: readonly (readonly Cell[])[];
}

const cents = (amount: number): Cell => ({ cents: amount });
const date = (day: string | null): Cell => day && { day };
const yesNo = (flag: boolean) => (flag ? '是' : '否');

/** The whole ledger as a file for spreadsheet programs. */
export function workbookOf(ledger: Ledger): Uint8Array {
  const { events, orders } = ledger.data;
  const titleOf = (eventId: number | null) => ledger.events.find(eventId)?.title ?? '';
  return zipWorkbook([
    {
      name: '漫展',
      columns: [
        ['标题', 28],
        ['种类', 10],
        ['开始日期', 12],
        ['结束日期', 12],
        ['城市', 10],
        ['场馆', 22],
        ['已归档', 8],
        ['备注', 40],
      ],
      rows: [...events]
        .sort((a, b) => (a.start_date < b.start_date ? -1 : 1))
        .map((event) => [
          event.title,
          eventKinds.get(event.kind) ?? '',
          date(event.start_date),
          date(event.end_date),
          event.city,
          event.venue,
          yesNo(event.archived_at !== null),
          event.note,
        ]),
    },
    {
      name: '单子',
      columns: [
        ['漫展', 24],
        ['日期', 12],
        ['开始', 8],
        ['结束', 8],
        ['CN', 14],
        ['联系方式', 18],
        ['角色', 14],
        ['服装 / 造型', 14],
        ['人数', 8],
        ['张数', 8],
        ['合作方式', 10],
        ['进度', 10],
        ['总价', 12],
        ['定金', 12],
        ['已收定金', 10],
        ['尾款', 12],
        ['已收尾款', 10],
        ['交片天数', 10],
        ['备注', 40],
      ],
      rows: [...orders]
        .sort(compareOrders)
        .map((order) => [
          titleOf(order.event_id),
          date(order.date),
          order.start_time,
          order.end_time,
          order.client_cn,
          order.client_contact,
          order.character_text,
          order.costume,
          peopleLabels.get(order.people) ?? '',
          order.photo_count,
          order.coop === coop.ownWords && order.coop_text !== ''
            ? order.coop_text
            : (coopLabels.get(order.coop) ?? ''),
          statusLabels.get(order.status) ?? '',
          cents(order.price_total),
          cents(order.deposit),
          yesNo(order.deposit_received),
          cents(order.balance),
          yesNo(order.balance_received),
          order.deliver_days,
          order.note,
        ]),
    },
    {
      name: '支出',
      columns: [
        ['日期', 12],
        ['漫展', 24],
        ['类别', 10],
        ['金额', 12],
        ['备注', 40],
      ],
      rows: newestExpenses(ledger).map((expense) => [
        date(expense.date),
        titleOf(expense.event_id),
        expenseCategories.get(expense.category) ?? '',
        cents(expense.amount),
        expense.note,
      ]),
    },
    {
      name: '按月收支',
      columns: [
        ['月份', 12],
        ['单数', 8],
        ['收入', 12],
        ['已收', 12],
        ['待收', 12],
        ['支出', 12],
        ['结余', 12],
      ],
      rows: moneyByMonth(ledger).map((month) => [
        month.month === 'none' ? '未定日期' : month.month,
        month.bookings,
        cents(month.income),
        cents(month.received),
        cents(month.pending),
        cents(month.expense),
        cents(month.net),
      ]),
    },
  ]);
}

const main = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const relations = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const contentTypes = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

/** The styles below, by their place in the list. */
const style = { plain: 0, heading: 1, date: 2, yuan: 3 } as const;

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
  const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(head + xml)])));
}

function sheetXml({ columns, rows }: Sheet): string {
  const widths = columns.map(([, width], index) => {
    const place = index + 1;
    return `<col min="${place}" max="${place}" width="${width}" customWidth="1"/>`;
  });
  const headings = columns.map(([heading]) => textCell(heading, style.heading)).join('');
  const lines = rows.map((row) => `<row>${row.map(cellXml).join('')}</row>`);
  return `<worksheet xmlns="${main}"><sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews><cols>${widths.join('')}</cols><sheetData><row>${headings}</row>${lines.join('')}</sheetData></worksheet>`;
}

function cellXml(cell: Cell): string {
  if (cell === null || cell === '') return '<c/>';
  if (typeof cell === 'number') return `<c><v>${cell}</v></c>`;
  if (typeof cell === 'string') return textCell(cell, style.plain);
  if ('cents' in cell) return `<c s="${style.yuan}"><v>${cell.cents / 100}</v></c>`;
  return `<c s="${style.date}"><v>${daysBetween('1899-12-30', cell.day)}</v></c>`;
}

/** An inline text is never read as a formula, whatever a client has sent. */
const textCell = (text: string, format: number) =>
  `<c s="${format}" t="inlineStr"><is><t xml:space="preserve">${escapeMarkup(text)}</t></is></c>`;
