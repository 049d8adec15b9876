/*
 * Routes for a user's ledger as a whole: they report and set the intro flag, export the ledger as
 * a workbook, and clear it once the user has typed the confirmation.
 */
import { badRequest, get, post, RawReply, type Route } from '../core/area.ts';
import type { Ledgers } from './ledger.ts';
import { workbookOf } from './workbook.ts';

const notice = '排单表只供你自己记录，Tavlo 不参与约拍和收付款。';
const intro = '漫展、正片、收支和档期都记在这里。单子只有你自己能看到；档期会显示在你的创作者卡片上。';

export const wholeLedgerRoutes = (ledgers: Ledgers): Route[] => [
  get('/api/bookings/state', (call) => ({
    notice,
    intro,
    intro_seen: ledgers.of(call.userId).data.introSeen,
  })),

  post('/api/bookings/intro', (call) => {
    ledgers.of(call.userId).data.introSeen = true;
    return {};
  }),

  get('/api/bookings/export.xlsx', (call) => {
    const type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';
    const headers = {
      'content-type': type,
      'content-disposition': 'attachment; filename="tavlo-bookings.xlsx"',
    };
    return new RawReply(200, headers, workbookOf(ledgers.of(call.userId)));
  }),

  post('/api/bookings/clear', (call) => {
    if (String(call.body.confirm).trim() !== '清空') throw badRequest('请输入“清空”两个字确认。');
    const { data } = ledgers.of(call.userId);
    // Counted before the lists are emptied; afterwards each length would be 0.
    const cleared = {
      booking_events: data.events.length,
      bookings: data.orders.length,
      booking_expenses: data.expenses.length,
    };
    // The files have to go first, because their names are only reached through the orders emptied
    // below.
    for (const image of data.orders.flatMap((order) => order.images)) {
      ledgers.context.store.removeFile(image.file);
    }
    for (const list of [data.events, data.orders, data.expenses, data.presets]) list.length = 0;
    data.scheduleDrafts = {};
    for (const todo of data.todos) todo.booking_id = null;
    return { cleared };
  }),
];
