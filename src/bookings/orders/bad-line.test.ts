import { signal } from '@preact/signals';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import type { TestAnswer, TestService } from '../../platform/test-dependencies.ts';
import { dice } from '../../test-dice.ts';
import type { JsonObject } from '../../values/json.ts';
import { BookingEditorState, type OrderRoute } from './booking-editor-state.ts';

/** The client whose order is being saved: the user knows by the name whether a found order is this one. */
const user = vi.hoisted(() => ({ client: '' }));
vi.mock('../../ui/layers/dialogs.tsx', () => ({
  showTwoWayDialog: async ({ title }: { title: string }) => !title.startsWith(user.client),
}));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * An order book that loses every third save or its answer, and some of the questions beside it, and answers late; and a
 * phone whose app may be ended at any time.
 */
async function openBadLine(roll: () => number) {
  const book = new Map<number, JsonObject>();
  const line = { isBad: true };
  const events = [{ event_id: 12 }, { event_id: 13 }];
  const ordersOf = (id: number) => [...book.values()].filter(({ event_id }) => event_id === id);
  const answer = ({ method, url, json }: Parameters<TestService>[0]): TestAnswer => {
    const [kind, place] = url.pathname.replace('/api/bookings/', '').split('/');
    const id = Number(place ?? 0);
    if (method === 'GET' && line.isBad && roll() < 0.2) return { fault: 'socket' };
    if (kind === 'events') return { json: { ok: true, event: events[0], bookings: ordersOf(id) } };
    if (kind === 'clients') return { json: { ok: true, clients: clients() } };
    if (method === 'GET') return { json: { ok: true, events, booking: book.get(id) } };
    const fate = line.isBad ? roll() : 1;
    if (fate < 0.15) return { fault: 'socket' };
    const booking = { ...book.get(id), ...(json as JsonObject), booking_id: id || 100 + book.size };
    book.set(booking.booking_id, booking);
    return fate < 0.4 ? { fault: 'socket' } : { json: { ok: true, booking } };
  };
  const clients = () => [...book.values()].map(({ client_cn }) => client_cn);
  /** The app from its start until it is ended: then it hears no more answers, and asks nothing. */
  const startApp = async () => {
    const run = { isOver: false, saving: Promise.resolve() };
    const client = await testClient(async (request) => {
      if (run.isOver) return new Promise(() => {});
      const reply = answer(request);
      if (line.isBad && roll() < 0.2) await new Promise((come) => setTimeout(come, roll() * 6000));
      return run.isOver ? new Promise(() => {}) : reply;
    });
    return { ...client, run };
  };
  let app = await startApp();
  const drafts = () => [...app.phone.storage.values].filter(([key]) => key.startsWith('mini_draft'));
  const open = async (route: OrderRoute = { eventId: 12 }) => {
    const { client: api, phone } = app;
    const scope = {
      api,
      deps: phone.deps,
      session: signal(1),
      openRoute: () => {},
      handleApiErrorWithRecovery: async () => true,
    };
    const editor = new BookingEditorState(scope, route);
    void editor.load();
    while (!editor.isReady.value) await vi.advanceTimersByTimeAsync(1000);
    return editor;
  };
  /** The user leaves the form, or the app is ended: then the draft that a closing form writes is lost. */
  const leave = async (editor: BookingEditorState) => {
    const isEnded = roll() < 0.3;
    await vi.advanceTimersByTimeAsync(isEnded ? 1500 : 500);
    if (isEnded) {
      const left = drafts();
      app.run.isOver = true;
      app = await startApp();
      for (const [key, text] of left) app.phone.storage.values.set(key, text);
    }
    editor.close();
  };
  const saved = async (saving = app.run.saving) => {
    let isDone = false;
    void saving.then(() => (isDone = true));
    await vi.advanceTimersByTimeAsync(0);
    while (!isDone) await vi.advanceTimersByTimeAsync(1000);
  };
  /** The user may go on before the answer. */
  const save = async (editor: BookingEditorState) => {
    if (editor.busy.value) return;
    user.client = editor.form.all.value.client_cn;
    const saving = editor.save();
    app.run.saving = Promise.all([app.run.saving, saving]).then(() => {});
    if (!line.isBad || roll() < 0.7) await saved(saving);
  };
  /** The other phone changes an order, but not between the two requests of a save. */
  const changeElsewhere = async (id: number, change: JsonObject) => {
    await saved();
    book.set(id, { ...book.get(id), ...change });
  };
  /** The user restores and saves every draft that is offered, once nothing goes out any more. */
  const saveOffered = async (route?: OrderRoute) => {
    await saved();
    for (let isOffered = true; isOffered; ) {
      const editor = await open(route);
      isOffered = editor.offersDraft;
      editor.restoreDraft();
      if (isOffered) await save(editor);
      editor.close();
    }
  };
  return { book, changeElsewhere, clients, drafts, leave, line, open, save, saveOffered };
}

const starts = Array.from({ length: 150 }, (_, start) => start + 1);

test('on a bad line every client who was typed in is in the book in the end, once', async () => {
  for (const start of starts) {
    const roll = dice(start);
    const { book, changeElsewhere, clients, drafts, leave, line, open, save, saveOffered } =
      await openBadLine(roll);
    const wanted = new Map<string, JsonObject>();
    const dressed = new Set<unknown>();
    let notes = 0;
    for (const client of ['甲', '乙', '丙', '丁', '戊']) {
      const editor = await open();
      editor.form.change('client_cn', client);
      editor.form.change('costume', '常服');
      while (editor.isNew && roll() < 0.7) {
        if (roll() < 0.3) editor.restoreDraft();
        if (roll() < 0.5) {
          editor.form.change('note', `${++notes}`);
          wanted.set(editor.form.all.value.client_cn, { note: `${notes}` });
        }
        await save(editor);
      }
      await leave(editor);
      // The other phone changes one of them.
      const [id, order] = [...book][Math.floor(roll() * 2 * book.size)] ?? [];
      if (id) await changeElsewhere(id, { costume: '礼服' });
      if (id) dressed.add(order!.client_cn);
    }
    line.isBad = false;
    await saveOffered();
    // A lost order that was found again is offered in its own form.
    for (const bookingId of book.keys()) await saveOffered({ bookingId });
    expect([clients().sort(), drafts()], `start ${start}`).toEqual([['丁', '丙', '乙', '戊', '甲'], []]);
    for (const order of book.values()) {
      const { note = '' } = wanted.get(String(order.client_cn)) ?? {};
      const costume = dressed.has(order.client_cn) ? '礼服' : '常服';
      expect(order, `start ${start}`).toMatchObject({ note, costume });
    }
  }
});

test('on a bad line an order holds in the end what was typed last, and what the other phone has changed', async () => {
  const texts = ['note', 'costume', 'client_contact'] as const;
  for (const start of starts) {
    const roll = dice(start);
    const { book, changeElsewhere, drafts, leave, line, open, save, saveOffered } = await openBadLine(roll);
    book.set(7, { booking_id: 7, client_cn: '小白', updated_at: 'v1' });
    const wanted: Record<string, unknown> = {};
    const want = <T>(key: string, value: T) => Object.assign(wanted, { [key]: value }) && value;
    for (let step = 1; step <= 12; step++) {
      const editor = await open({ bookingId: 7 });
      for (const text of texts) {
        if (roll() < 0.3) editor.form.change(text, want(text, `${step}`));
        if (roll() < 0.2) await save(editor);
      }
      if (roll() < 0.3) await changeElsewhere(7, { price_total: want('price_total', step * 100) });
      await leave(editor);
    }
    line.isBad = false;
    await saveOffered({ bookingId: 7 });
    expect([book.get(7), drafts()], `start ${start}`).toEqual([expect.objectContaining(wanted), []]);
  }
});
