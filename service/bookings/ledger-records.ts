// The records of a ledger, with the same keys as in requests and replies. Money is whole cents, days are
// "YYYY-MM-DD" and times "HH:MM" texts without a zone.

export interface OrderFields {
  /**
   * `describeOrder` looks this id up anew each time. An order whose event is not found is
   * described as a shoot, just like one with null here.
   */
  event_id: number | null;
  /**
   * Null for an order without a day. Such an order has no delivery day, and its money is listed
   * under the month "none".
   */
  date: string | null;
  start_time: string | null;
  end_time: string | null;
  client_cn: string;
  client_contact: string;
  character_tag_id: number | null;
  character_text: string;
  costume: string;
  people: number;
  photo_count: number;
  coop: number;
  coop_text: string;
  needs_retouch: boolean;
  /**
   * The money figures do not read this. They add up `deposit` and `balance`, so a change of the
   * price alone leaves every sum as it was.
   */
  price_total: number;
  deposit: number;
  balance: number;
  /**
   * Counted from `date`. Null means that no delivery day can be worked out, while 0 is a real
   * number of days.
   */
  deliver_days: number | null;
  queue_id: number | null;
  status: number;
  note: string;
  /**
   * This flag alone decides whether the deposit counts as received or pending; the day in the next
   * field plays no part in the sums. The balance has a pair of the same kind.
   */
  deposit_received: boolean;
  deposit_received_on: string | null;
  balance_received: boolean;
  balance_received_on: string | null;
}

/**
 * Holds plain values only, so a shallow spread gives an independent order. A field added here also
 * reaches the stored orders, since `fillLedger` fills them from this object.
 */
export const emptyOrder: OrderFields = {
  event_id: null,
  date: null,
  start_time: null,
  end_time: null,
  client_cn: '',
  client_contact: '',
  character_tag_id: null,
  character_text: '',
  costume: '',
  people: 1,
  photo_count: 0,
  coop: 1,
  coop_text: '',
  needs_retouch: true,
  price_total: 0,
  deposit: 0,
  balance: 0,
  deliver_days: null,
  queue_id: null,
  status: 1,
  note: '',
  deposit_received: false,
  deposit_received_on: null,
  balance_received: false,
  balance_received_on: null,
};

export interface OrderImage {
  readonly image_id: number;
  /**
   * The name under which the store keeps the picture. `describeOrder` leaves it out of replies and
   * gives an address made from `image_id` instead.
   */
  readonly file: string;
  readonly type: string;
}

export interface Order extends OrderFields {
  readonly booking_id: number;
  /**
   * Stands outside `OrderFields`, so `emptyOrder` has no list that several orders could come to
   * share.
   */
  images: OrderImage[];
  updated_at: string;
}

export interface EventFields {
  title: string;
  kind: number;
  start_date: string;
  end_date: string;
  city: string;
  venue: string;
  note: string;
}

export const emptyEvent: EventFields = {
  title: '',
  kind: 1,
  start_date: '',
  end_date: '',
  city: '',
  venue: '',
  note: '',
};

export interface BookingEvent extends EventFields {
  readonly event_id: number;
  /**
   * Null as long as the event is not archived. The money page tests for null and does not look at
   * the text.
   */
  archived_at: string | null;
  updated_at: string;
}

export interface PresetFields {
  name: string;
  people: number;
  photo_count: number;
  price: number;
  /**
   * On a scale from 0 to 100, not a fraction of 1: a preset with 150 is refused.
   */
  deposit_ratio: number;
  deliver_days: number | null;
}

export const emptyPreset: PresetFields = {
  name: '',
  people: 1,
  photo_count: 0,
  price: 0,
  deposit_ratio: 0,
  deliver_days: null,
};

export interface Preset extends PresetFields {
  readonly preset_id: number;
}

export interface ExpenseFields {
  event_id: number | null;
  category: number;
  amount: number;
  /**
   * Year first and of fixed width, so that comparing two texts also compares the days. The sorting
   * of expenses relies on this.
   */
  date: string;
  note: string;
}

export const emptyExpense: ExpenseFields = { event_id: null, category: 1, amount: 0, date: '', note: '' };

export interface Expense extends ExpenseFields {
  readonly expense_id: number;
}

export interface TodoFields {
  title: string;
  note: string;
  /** A day, or a day, "T" and a time. */
  due_at: string | null;
  booking_id: number | null;
}

export const emptyTodo: TodoFields = { title: '', note: '', due_at: null, booking_id: null };

export interface Todo extends TodoFields {
  readonly todo_id: number;
  done: boolean;
}

/** A day that the user has set by hand. */
export interface DayMark {
  readonly state: number;
  readonly city: string;
  readonly slot_note: string;
}

export interface Slot {
  readonly start: string;
  readonly end: string;
}

export interface ScheduleDraft {
  readonly slots: Slot[];
  /** Order id → indexes of the slots that the guest can take. */
  readonly choices: Record<string, number[]>;
}

export interface SlotTemplate {
  readonly template_id: number;
  readonly name: string;
  readonly slots: Slot[];
}

/** A plan made on the web pages for shoots. */
export interface ShootPlan {
  readonly plan_id: number;
  readonly date: string;
  readonly start: string;
  readonly end: string;
  readonly title: string;
  readonly scene: string;
  readonly characters: string[];
  readonly queue_name: string;
}

/** The day of a shoot or delivery, and when its reminder appears. */
export interface NotedReminder {
  readonly day: string;
  readonly at: number;
}

export interface LedgerData {
  lastId: number;
  events: BookingEvent[];
  orders: Order[];
  presets: Preset[];
  expenses: Expense[];
  todos: Todo[];
  plans: ShootPlan[];
  dayMarks: Record<string, DayMark>;
  autoDays: { auto: boolean; full_at: number };
  /** The drafts of schedules, by event id and day. */
  scheduleDrafts: Record<string, ScheduleDraft>;
  slotTemplates: SlotTemplate[];
  calendar: { view: string; deliver_days_before: number; shoot_reminder: boolean };
  /** By kind and order id. */
  reminders?: Record<string, NotedReminder>;
  feedToken: string;
  introSeen: boolean;
}

/**
 * A function and not a constant, because the lists and maps must be new for each user: with one
 * shared object, an order added to one ledger would appear in all. `reminders` is left out, so
 * readers have to expect undefined there, even after `fillLedger`.
 */
export const emptyLedger = (): LedgerData => ({
  lastId: 0,
  events: [],
  orders: [],
  presets: [],
  expenses: [],
  todos: [],
  plans: [],
  dayMarks: {},
  autoDays: { auto: false, full_at: 3 },
  scheduleDrafts: {},
  slotTemplates: [],
  calendar: { view: '', deliver_days_before: 3, shoot_reminder: true },
  feedToken: '',
  introSeen: false,
});

/** Adds the fields that data of an older version lacks. */
export function fillLedger(data: LedgerData): void {
  const empty = emptyLedger();
  // The top level comes first, since the lines below read `data.autoDays` and loop over the lists,
  // which may themselves have been absent until now.
  fill(data, empty);
  fill(data.autoDays, empty.autoDays);
  fill(data.calendar, empty.calendar);
  // The literal is built anew for each order, so that two orders without `images` do not end up
  // with the same array.
  for (const order of data.orders) fill(order, { ...emptyOrder, images: [], updated_at: '' });
  for (const event of data.events) fill(event, { ...emptyEvent, archived_at: null, updated_at: '' });
  for (const preset of data.presets) fill(preset, emptyPreset);
  for (const expense of data.expenses) fill(expense, emptyExpense);
  for (const todo of data.todos) fill(todo, { ...emptyTodo, done: false });
}

/**
 * Later spreads win, so a key that the record has keeps its value, even null or 0, and only absent
 * keys are added. An order with just `price_total: 500` keeps the 500 and gets `people: 1`. The
 * record is changed in place, which keeps references to it valid.
 */
const fill = (record: object, beginning: object): void =>
  void Object.assign(record, { ...beginning, ...record });
