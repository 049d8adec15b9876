/*
 * Fills a ledger with made-up conventions, orders, expenses, presets, to-dos, plans and day marks,
 * dated relative to the day passed in as today. Presets go in first because addOrder takes prices
 * from them, and the to-dos follow the orders because one of them points at an order. The tables
 * hold short rows with day offsets, which addOrder turns into full orders. New records draw their
 * ids from the one counter data.lastId. Records are appended to what the ledger holds, so a second
 * run on the same data would add them again.
 */
import { orderStatus } from '../../src/bookings/common/ledger-codes.ts';
import { addDays, weekStartMonday } from '../../src/values/days.ts';
import { addMinutesToTimeText } from '../../src/values/hours.ts';
import { characterTags, type Tag } from '../catalog/tags.ts';
import { emptyOrder, type LedgerData, type Order } from './ledger-records.ts';
import { depositOf } from './presets.ts';

/**
 * Rows name a progress by its key and addOrder looks up the stored code, so the tables hold no
 * codes.
 */
type Progress = keyof typeof orderStatus;

/** Days after the event's start (or after today), start, minutes, CN, character, people, photos, progress. */
type Row = [number | null, string, number, string, string, number, number, Progress, Partial<Order>?];

/**
 * The day offset in an order's row counts from start, so 1 is the second day of the event.
 */
interface SampleEvent {
  readonly title: string;
  /**
   * Taken as 1 when left out.
   */
  readonly kind?: number;
  readonly start: string;
  /**
   * Counts the first day too: 2 days from a Saturday end on the Sunday.
   */
  readonly days: number;
  readonly city: string;
  readonly venue: string;
  readonly note?: string;
  readonly archived?: boolean;
  readonly orders: readonly Row[];
  /** Category, yuan, note. */
  readonly expenses: readonly (readonly [number, number, string])[];
}

/** A believable year of a photographer who works at conventions and takes single shoots. */
export function fillSampleLedger(data: LedgerData, tags: readonly Tag[], today: string): void {
  // Events and expenses share this counter with the records that the helpers add, so no id repeats
  // across the kinds of record.
  const newId = () => ++data.lastId;
  addPresets(data);
  for (const event of sampleEvents(today)) {
    const event_id = newId();
    // Thirty days before the start is in the past for all events here, as the furthest one begins
    // at most 26 days after today.
    const stamp = `${addDays(event.start, -30)}T08:00:00.000Z`;
    data.events.push({
      event_id,
      title: event.title,
      kind: event.kind ?? 1,
      start_date: event.start,
      end_date: addDays(event.start, event.days - 1),
      city: event.city,
      venue: event.venue,
      note: event.note ?? '',
      archived_at: event.archived ? `${addDays(event.start, 30)}T08:00:00.000Z` : null,
      updated_at: stamp,
    });
    for (const row of event.orders) addOrder(data, tags, today, event.start, event_id, row);
    for (const [category, yuan, note] of event.expenses) {
      // The tables give yuan and the ledger stores hundredths: 146 becomes 14600.
      data.expenses.push({
        expense_id: newId(),
        event_id,
        category,
        amount: yuan * 100,
        date: event.start,
        note,
      });
    }
  }
  // Single shoots belong to no event, hence the null, and their offsets count from today.
  for (const row of singleShoots) addOrder(data, tags, today, today, null, row);
  addPlansAndTodos(data, today);
  data.autoDays = { auto: true, full_at: 4 };
  // Marks are keyed by date, so of two rows with the same offset only the later one would remain.
  for (const [after, state, city, slot_note] of sampleDays) {
    data.dayMarks[addDays(today, after)] = { state, city, slot_note };
  }
}

/**
 * Derives price, deposit, balance and payment dates from a short row, then spreads extra last so
 * that it overrides them. Nothing is recomputed after that: a row that sets price_total must set
 * deposit and balance as well, as the 爱丽丝 shoot with price 0 does.
 */
function addOrder(
  data: LedgerData,
  tags: readonly Tag[],
  today: string,
  from: string,
  event_id: number | null,
  [after, start, minutes, client_cn, character, people, photo_count, progress, extra]: Row,
): void {
  // Offset 0 is the starting day itself, so null is tested explicitly. It marks an order that has
  // no date yet.
  const date = after === null ? null : addDays(from, after);
  // Both numbers must match exactly. One person with 4 photos finds the preset of 128 yuan, so the
  // price is 12800. Two people with 9 photos find none and fall back to 9 * 2 * 3500 = 63000.
  const preset = data.presets.find((one) => one.people === people && one.photo_count === photo_count);
  const price = preset?.price ?? photo_count * people * 3500;
  const deposit = depositOf(price, preset?.deposit_ratio ?? 30);
  // Retouched orders count as paid in full too. A row that differs says so in its extra fields.
  const paid = progress === 'delivered' || progress === 'retouched';
  const lastWeek = addDays(today, -7);
  // Keeps the day of agreement at least a week before today. A shoot today was agreed 12 days ago.
  // One in 5 days gives 5 - 12 = -7, the same day as lastWeek, and later or undated ones take
  // lastWeek. The dates are year-first text, so comparing them as strings compares the days.
  const agreed = date === null || date > addDays(today, 5) ? lastWeek : addDays(date, -12);
  // An empty start is stored as null, and a character whose name is not exactly in the catalogue
  // gets no tag id. The balance of a paid order is dated to the day of the shoot.
  data.orders.push({
    ...emptyOrder,
    booking_id: ++data.lastId,
    event_id,
    date,
    start_time: start || null,
    end_time: addMinutesToTimeText(start, minutes) ?? null,
    client_cn,
    character_text: character,
    character_tag_id: characterTags(tags).find(({ tag }) => tag.name_zh === character)?.tag.tag_id ?? null,
    people,
    photo_count,
    price_total: price,
    deposit,
    balance: price - deposit,
    deliver_days: preset?.deliver_days ?? 14,
    status: orderStatus[progress],
    deposit_received: true,
    deposit_received_on: agreed,
    balance_received: paid,
    balance_received_on: paid && date ? date : null,
    images: [],
    updated_at: `${agreed}T09:30:00.000Z`,
    ...extra,
  });
}

function addPresets(data: LedgerData): void {
  // Name, people, photos, yuan, deposit ratio, days to deliver. Each pair of people and photos
  // occurs once, since addOrder finds a preset by that pair and would take the first of two.
  const presets: [string, number, number, number, number, number][] = [
    ['单人 1 张', 1, 1, 40, 50, 7],
    ['单人 4 张', 1, 4, 128, 30, 14],
    ['双人 4 张', 2, 4, 198, 30, 14],
    ['单人正片 9 张', 1, 9, 899, 30, 21],
    ['多人正片 15 张', 3, 15, 1680, 40, 30],
  ];
  for (const [name, people, photo_count, yuan, deposit_ratio, deliver_days] of presets) {
    const preset_id = ++data.lastId;
    data.presets.push({
      preset_id,
      name,
      people,
      photo_count,
      price: yuan * 100,
      deposit_ratio,
      deliver_days,
    });
  }
}

/** Days after today, state, city, note. */
const sampleDays: readonly (readonly [number, number, string, string])[] = [
  [5, 1, '杭州', '下午可约'],
  [6, 1, '杭州', ''],
  [12, 1, '杭州', ''],
  [13, 2, '上海', '上午可约'],
  [16, 4, '', ''],
  [17, 4, '', ''],
  [34, 1, '苏州', '外景优先'],
  [41, 1, '', ''],
];

function addPlansAndTodos(data: LedgerData, today: string): void {
  // In a ledger that was empty before, this is 小白 as 哪吒 at 云汀动漫展, the first row marked shot.
  const linked = data.orders.find((order) => order.status === orderStatus.shot) ?? null;
  // The default null also replaces an undefined booking_id, which is what linked?.booking_id gives
  // when no order was found.
  const todo = (title: string, due_at: string | null, note = '', booking_id: number | null = null) =>
    data.todos.push({ todo_id: ++data.lastId, title, note, due_at, booking_id, done: false });
  todo('买背景胶带和夹子', `${addDays(today, 1)}T18:00`, '宽的那种，两卷');
  todo('给客人发精修预览', today, '先发三张确认肤色', linked?.booking_id);
  // Lies before today and is not done, so the sample includes a to-do that is late.
  todo('相机送去清洁传感器', addDays(today, -2));
  todo('订下场漫展的酒店', addDays(today, 11), '离展馆步行 15 分钟以内');
  todo('整理今年的返图', null);

  // A plan without a start time gets an empty queue_name as well.
  const plan = (
    after: number,
    start: string,
    end: string,
    title: string,
    scene: string,
    characters: string[],
  ) =>
    data.plans.push({
      plan_id: ++data.lastId,
      date: addDays(today, after),
      start,
      end,
      title,
      scene,
      characters,
      queue_name: start ? '古风单人姿势' : '',
    });
  plan(4, '15:30', '18:00', '湖边古风试拍', '湖边', ['白素贞', '小青']);
  plan(18, '', '', '雪景踩点', '雪地', []);
}

/**
 * Progress has to fit the offsets: rows in the past are delivered, shot or cancelled, while those
 * of today, later or without a date are booked.
 */
const singleShoots: readonly Row[] = [
  [-210, '14:00', 180, '汐音', '杜丽娘', 1, 9, 'delivered'],
  [-118, '09:00', 240, '阿狸', '九尾狐', 1, 9, 'delivered'],
  [-61, '15:00', 180, '团子社', '三国 · 五人', 3, 15, 'delivered', { note: '外景两处，带补光。' }],
  [-16, '13:30', 150, '南枝', '林黛玉', 1, 9, 'shot', { costume: '葬花', queue_id: 301 }],
  [-9, '10:00', 120, '北落', '白素贞', 1, 9, 'cancelled', { note: '临时有事，定金不退。' }],
  [0, '18:30', 60, '青柠', '小青', 1, 4, 'booked', { costume: '绿衣' }],
  [8, '14:00', 180, '桃子', '嫦娥', 1, 9, 'booked', { client_contact: 'QQ 123456', queue_id: 399 }],
  [26, '09:30', 240, '小白', '爱丽丝', 2, 9, 'booked', { coop: 2, price_total: 0, deposit: 0, balance: 0 }],
  [null, '', 0, '未央', '精卫', 1, 9, 'booked', { deposit_received: false, deposit_received_on: null }],
];

function sampleEvents(today: string): SampleEvent[] {
  // Saturday of the current week, moved by whole weeks. If today is a Wednesday, 0 gives the day 3
  // days ahead, -3 gives 18 days ago and 3 gives 24 days ahead.
  const saturday = (weeks: number) => addDays(weekStartMonday(today), weeks * 7 + 5);
  return [
    {
      title: '星桥动漫节 · 春',
      start: saturday(-38),
      days: 2,
      city: '上海',
      venue: '星桥会展中心',
      archived: true,
      orders: [
        [0, '10:00', 20, '小白', '孙悟空', 1, 4, 'delivered'],
        [0, '10:20', 20, '桃子', '嫦娥', 1, 4, 'delivered'],
        [0, '14:00', 40, '糯米', '哪吒', 2, 4, 'delivered'],
        [1, '10:30', 20, '青柠', '貂蝉', 1, 1, 'delivered'],
        [1, '11:00', 20, '山鬼', '九尾狐', 1, 4, 'delivered'],
      ],
      expenses: [
        [1, 146, '高铁往返'],
        [2, 328, '展馆旁一晚'],
        [3, 120, '两日票'],
      ],
    },
    {
      title: '绘梦同人祭',
      start: saturday(-24),
      days: 1,
      city: '南京',
      venue: '绘梦文化馆',
      archived: true,
      orders: [
        [0, '09:40', 20, '汐音', '白素贞', 1, 4, 'delivered'],
        [0, '10:00', 20, '阿狸', '小青', 1, 4, 'delivered'],
        [0, '13:00', 30, '豆沙', '红心皇后', 1, 4, 'cancelled', { note: '客人取消，定金已收。' }],
      ],
      expenses: [[1, 178, '高铁往返']],
    },
    {
      title: '江湾次元夏日祭',
      start: saturday(-13),
      days: 2,
      city: '杭州',
      venue: '江湾国际博览中心',
      archived: true,
      orders: [
        [0, '10:00', 20, '南枝', '妲己', 1, 4, 'delivered'],
        [0, '10:30', 30, '北落', '二郎神', 2, 4, 'delivered'],
        [0, '16:00', 20, '小满', '爱丽丝', 1, 1, 'delivered'],
        [1, '10:00', 20, '团子社', '三国 · 全员', 3, 15, 'delivered'],
        [
          1,
          '14:20',
          20,
          '糯米',
          '红孩儿',
          1,
          4,
          'delivered',
          { balance_received: false, balance_received_on: null },
        ],
      ],
      expenses: [
        [1, 36, '打车'],
        [9, 58, '冰袋和饮料'],
      ],
    },
    {
      title: '云汀动漫展',
      start: saturday(-3),
      days: 1,
      city: '苏州',
      venue: '云汀展览馆',
      orders: [
        [0, '10:00', 20, '桃子', '林黛玉', 1, 4, 'retouched'],
        [0, '10:20', 20, '小白', '哪吒', 1, 4, 'shot', { character_tag_id: null }],
        [0, '10:40', 20, '山鬼', '聂小倩', 1, 4, 'shot'],
        [0, '13:30', 30, '青柠', '云霄', 2, 4, 'shot', { needs_retouch: false }],
        [0, '15:00', 20, '豆沙', '疯帽子', 1, 1, 'delivered'],
      ],
      expenses: [
        [1, 84, '高铁往返'],
        [3, 68, '单日票'],
      ],
    },
    {
      title: '钱江同人嘉年华',
      start: today,
      days: 2,
      city: '杭州',
      venue: '钱江体育馆',
      note: '东门集合，带小板凳和反光板。',
      orders: [
        [0, '09:30', 20, '汐音', '嫦娥', 1, 4, 'shot'],
        [0, '09:50', 20, '阿狸', '玉面狐狸', 1, 4, 'booked'],
        [0, '10:30', 20, '南枝', '小乔', 1, 4, 'booked'],
        [0, '14:00', 30, '糯米', '白兔先生', 2, 4, 'booked'],
        [1, '10:00', 20, '北落', '赵云', 1, 4, 'booked'],
        [1, '10:20', 20, '小满', '柴郡猫', 1, 1, 'booked'],
      ],
      expenses: [[3, 98, '两日票']],
    },
    {
      title: '星桥动漫节 · 冬',
      start: saturday(3),
      days: 2,
      city: '上海',
      venue: '星桥会展中心',
      orders: [
        [0, '10:00', 20, '桃子', '铁扇公主', 1, 4, 'booked'],
        [0, '10:20', 20, '未央', '九尾狐', 1, 4, 'booked'],
        [0, '10:40', 20, '豆沙', '红心皇后', 1, 4, 'booked'],
        [0, '19:00', 40, '团子社', '红楼 · 群像', 3, 15, 'booked'],
        [
          1,
          '11:00',
          20,
          '山鬼',
          '精卫',
          1,
          4,
          'booked',
          { deposit_received: false, deposit_received_on: null },
        ],
        [null, '', 0, '青柠', '小青', 1, 4, 'booked'],
      ],
      expenses: [[2, 356, '已订一晚，可取消']],
    },
    {
      title: '古风棚拍日',
      kind: 3,
      start: addDays(today, 23),
      days: 1,
      city: '杭州',
      venue: '九号影棚',
      orders: [
        [0, '10:00', 120, '南枝', '薛宝钗', 1, 9, 'booked'],
        [0, '13:30', 120, '汐音', '辛十四娘', 1, 9, 'booked'],
      ],
      expenses: [[9, 600, '影棚半天']],
    },
  ];
}
