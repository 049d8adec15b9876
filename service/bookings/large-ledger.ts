import { orderStatus } from '../../src/bookings/common/ledger-codes.ts';
import { addDays, weekStartMonday } from '../../src/values/days.ts';
import { addMinutesToTimeText } from '../../src/values/hours.ts';
import { demoAccount } from '../accounts/samples.ts';
import { characterTags, type Tag } from '../catalog/tags.ts';
import { emptyOrder, type LedgerData } from './ledger-records.ts';
import { fillSampleLedger } from './sample-ledger.ts';

/** How many entries the years of these accounts hold, by the name they sign in with. */
export const largeLedgers: Readonly<Record<string, number>> = {
  [demoAccount.account]: 2000,
  '13800138011': 10_000,
};

const conventions = 26;
const ordersPerDay = 30;

/**
 * A year with that many entries, for measurements: a convention every second weekend, and single shoots, todos
 * and expenses between them. The same on every run.
 */
export function fillLargeLedger(
  data: LedgerData,
  tags: readonly Tag[],
  today: string,
  entries: number,
): void {
  // Must run first, since its entries count towards the total.
  fillSampleLedger(data, tags, today);
  const characters = characterTags(tags);
  // The Saturday of this week, moved back 13 times 14 days, so that about half of the conventions
  // lie behind today. For 2026-11-14 that is 2026-05-16.
  const first = addDays(weekStartMonday(today), 5 - (conventions / 2) * 14);
  // One counter serves all kinds of records, so ids do not repeat between them.
  const newId = () => ++data.lastId;

  const addOrder = (event_id: number | null, date: string, index: number) => {
    const character = characters[index % characters.length]?.tag;
    // Thirty slots of 20 minutes fill a day: the first starts at 09:00, the last at 18:40 and ends
    // at 19:00.
    const start = addMinutesToTimeText('09:00', (index % ordersPerDay) * 20)!;
    // Orders before today are delivered and fully paid; those of today or later are booked with
    // just the deposit received.
    const past = date < today;
    data.orders.push({
      ...emptyOrder,
      booking_id: newId(),
      event_id,
      date,
      start_time: start,
      end_time: addMinutesToTimeText(start, 20)!,
      client_cn: `客人 ${index + 1}`,
      character_tag_id: character?.tag_id ?? null,
      character_text: character?.name_zh ?? '',
      photo_count: 4,
      price_total: 12_800,
      deposit: 3_800,
      balance: 9_000,
      deliver_days: 14,
      status: past ? orderStatus.delivered : orderStatus.booked,
      deposit_received: true,
      deposit_received_on: addDays(past ? date : today, -7),
      balance_received: past,
      balance_received_on: past ? date : null,
      images: [],
      updated_at: `${addDays(past ? date : today, -7)}T08:00:00.000Z`,
    });
  };

  for (let index = 0; index < conventions; index++) {
    const start_date = addDays(first, index * 14);
    const event_id = newId();
    data.events.push({
      event_id,
      title: `第 ${index + 1} 场漫展`,
      kind: 1,
      start_date,
      end_date: addDays(start_date, 1),
      city: '杭州',
      venue: '会展中心',
      note: '',
      archived_at: null,
      updated_at: `${start_date}T08:00:00.000Z`,
    });
    for (const day of [0, 1]) {
      for (let place = 0; place < ordersPerDay; place++) {
        // Numbers the orders on without gaps: the second day of the second convention starts at (1
        // * 2 + 1) * 30 = 90.
        addOrder(event_id, addDays(start_date, day), (index * 2 + day) * ordersPerDay + place);
      }
    }
  }
  // The events themselves are not counted. The conventions alone bring 26 * 2 * 30 = 1560 orders,
  // so a smaller target adds nothing here.
  for (let index = 0; data.orders.length + data.todos.length + data.expenses.length < entries; index++) {
    // As 3 and 364 share no factor, the steps reach all 364 days before one repeats.
    const date = addDays(first, (index * 3) % 364);
    if (index % 3 === 0) addOrder(null, date, index);
    else if (index % 3 === 1) {
      const todo = { title: `待办 ${index}`, note: '', due_at: date, booking_id: null, done: false };
      data.todos.push({ todo_id: newId(), ...todo });
    } else {
      const expense = { event_id: null, category: 1, amount: 3_600, date, note: '' };
      data.expenses.push({ expense_id: newId(), ...expense });
    }
  }
}
