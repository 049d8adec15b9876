/*
 * Runs the editor's state against a small service held in memory, which `startPlan` builds anew
 * for a test. The tests type into the form's signals, save, close and open again, then compare the
 * form with what the service holds. The service acts on a request before `onAnswer` may replace or
 * delay the reply, so a change can be stored although its answer is lost. The mocks for dialogs
 * and messages are shared by the whole file, and their counts add up across tests.
 */
import { expect, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { ShootPlanEditorState } from './shoot-plan-editor-state.ts';

/**
 * Vitest moves `vi.mock` above the imports, so what its factory uses has to be created in
 * `vi.hoisted`. The dialog agrees at once, which lets a purchase go through.
 */
const dialogs = vi.hoisted(() => ({ showConfirmDialog: vi.fn(async () => true) }));
vi.mock('../../ui/layers/dialogs.tsx', () => dialogs);
const said = vi.hoisted(() => [] as string[]);
// The rest of the module stays real; just the short message is caught, and its text is kept in
// `said`.
vi.mock('../../ui/layers/messages.tsx', async (load) => ({
  ...(await load<object>()),
  showSnackMessage: (text: string) => void said.push(text),
}));

/**
 * An empty plan under the field names that the service uses, hence `shoot_date`.
 */
const none = { shoot_date: '', place: null, character: '', costume: '', props: [], notes: '' };
const lost = { fault: 'socket' } as const;

/** A service that stores one plan, and a phone on which its editor opens and closes. */
async function startPlan() {
  const service = {
    revision: 4,
    fields: { ...none, character: '花神' } as JsonObject,
    polished: [] as string[],
    paid: 0,
    isReachable: true,
    asked: [] as string[],
    /** Runs before each reply. If it returns something, that is sent in place of the reply. */
    onAnswer: undefined as ((method: string, path: string) => unknown) | undefined,
    // Raises the revision as a save from another phone would, so an editor that still holds the
    // former one gets a 409 for its next save.
    partnerSaves(change: JsonObject) {
      service.revision++;
      service.fields = { ...service.fields, ...change };
    },
  };
  // The endings of the path are tested before the method. What matches none of them and is no PUT
  // gets the plan.
  const answer = (method: string, url: URL, json: unknown): TestAnswer => {
    const { pathname } = url;
    if (pathname.endsWith('/conditions')) {
      // Keeps apart a request with an empty day, noted as '', and one without the parameter, noted
      // as 'none'.
      service.asked.push(url.searchParams.get('date') ?? 'none');
      return { json: { ok: true, sun: { headline: url.searchParams.get('date') } } };
    }
    if (pathname.endsWith('/estimate')) return { json: { ok: true, sentence: '约 2 积分。' } };
    if (pathname.endsWith('/polish')) {
      // Paid and stored before the reply leaves, so advice whose reply is lost has still been
      // bought.
      service.paid++;
      service.polished = [`第 ${service.paid} 份`];
      return { json: { ok: true, polished: { items: service.polished } } };
    }
    if (method === 'PUT') {
      const { fields, revision } = json as { fields: JsonObject; revision: number };
      // A save must name the revision it builds on. With 4 stored, a save that names 4 makes it 5,
      // and a second one that names 4 is refused.
      if (revision !== service.revision) return { status: 409, json: { ok: false, message: '别处改过' } };
      service.revision++;
      service.fields = fields;
      return { json: { ok: true, revision: service.revision } };
    }
    const plan = { plan_id: 3, revision: service.revision, fields: service.fields };
    return { json: { ok: true, plan, polished: { items: service.polished } } };
  };
  // The order matters. An unreachable service returns before `answer` runs, so the request changes
  // nothing. Otherwise `answer` runs first, and a reply held back by `onAnswer` still describes
  // the plan as it was when the request came.
  const { app } = await testApp(async ({ method, url, json }) => {
    if (!service.isReachable) return lost;
    const reply = answer(method, url, json);
    return ((await service.onAnswer?.(method, url.pathname)) as TestAnswer | undefined) ?? reply;
  });
  // Editors opened one after another share the same `app`, which is how a draft left by one can be
  // found by the next.
  const open = async () => {
    const state = new ShootPlanEditorState(app, 3);
    await state.load();
    return state;
  };
  return { service, open };
}

test('what is typed while a save runs is saved next, and is there again when the app was closed meanwhile', async () => {
  const { service, open } = await startPlan();
  const state = await open();
  expect(state.isDirty.value).toBe(false);
  // Holds back the reply to the save but not the save itself: revision 5 below shows that the
  // service has stored '早' while the editor still waits.
  const answered = deferred<void>();
  service.onAnswer = (method) => (method === 'PUT' ? answered.promise : undefined);
  state.form.notes.value = '早';
  const saving = state.save();
  await vi.waitFor(() => expect(service.revision).toBe(5));
  state.form.notes.value = '早点到';
  state.form.newProp.value = '纸';
  answered.resolve();
  // Saved and dirty at once: '早' has arrived, while '早点到' and the prop '纸' were typed after the
  // fields had been sent.
  expect([await saving, state.isDirty.value, state.wasSaved.value]).toEqual([true, true, true]);
  state.close();

  const next = await open();
  // The form starts with the service's text. The draft is just offered until `restoreDraft` is
  // called.
  expect([next.form.notes.value, next.offersDraft]).toEqual(['早', true]);
  next.restoreDraft();
  expect([next.form.notes.value, next.form.newProp.value, next.offersDraft]).toEqual(['早点到', '纸', false]);
  expect(await next.save()).toBe(true);
  expect(service.fields.notes).toBe('早点到');
});

test('a prop that was typed and not added is saved with the plan; one too many says so and stays', async () => {
  const { service, open } = await startPlan();
  const state = await open();
  state.form.newProp.value = ' 伞 ';
  // The typed prop isn't part of `form.fields`, so `isDirty` misses it. `hasUnsaved` looks at the
  // input as well, and `saveRest` adds the trimmed text to the list before it sends.
  expect([state.isDirty.value, state.hasUnsaved.value]).toEqual([false, true]);
  expect(await state.save()).toBe(true);
  expect(service.fields.props).toEqual([{ text: '伞', done: false }]);
  expect([state.form.newProp.value, state.hasUnsaved.value]).toEqual(['', false]);

  // Forty props fill the list. The form takes them over on `load` because nothing in it is unsaved
  // and the revision is newer.
  service.partnerSaves({ props: Array.from({ length: 40 }, (_, at) => ({ text: `${at}`, done: false })) });
  await state.load();
  state.form.notes.value = '早点到';
  state.form.newProp.value = '花';
  await state.save();
  // The full list doesn't hold up the notes. The message has to come after the sending, because a
  // successful `#send` clears the error text.
  expect([service.fields.notes, state.form.newProp.value, state.errorText.value]).toEqual([
    '早点到',
    '花',
    '道具最多 40 项。',
  ]);
});

test('a save whose answer was lost does not stand in the way of the next', async () => {
  const { service, open } = await startPlan();
  const state = await open();
  // The service stores '白裙' as revision 5, but the editor doesn't learn of it and still holds 4.
  service.onAnswer = (method) => (method === 'PUT' ? lost : undefined);
  state.form.costume.value = '白裙';
  expect(await state.save()).toBe(false);
  service.onAnswer = undefined;
  // The old text again. It still has to be saved: the service may have stored the new one.
  state.form.costume.value = '';
  // The form equals the last known plan again, yet it counts as dirty as long as the fate of the
  // sent one is unknown.
  expect([state.isDirty.value, state.errorText.value]).toEqual([true, expect.stringContaining('网络')]);
  // Sharing the plan calls this first.
  await state.saveRest();
  // Before sending, the editor fetches the plan, recognises its own lost words in it and takes
  // over revision 5. The save then makes 6 instead of ending in a 409.
  expect([service.fields.costume, service.revision]).toEqual(['', 6]);
  expect([state.isDirty.value, state.errorText.value]).toEqual([false, '']);

  // The answer is lost, then a whole request.
  service.onAnswer = (method) => (method === 'PUT' ? lost : undefined);
  state.form.notes.value = '早';
  await state.save();
  service.onAnswer = undefined;
  // This try already fails at fetching the plan, before its own words are noted as sent. The
  // editor therefore still remembers '早', finds it on the service at the third try and can save
  // '早上'.
  service.isReachable = false;
  state.form.notes.value = '早上';
  await state.save();
  service.isReachable = true;
  await state.save();
  expect([service.fields.notes, state.errorText.value]).toEqual(['早上', '']);

  service.onAnswer = (method) => (method === 'PUT' ? lost : undefined);
  state.form.notes.value = '早点';
  await state.save();
  state.form.notes.value = '早点到';
  state.close();
  service.onAnswer = undefined;
  const next = await open();
  // The service had stored '早点' when its reply was lost. The draft also holds what was sent, and
  // restoring it has to give '早点到' alone, not both texts one below the other.
  expect([next.form.notes.value, next.offersDraft]).toEqual(['早点', true]);
  next.restoreDraft();
  expect(next.form.notes.value).toBe('早点到');
});

test('an answer from before a save takes nothing of it back', async () => {
  const { service, open } = await startPlan();
  const state = await open();
  const late = deferred<void>();
  // The spy shows when the request has reached the service. Its reply, with revision 4, is made at
  // that point and delivered after the save has made revision 5, so `accept` must leave the form
  // alone.
  const asked = vi.fn(() => late.promise);
  service.onAnswer = (method) => (method === 'GET' ? asked() : undefined);
  const loading = state.load();
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  state.form.notes.value = '早点到';
  expect(await state.save()).toBe(true);
  late.resolve();
  await loading;
  expect([state.form.notes.value, state.isDirty.value]).toEqual(['早点到', false]);
});

test.each(['the newest is asked for', 'the app is closed'])(
  'a partner was first, and %s: both see what the other has typed',
  async (way) => {
    const { service, open } = await startPlan();
    const [umbrella, shoes, flower] = [
      { text: '伞', done: false },
      { text: '鞋', done: false },
      { text: '花', done: true },
    ];
    // Set without a new revision, since no editor is open yet.
    service.fields = { ...none, props: [umbrella, shoes] };
    let state = await open();
    // The partner writes a note, ticks the shoes and adds the flower. The editor below ticks the
    // umbrella and writes a note of its own, so both have changed notes and props since the same
    // revision.
    service.partnerSaves({ notes: '带水', props: [umbrella, { ...shoes, done: true }, flower] });
    state.form.character.value = '花神';
    state.form.notes.value = '带伞';
    state.form.setDone(0, true);
    expect(await state.save()).toBe(false);
    expect([state.isOutdated.value, state.errorText.value]).toEqual([true, '别处改过']);
    // Closing keeps the refused words as a draft; `showNewest` sets them aside without closing.
    // Both ways must lead to the partner's plan in the form and the own words on offer.
    if (way === 'the app is closed') {
      state.close();
      state = await open();
    } else await state.showNewest();
    const { notes, character } = state.form;
    expect([notes.value, character.value, state.offersDraft]).toEqual(['带水', '', true]);
    state.restoreDraft();
    expect(await state.save()).toBe(true);
    // Ticks are merged prop by prop: the umbrella's comes from this editor, where it changed from
    // false to true; the shoes were not touched here, so the partner's tick stands. The notes keep
    // both lines, the partner's first.
    const props = [{ text: '伞', done: true }, { text: '鞋', done: true }, flower];
    expect(service.fields).toMatchObject({ character: '花神', notes: '带水\n带伞', props });
  },
);

test('a draft on offer outlives newer words, and a save of these', async () => {
  const { open } = await startPlan();
  const first = await open();
  first.form.notes.value = '旧的想法';
  first.close();
  const second = await open();
  second.form.notes.value = '新的';
  second.close();
  const third = await open();
  third.restoreDraft();
  // The newer words come back first, and the older draft is still on offer behind them.
  expect([third.form.notes.value, third.offersDraft]).toEqual(['新的', true]);
  await third.save();
  third.close();
  const fourth = await open();
  fourth.restoreDraft();
  // The older draft is now restored over a plan that already contains '新的', so its line is added
  // below instead of replacing it.
  expect([fourth.form.notes.value, fourth.offersDraft]).toEqual(['新的\n旧的想法', false]);
});

test('neither words that a draft brings back nor those that were refused are called saved', async () => {
  const { service, open } = await startPlan();
  const left = await open();
  left.form.notes.value = '旧的想法';
  left.close();
  const state = await open();
  // Two ways to lose the mark of a finished save: a draft brings unsaved words into the form, or a
  // partner's save makes the next one end in a 409. `saveRest` passes that error on to its caller,
  // unlike `save`.
  for (const undo of [
    () => state.restoreDraft(),
    async () => {
      service.partnerSaves({ notes: '带水' });
      state.form.notes.value = '带伞';
      // Sharing the plan calls this first.
      await expect(state.saveRest()).rejects.toThrow();
    },
  ]) {
    // Appending makes the form differ from the saved plan in both rounds. Without a change nothing
    // would be sent, and `wasSaved` would stay false in the second.
    state.form.costume.value += '白裙';
    await state.save();
    expect(state.wasSaved.value).toBe(true);
    await undo();
    expect(state.wasSaved.value).toBe(false);
  }
});

test('words that a draft replaces can be had back', async () => {
  const { open } = await startPlan();
  const left = await open();
  left.form.character.value = '月神';
  left.close();
  const state = await open();
  state.form.character.value = '火神';
  // The first call swaps '火神' for the draft's '月神' and offers '火神' in turn; the second swaps them
  // back. A character's name is a single value, so the two are not joined as notes would be.
  const seen = [1, 2].map(() => {
    state.restoreDraft();
    return [state.form.character.value, state.offersDraft];
  });
  expect(seen).toEqual([
    ['月神', true],
    ['火神', true],
  ]);
});

test('weather and sun belong to the day in the form', async () => {
  const { service, open } = await startPlan();
  const state = await open();
  const headline = () => state.conditions.conditions.value?.sun?.headline;
  await vi.waitFor(() => expect(headline()).toBe(''));
  state.form.notes.value = '不问天气';
  // Still the one request from opening: a change to the notes must not ask for the weather again.
  expect(service.asked).toEqual(['']);
  service.onAnswer = () => lost;
  state.form.shootDate.value = '2026-10-03';
  // The former day's headline goes at once, before the new request has ended, so it can't be taken
  // for the new day's.
  expect(headline()).toBeUndefined();
  // Waits for the failed request to end, so that the `load` below is a fresh try.
  await vi.waitFor(() => expect(state.conditions.loadError.value).not.toBe(''));
  service.onAnswer = undefined;
  await state.conditions.load();
  expect(headline()).toBe('2026-10-03');
});

test('advice is paid once, however often it is tapped and whatever answer is lost', async () => {
  const { service, open } = await startPlan();
  const { polish } = await open();
  // The second tap comes while the first is still busy, and must lead to neither a second question
  // nor a second payment.
  await Promise.all([polish.polish('3'), polish.polish('3')]);
  expect([service.paid, dialogs.showConfirmDialog.mock.calls.length]).toEqual([1, 1]);

  // The reply is lost, and the network is still gone when the app asks whether the advice was written.
  service.onAnswer = (_, path) => (service.paid === 2 || path.endsWith('/polish') ? lost : undefined);
  // The check for unseen advice and the price still get replies while one piece is paid for. From
  // the second payment on each reply is lost, including the one to the question whether the advice
  // was written, so the first advice stays on show with an error.
  expect(await polish.polish('3')).toBe(false);
  expect([service.paid, polish.advice.value, polish.errorText.value]).toEqual([
    2,
    ['第 1 份'],
    expect.any(String),
  ]);
  service.onAnswer = undefined;
  // `polish` first looks for advice that hasn't been shown. It finds the second piece and stops
  // there, before the price and the dialog, so the count stays at 2.
  await polish.polish('3');
  expect([service.paid, polish.advice.value]).toEqual([2, ['第 2 份']]);
});

test('who has left a plan while it was being saved hears that this has failed', async () => {
  const { service, open } = await startPlan();
  const state = await open();
  const answer = deferred<TestAnswer>();
  service.onAnswer = (method) => (method === 'PUT' ? answer.promise : undefined);
  state.form.notes.value = '早点到';
  const saving = state.save();
  // Makes sure that the request is on its way before the editor closes; the failure then arrives
  // when there is no page left to show it.
  await vi.waitFor(() => expect(service.revision).toBe(5));
  state.close();
  answer.resolve(lost);
  await saving;
  // The comparison covers the whole list, so it also fails if an earlier test has led to such a
  // message.
  expect(said).toEqual(['网络连接失败，请检查网络后重试。']);
});
