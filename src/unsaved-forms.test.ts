/*
 * Runs two tables of forms against fake services. Those in `forms` meet a service that fails
 * whatever is not a GET, so an edit remains unsaved even after a save, and the test watches
 * `unsavedForm` and the questions asked. Those in `newRecords` meet a service that keeps rows and
 * loses a single POST, before or after storing it, and a second save must leave exactly one new
 * row. The dialogs are mocked: `user` gives their answers and gathers their questions.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AppScope } from './app-scope.ts';
import { TagEditState } from './artwork/edit/tag-edit-state.ts';
import { testTags } from './artwork/tags/test-tags.ts';
import { worksOf } from './artwork/work-store.ts';
import { AvailabilityPageState } from './bookings/availability/availability-page-state.ts';
import { CalendarApi } from './bookings/calendar/calendar-api.ts';
import { ExpenseEditorState } from './bookings/money/expense-editor-state.ts';
import { BookingEditorState } from './bookings/orders/booking-editor-state.ts';
import { PresetEditorState } from './bookings/orders/preset-editor-state.ts';
import { ScheduleApi } from './bookings/schedule/schedule-api.ts';
import { templateSaver } from './bookings/schedule/slot-template.ts';
import { TaskListState } from './bookings/tasks/task-list-state.ts';
import { TasksApi } from './bookings/tasks/tasks-api.ts';
import { TodoEditorState } from './bookings/tasks/todo-editor-state.ts';
import type { TestService } from './platform/test-dependencies.ts';
import { NewQueueState } from './queues/list/new-queue-state.ts';
import { QueueListState } from './queues/list/queue-list-state.ts';
import { ScreenState } from './state/screen-state.ts';
import { testApp } from './test-app.ts';
import { SubscriptionEditorState } from './tools/photo-alerts/subscription-editor-state.ts';
import type { JsonObject } from './values/json.ts';

vi.mock('./ui/layers/messages.tsx', () => ({ showSnackMessage: () => {} }));

/** The questions that the user was asked, and the answers to them. */
const user = vi.hoisted(() => ({ dropsInput: false, isNew: false, asked: [] as string[] }));
// vitest lifts this call above the imports, so what its factory uses has to come from
// `vi.hoisted`.
vi.mock('./ui/layers/dialogs.tsx', () => ({
  confirmDropInput: async () => {
    user.asked.push('drop');
    return user.dropsInput;
  },
  showTwoWayDialog: async ({ message }: { message: string }) => {
    user.asked.push(message);
    return user.isNew;
  },
}));

// Changes the object in place, since the mocked dialogs hold on to it.
beforeEach(() => void Object.assign(user, { dropsInput: false, isNew: false, asked: [] }));

const day = '2026-05-08';
/**
 * Has the keys for all the forms at once, as the fake service doesn't look at who asks.
 */
const replies: JsonObject = {
  ok: true,
  expenses: [{ expense_id: 1, amount: 100, date: day, note: '高铁' }],
  presets: [{ preset_id: 1, name: '单人', price: 100 }],
  range: { start: '2026-05-01', end: '2026-05-31' },
  days: [{ day, state: 2, manual: true, city: '杭州', slot_note: '上午' }],
  subscription: { city_codes: ['330100'], types: [3] },
  image: { image_id: 'a', tags: [{ tag_id: 111 }, { tag_id: 211 }] },
  booking: { booking_id: 1, client_cn: '小白' },
};

interface OpenForm {
  readonly page: ScreenState;
  /**
   * Makes one change that only a save could keep.
   */
  readonly type: () => void;
  readonly save: () => Promise<unknown>;
  /** Opens another record in the same form. */
  readonly openOther?: () => unknown;
  /** What the form shows. */
  readonly text?: () => string;
}

const todoEditor = (app: AppScope) =>
  new TodoEditorState({
    tasks: new TasksApi(app.api),
    calendar: new CalendarApi(app.api),
    initialDay: '',
    today: '2026-05-01',
    recover: () => false,
  });

/**
 * Each entry does its own loading and opening, and must hand over a form in which nothing is typed
 * yet.
 */
const forms: Readonly<Record<string, (app: AppScope) => Promise<OpenForm>>> = {
  async expense(app) {
    const page = new ExpenseEditorState(app);
    await page.load();
    const { form } = page;
    return {
      page,
      type: () => form.change('note', '打车'),
      save: () => {
        // Filled in here and not in `type`, so that the check before the save rests on the note
        // alone.
        form.change('amount', '20');
        return form.save();
      },
      // The loaded expense has the note 高铁, so `text` shows whether it has replaced the typed 打车.
      openOther: () => form.open(page.reply.value!.expenses[0]),
      text: () => form.fields.value.note,
    };
  },
  async preset(app) {
    const page = new PresetEditorState(app);
    await page.load();
    return {
      page,
      type: () => page.form.change('name', '双人'),
      save: () => page.save(),
      openOther: () => page.loadPreset(page.reply.value![0]!),
      text: () => page.form.fields.value.name,
    };
  },
  async todo(app) {
    const page = todoEditor(app);
    return { page, type: () => page.change('title', '买胶带'), save: () => page.save() };
  },
  async 'picked days'(app) {
    const page = new AvailabilityPageState(app);
    await page.load();
    const { selection } = page;
    page.tapDay(day);
    return {
      page,
      type: () => (selection.note.value = '下午'),
      save: () => selection.applyToSelection(),
      // Going back stands in for opening another record: it has to ask the same question.
      openOther: () => selection.answerBack(),
      // Without picked days the note counts as gone, whatever its field still holds.
      text: () => (selection.days.value.size > 0 ? selection.note.value : ''),
    };
  },
  async 'a work’s tags'(app) {
    const works = worksOf(app.api);
    // The page takes its work from the store, so the one in the reply is put there first.
    const page = new TagEditState(app, works.put(replies.image as JsonObject, works.asking));
    await page.load();
    return { page, type: () => void page.setAiArtwork(true), save: () => page.save() };
  },
  async 'photo alerts'(app) {
    const page = new SubscriptionEditorState(app);
    await page.load();
    return { page, type: () => page.toggleType(5), save: () => page.save() };
  },
};

async function openPhone() {
  return testApp(({ method, url }) => {
    // Every save fails like a broken connection, which leaves the input in the form.
    if (method !== 'GET') return { fault: 'socket' };
    return { json: url.pathname.endsWith('/catalog/tags') ? testTags : replies };
  });
}

test.each(Object.keys(forms))('what is typed and not saved is asked about: %s', async (name) => {
  const { app } = await openPhone();
  const { page, type, save, openOther, text } = await forms[name]!(app);
  // A form that is merely open must not count as unsaved, or leaving it would raise a needless
  // question.
  expect(page.unsavedForm).toBeUndefined();
  type();
  expect(page.unsavedForm).toBeDefined();
  await save();
  // The failed save must not pass for a successful one.
  expect(page.unsavedForm).toBeDefined();
  if (openOther && text) {
    const typed = text();
    await openOther();
    // `dropsInput` is still false: one question was asked, and the typed text has stayed.
    expect([text(), user.asked]).toEqual([typed, ['drop']]);
    user.dropsInput = true;
    await openOther();
    // Polled, as the other record may appear only after `openOther` has returned.
    await expect.poll(() => [text() === typed, page.unsavedForm]).toEqual([false, undefined]);
  }
  page.close();
});

test('nothing is asked where a draft keeps the words', async () => {
  const { app } = await openPhone();
  const page = new BookingEditorState(app, { bookingId: 1 });
  await page.load();
  page.form.change('note', '带伞');
  // Unlike the entries of `forms`, this editor reports nothing unsaved after an edit.
  expect(page.unsavedForm).toBeUndefined();
  page.close();
});

/**
 * Goes into each new record except the expense, which has the amount 20 instead. Both records of a
 * test are thus equal but for their ids.
 */
const text = '春日祭';
const slots = [{ start: '10:00', end: '10:20' }];

/** Forms that add a record, each with one typed into it and its list on the screen. */
const newRecords: Readonly<Record<string, (app: AppScope) => Promise<() => Promise<unknown>>>> = {
  async expense(app) {
    const page = new ExpenseEditorState(app);
    await page.load();
    page.form.change('amount', '20');
    return () => page.form.save();
  },
  async preset(app) {
    const page = new PresetEditorState(app);
    await page.load();
    page.form.change('name', text);
    return () => page.save();
  },
  async todo(app) {
    // Loads the list through the same `app` that the form gets, so the app has seen the existing
    // rows before the save.
    await new TaskListState(app).load();
    const form = todoEditor(app);
    form.change('title', text);
    return () => form.save();
  },
  async queue(app) {
    await new QueueListState(app).load();
    const form = new NewQueueState(app);
    form.name.value = text;
    return () => form.create();
  },
  async template(app) {
    const api = new ScheduleApi(app.api);
    await api.fetchSlotTemplates();
    // Made once, outside the returned function, so that the second try goes through the same saver
    // as the first.
    const save = templateSaver(new ScreenState(), api);
    // A lost try may reject; the test judges by the rows alone.
    return () => save({ name: text, slots }).catch(() => {});
  },
};

/**
 * With 'answer' the row is stored and only the reply is lost; with 'way there' the row is never
 * stored. Each kind of record goes through both.
 */
const losses = Object.keys(newRecords).flatMap((kind) => [
  [kind, 'answer'] as const,
  [kind, 'way there'] as const,
]);

test.each(losses)(
  'a new record goes out at once, and is there once beside an equal one, although a try was lost: %s, %s',
  async (kind, place) => {
    const rows: JsonObject[] = [];
    const sent: string[] = [];
    let losesNext = false;
    const service: TestService = ({ method, json }) => {
      sent.push(method);
      // Only a POST uses up the loss, so a GET that comes first can't take it.
      const isLost = losesNext && method === 'POST';
      if (isLost) losesNext = false;
      if (method === 'POST' && !(isLost && place === 'way there')) {
        const id = rows.length + 1;
        // The row gets its id under every name, as the service doesn't know which kind it stores.
        const ids = { expense_id: id, preset_id: id, todo_id: id, template_id: id, queue_id: id };
        rows.push({ ...(json as JsonObject), ...ids });
      }
      if (isLost) return { fault: 'socket' };
      const items = rows.map((row) => ({ ...row, kind: 'todo' }));
      const lists = { expenses: rows, presets: rows, groups: [{ items }], queues: rows, templates: rows };
      // The last row is the one just added, which serves as the created queue or template.
      return { json: { ok: true, ...lists, queue: rows.at(-1), template: rows.at(-1) } };
    };
    // Each start makes a new app on the same service. The second app can know of the equal record
    // only from what the service sends.
    const start = async () => newRecords[kind]!((await testApp(service)).app);
    const saveEqual = await start();
    await saveEqual();
    const save = await start();
    losesNext = true;
    // Forgets the requests of loading, so `sent[0]` is the first one of the save itself.
    sent.length = 0;
    await save();
    // The POST has to come first, with no look at the list before it. The equal record is row 1,
    // and the lost try has added row 2 only if its answer was what got lost.
    expect([sent[0], rows.length]).toEqual(['POST', place === 'answer' ? 2 : 1]);
    // The retry has to find the stored row in one case and add it in the other, so both end with
    // 2. With 3 rows it would have been stored twice, with 1 the older equal record would have
    // been taken for it.
    await save();
    expect([rows.length, user.asked]).toEqual([2, []]);
  },
);
