/*
 * Drives `CardEditorState` through typing, lost answers, closing and changes of session, with a
 * simulated service and fake timers. A test usually queues changes, puts entries into `faults` to
 * spoil the requests that follow, and moves the clock on so that waiting saves go out. It then
 * compares what the editor shows, what the service holds and which drafts are left on the phone.
 * Faults have to be queued before the clock moves, or the save gets through unharmed. The later
 * tests turn to single actions, above all adding a block exactly once.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { testTokens } from '../../net/test-client.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { dropDraftsOfOthers } from '../../state/draft-store.ts';
import { asJsonMapList } from '../../values/json.ts';
import { onCardChanged } from '../service/card-news.ts';
import { BlockEditorState } from './blocks/block-editor-state.ts';
import { CardEditorState } from './card-editor-state.ts';
import type { CardEditorData } from './editor-data.ts';
import { openService } from './test-card.ts';

/**
 * `vi.mock` is moved above the imports, so the list that its factory refers to is made with
 * `vi.hoisted`, which is moved up too.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', async (load) => ({
  ...(await load<object>()),
  showSnackMessage: (text: string) => void said.push(text),
}));

beforeEach(() => {
  vi.useFakeTimers();
  // Emptied in place, because the mocked `showSnackMessage` keeps pushing to this same array.
  said.length = 0;
});
afterEach(() => void vi.useRealTimers());

const titleOf = (editor: CardEditorState) => editor.blockById(1)?.config.title;

test('a pause in typing sends one request with all settings, and the head with its texts beside the rest', async () => {
  const { open, saves, phone } = await openService();
  const editor = await open();
  const loads = () =>
    phone.requests.filter(({ method, url }) => method === 'GET' && url.pathname.endsWith('/page'));
  // Opening has already loaded the page, so only loads beyond this count belong to the save.
  const before = loads().length;
  editor.queueBlockChange(1, { config: { title: '早上' } });
  editor.queueBlockChange(1, { enabled: false });
  editor.queueBlockChange(1, { config: { text: '好 ' } });
  editor.queueHeaderChange({ headline: '摄影', align: 'center' });
  expect([editor.status.value, titleOf(editor)]).toEqual(['saving', '早上']);
  await vi.advanceTimersByTimeAsync(700);
  // Four queued changes leave as two entries: the three for block 1 are merged into one, and the
  // headline stands beside `header`, which holds only the alignment.
  expect(saves).toEqual([
    { headline: '摄影', header: { align: 'center' } },
    { config: { title: '早上', text: '好 ' }, enabled: false },
  ]);
  // `#afterRound` reloads once the state is no longer `saving`, so both requests together cost one
  // reload.
  expect(loads()).toHaveLength(before + 1);
  // The service has trimmed the text, but somebody may be typing on.
  expect([editor.status.value, editor.blockById(1)?.config.text]).toEqual(['saved', '好 ']);
});

test('what was typed and taken back needs no saving', async () => {
  const { open, saves } = await openService();
  const editor = await open();
  // Block 1 starts with the title '你好'. The second change brings that value back, so nothing
  // differs from the service when the pause ends.
  for (const title of ['你好吗', '你好']) editor.queueBlockChange(1, { config: { title } });
  await vi.advanceTimersByTimeAsync(700);
  expect([saves, editor.status.value]).toEqual([[], 'saved']);
});

test('words typed while saves fail and the page is left all arrive, or are offered the next time', async () => {
  const { open, faults, config, drafts } = await openService();
  const editor = await open();
  // Holds back the first save, so the text typed meanwhile is still unsent when the editor closes.
  // `unheard` means that the service never gets the request, unlike `lost`, where it acts but its
  // answer goes missing.
  const first = deferred<void>();
  // The text is sent twice: right after the first save, and again as the editor closes.
  faults.push(first.promise, 'unheard', 'unheard');
  editor.queueBlockChange(1, { config: { title: '一' } });
  await vi.advanceTimersByTimeAsync(700);
  editor.queueBlockChange(1, { config: { text: '二' } });
  editor.close();
  first.resolve();
  await vi.advanceTimersByTimeAsync(700);
  // Only the title got through. The text '二' now exists nowhere but in the one draft.
  expect([config(1), drafts().length]).toEqual([{ title: '一', text: '' }, 1]);

  const again = await open();
  expect([again.saves.isOffered.value, again.blockById(1)?.config.text]).toEqual([true, '']);
  // Typed before restoring, to show that the draft adds its text '二' without touching the newer
  // title '三'.
  again.queueBlockChange(1, { config: { title: '三' } });
  again.saves.restore();
  await vi.advanceTimersByTimeAsync(700);
  expect([config(1), drafts(), again.saves.isOffered.value]).toEqual([
    { title: '三', text: '二' },
    [],
    false,
  ]);
});

test('a save in one window leaves the words that another one could not save', async () => {
  const openWindow = async (values?: Map<string, string>) => {
    const window = await openService();
    // The shared map has to be in place before the editor opens, since opening looks for drafts
    // there.
    if (values) Object.assign(window.phone.storage, { values });
    return { ...window, editor: await window.open() };
  };
  const one = await openWindow();
  const { values } = one.phone.storage;
  const other = await openWindow(values);
  one.faults.push('unheard', 'unheard');
  one.editor.queueBlockChange(1, { config: { title: '一' } });
  await vi.advanceTimersByTimeAsync(700);
  other.editor.queueBlockChange(1, { config: { text: '二' } });
  await vi.advanceTimersByTimeAsync(700);
  const next = await openWindow(values);
  // The second window's own save succeeded, yet the title '一' of the first is still offered: a
  // successful save may clear only its own words.
  expect([other.config(1).text, next.editor.saves.isOffered.value]).toEqual(['二', true]);
  next.editor.saves.restore();
  await vi.advanceTimersByTimeAsync(700);
  expect([next.config(1).title, next.drafts()]).toEqual(['一', []]);
});

test('words that waited when the editor was left go out once there is a network', async () => {
  const { open, config, drafts, loseNetwork, phone } = await openService();
  const editor = await open();
  const bringNetwork = loseNetwork({ arrives: false });
  editor.queueBlockChange(1, { config: { title: '一' } });
  await editor.flushSave();
  expect([editor.status.value, config(1).title]).toEqual(['failed', '你好']);
  // Closing ends this editor, but not the saving: `cardSavesOf` keeps one `CardSaves` per user,
  // which goes on trying without a screen.
  editor.close();
  // The phone says that the network is back, but the first request still fails.
  for (const tell of phone.networkBack) tell();
  await vi.advanceTimersByTimeAsync(100);
  bringNetwork();
  await vi.advanceTimersByTimeAsync(3000);
  expect([config(1).title, drafts()]).toEqual(['一', []]);
});

test('who has typed nothing leaves at once, though the card is loading', async () => {
  const { open, phone } = await openService();
  const editor = await open();
  // No request is answered from here on. If `flushSave` waited for the running refresh, the test
  // would hang; it reloads only when the shown card is stale, and nothing has been saved.
  phone.service = () => new Promise(() => {});
  void editor.refresh();
  await editor.flushSave();
  expect(editor.status.value).toBe('saved');
});

test('who comes back while the last words hang finds them on the card, and can type on', async () => {
  const { app, open, config, phone } = await openService();
  const { service } = phone;
  const before = await open();
  // Only saving hangs; reading still works, so the card can be fetched while '一' is on its way.
  phone.service = (request) => (request.method === 'POST' ? new Promise(() => {}) : service!(request));
  before.queueBlockChange(1, { config: { title: '一' } });
  before.close();
  const editor = new CardEditorState(app);
  // Not awaited yet, because the reload inside takes its turn after the hanging save. What is seen
  // before that comes from `#showKnown`, which fetches the card for the data already known.
  const loading = editor.load();
  await vi.advanceTimersByTimeAsync(100);
  expect([editor.data.value?.username, editor.blockById(1)?.config.title]).toEqual(['lin', '一']);
  editor.queueBlockChange(1, { config: { text: '二' } });
  phone.service = service;
  // The hanging request never settles, so it has to be given up and sent again within this time
  // for '一' to arrive.
  await vi.advanceTimersByTimeAsync(30_000);
  await loading;
  expect([config(1), editor.status.value, editor.saves.isOffered.value]).toEqual([
    { title: '一', text: '二' },
    'saved',
    false,
  ]);
});

test('who leaves the editor before it knows what was changed elsewhere has the card under it find out', async () => {
  const { open, phone } = await openService();
  const editor = await open();
  const changed = vi.fn();
  onTestFinished(onCardChanged(changed));
  const late = deferred<{ json: object }>();
  phone.service = () => late.promise;
  // The user returns from the settings, where the name may have changed.
  const refreshing = editor.refresh();
  // Lets the refresh send its requests before the editor closes. Closed earlier, it would have no
  // reply to miss.
  await vi.advanceTimersByTimeAsync(0);
  editor.close();
  late.resolve({ json: { ok: true } });
  await refreshing;
  // One call without a card: `#fetch` got nothing to show, so it can only say that something may
  // have changed, and the listener has to load for itself.
  expect(changed.mock.calls).toEqual([[undefined]]);
});

test('after another user has signed in, the words of that one reach visitors and those of the former do not', async () => {
  const { app, open, faults, saves, phone, session } = await openService();
  const left = await open();
  faults.push('unheard');
  left.queueBlockChange(1, { config: { title: '甲' } });
  await vi.advanceTimersByTimeAsync(700);
  // Left waiting on purpose: its pause would end after the next user has signed in, and it must
  // not go out under that session.
  left.queueBlockChange(1, { config: { text: '甲' } });
  await app.api.tokens.startSession(testTokens(phone, 'second'));
  await dropDraftsOfOthers(phone.deps, 2);
  session.value++;
  await vi.advanceTimersByTimeAsync(700);
  const editor = await open();
  editor.queueBlockChange(1, { config: { title: '乙' } });
  await vi.advanceTimersByTimeAsync(700);
  expect([saves, editor.status.value]).toEqual([[{ config: { title: '乙' } }], 'saved']);
});

test('after a new password the editor goes on saving', async () => {
  const { app, open, saves, phone } = await openService();
  (await open()).close();
  // A new session, but without the `session.value++` of the test before. The saves are bound to
  // the session, so the next editor must not be given the stopped ones.
  await app.api.tokens.startSession(testTokens(phone, 'second'));
  const editor = await open();
  editor.queueBlockChange(1, { config: { title: '一' } });
  await vi.advanceTimersByTimeAsync(700);
  expect([saves, editor.status.value]).toEqual([[{ config: { title: '一' } }], 'saved']);
});

test.each([
  ['wait', async () => {}],
  ['are on their way', () => vi.advanceTimersByTimeAsync(700)],
  ['have arrived', () => vi.advanceTimersByTimeAsync(2000)],
])('"恢复" brings back older words, but none in place of newer ones that %s', async (_, wait) => {
  const { open, faults, config } = await openService();
  const editor = await open();
  faults.push('unheard', 'unheard');
  editor.queueBlockChange(1, { config: { title: '旧', text: '旧' } });
  await vi.advanceTimersByTimeAsync(700);
  editor.close();
  await vi.advanceTimersByTimeAsync(700);

  const again = await open();
  // The timer starts at once and holds the next save for a second. At 700 ms the new title is
  // therefore still on its way, and at 2000 ms it has arrived.
  faults.push(new Promise((done) => setTimeout(done, 1000)));
  again.queueBlockChange(1, { config: { title: '新' } });
  await wait();
  again.saves.restore();
  expect(titleOf(again)).toBe('新');
  await vi.advanceTimersByTimeAsync(5000);
  // The draft held '旧' for both fields. The title typed since wins, and only the untouched text
  // comes back.
  expect([titleOf(again), config(1)]).toEqual(['新', { title: '新', text: '旧' }]);
});

test('what was thrown away is gone from the phone', async () => {
  const { open, faults, saves, drafts } = await openService();
  const editor = await open();
  // One fault for the save after the pause and one for the attempt on closing, so that a draft is
  // left to throw away.
  faults.push('unheard', 'unheard');
  editor.queueBlockChange(1, { config: { title: '旧' } });
  await vi.advanceTimersByTimeAsync(700);
  editor.close();
  await vi.advanceTimersByTimeAsync(700);
  const again = await open();
  expect(again.saves.isOffered.value).toBe(true);
  again.saves.discard();
  await vi.advanceTimersByTimeAsync(700);
  expect([again.saves.isOffered.value, drafts(), saves]).toEqual([false, [], []]);
});

test('what the service has after a lost answer is offered to nobody', async () => {
  const { open, faults, config, drafts } = await openService();
  const editor = await open();
  faults.push('lost');
  editor.queueBlockChange(1, { config: { title: '一 ' } });
  await vi.advanceTimersByTimeAsync(700);
  // `failed` describes only the missing answer: the service has stored the title, without its
  // trailing space.
  expect([editor.status.value, config(1).title]).toEqual(['failed', '一']);
  editor.close();
  await vi.advanceTimersByTimeAsync(700);
  const again = await open();
  await vi.advanceTimersByTimeAsync(700);
  expect([again.saves.isOffered.value, drafts(), again.status.value]).toEqual([false, [], 'saved']);
});

test('a refused change goes with its reason, one for members asks once; a lost session refuses nothing', async () => {
  const { open, faults, recovered, blocks } = await openService();
  const editor = await open();
  const membership = { status: 403, json: { ok: false, code: 'membership_required', message: '会员' } };
  faults.push({ status: 401, json: { ok: false, code: 'busy', message: '' } });
  editor.queueBlockChange(1, { config: { title: '一' } });
  await vi.advanceTimersByTimeAsync(700);
  // A 401 says nothing about the change itself, so the title stays in the form and waits for the
  // next save.
  expect([editor.status.value, titleOf(editor)]).toEqual(['failed', '一']);
  faults.push(membership, membership);
  editor.queueBlockChange(1, { config: { text: '二' } });
  editor.queueBlockChange(2, { enabled: false });
  await vi.advanceTimersByTimeAsync(700);
  // The refused title went back to '你好' as well: it was still unsaved and left together with the
  // text for block 1.
  expect([editor.status.value, titleOf(editor), blocks[1]?.enabled]).toEqual(['saved', '你好', true]);
  // Two refusals, one prompt: `#tell` picks only the last refusal of a round that asks for
  // membership.
  expect(recovered.map(({ message }) => message)).toEqual(['会员']);
});

test('an open form keeps what was typed, while others change the card', async () => {
  const { open, config, blocks } = await openService();
  const editor = await open();
  const rows = () => asJsonMapList(editor.blockById(2)?.config.items);
  // A list is queued as a whole, so each change carries every row, including those that nobody
  // touched here.
  editor.queueBlockChange(2, { config: { items: [...rows(), { title: '双人 ', price: '' }] } });
  await vi.advanceTimersByTimeAsync(700);
  expect(rows()[1]?.title).toBe('双人 ');
  // On a computer, meanwhile:
  blocks[1]!.config = {
    items: [{ title: '单人', price: '350' }, ...asJsonMapList(config(2).items).slice(1)],
  };
  await editor.refresh();
  // Aimed at the second row only. The price 350 set on the computer has to survive, although the
  // first row is sent along.
  editor.queueBlockChange(2, { config: { items: [rows()[0], { ...rows()[1], price: '500' }] } });
  await vi.advanceTimersByTimeAsync(700);
  // After a reload the form also takes the trimmed '双人', so form and service are compared with the
  // same rows.
  await editor.reload();
  expect([rows(), config(2).items]).toEqual(
    Array(2).fill([
      { title: '单人', price: '350' },
      { title: '双人', price: '500' },
    ]),
  );
});

test('an action waits for the words before it, and the next words for the action', async () => {
  const { open, saves, blocks } = await openService();
  const editor = await open();
  editor.queueBlockChange(1, { config: { title: '一' } });
  const deleted = editor.runAction(async (api) => {
    // Queued while the action runs, so it may leave only afterwards. The count of one below is the
    // title, sent before the action began.
    editor.queueBlockChange(2, { enabled: false });
    await api.deleteBlock(1);
    // Drops what is held for the deleted block, so that no later save is addressed to it.
    editor.saves.part(1).forget();
    expect(saves).toHaveLength(1);
  });
  // The action itself returns nothing, but success gives an object around that value. Only a
  // failure gives `undefined`.
  expect(await deleted).toBeTruthy();
  await vi.advanceTimersByTimeAsync(700);
  expect(blocks).toMatchObject([{ block_id: 2, enabled: false }, { block_id: 3 }]);
  expect(editor.status.value).toBe('saved');
});

test.each([
  { who: 'who has left the editor hears', hears: ['刚才的修改可能没有保存，请核对。'] },
  { who: 'who has signed in since does not hear', signsOut: true, hears: [] },
])('$who that a change has failed', async ({ signsOut, hears }) => {
  const { app, open, phone } = await openService();
  const editor = await open();
  const late = deferred<TestAnswer>();
  phone.service = () => late.promise;
  const deleted = editor.runAction((api) => api.deleteBlock(1));
  // Sends the deletion before the editor closes, so its failure comes when no editor is shown.
  // `runAction` then tells the user through `tellUnsaved`, unless the session is over.
  await vi.advanceTimersByTimeAsync(0);
  editor.close();
  if (signsOut) await app.api.tokens.clear();
  late.resolve({ fault: 'socket' });
  expect([await deleted, said]).toEqual([undefined, hears]);
});

/** An editor in which somebody adds a text to copy; `addThere` does so on another phone, and fills it in. */
async function openToAdd() {
  const service = await openService();
  const editor = await service.open();
  // Type and settings are the same at each call, which makes `once.what` equal: this is how a
  // second tap is recognised as the same wish.
  const add = () => editor.addBlock('copy_text', {});
  const addThere = () =>
    service.blocks.push({
      block_id: 50,
      block_type: 'copy_text',
      enabled: true,
      config: { text: '5566 7788' },
    });
  return { ...service, editor, add, addThere };
}

test('a new block is sent before anything is asked; once it is shown, a tap means another one', async () => {
  const { add, phone, blocks } = await openToAdd();
  const before = phone.requests.length;
  // The first request after the tap is the POST itself, with no reading of the card before it. The
  // second tap gives 14 because the first block has been shown by then.
  expect([await add(), phone.requests[before]?.method]).toEqual([13, 'POST']);
  expect([await add(), blocks.length]).toEqual([14, 5]);
});

type Adding = Awaited<ReturnType<typeof openToAdd>>;

test.each<[string, (adding: Adding) => Promise<unknown>]>([
  ['its answer was lost', async ({ faults }) => faults.push('lost')],
  [
    'its answer was lost, and the card could not be loaded then',
    async ({ add, addThere, loseNetwork }) => {
      const findNetwork = loseNetwork();
      expect(await add()).toBeUndefined();
      findNetwork();
      // The same type, but with a text in its settings. `find` compares these with the empty ones
      // that were asked for, so the next tap still finds block 13.
      addThere();
    },
  ],
  [
    'its answer was lost, and something else was tried before there was a network again',
    async ({ add, editor, loseNetwork }) => {
      const findNetwork = loseNetwork();
      expect(await add()).toBeUndefined();
      // Fails as well, and must not make the editor forget that the block before it is still in
      // doubt.
      await editor.runAction((api) => api.savePage({ layout: 'portfolio' }));
      findNetwork();
    },
  ],
  [
    'it arrived only after the card had been read again',
    async ({ add, blocks, faults }) => {
      faults.push('unheard');
      expect(await add()).toBeUndefined();
      // Puts in by hand the block that the first request would have made, as if it had only been
      // delayed.
      blocks.push({ block_id: 13, block_type: 'copy_text', enabled: true, config: {} });
    },
  ],
  [
    'it could not be shown yet',
    async ({ add, phone }) => {
      const { service } = phone;
      // The block is created but the reload after it fails, so `runAction` doesn't call `forget`,
      // and the next tap still means block 13.
      phone.service = (request) => (request.method === 'GET' ? { fault: 'socket' } : service!(request));
      expect(await add()).toBe(13);
      phone.service = service;
    },
  ],
  ['it was tapped twice', async ({ add }) => void add()],
])('a new block is there once although %s', async (_, happens) => {
  const adding = await openToAdd();
  await happens(adding);
  expect(await adding.add()).toBe(13);
  // The card starts with three blocks, so four means one new block. Block 50 comes from the other
  // phone and isn't counted.
  expect(adding.blocks.filter(({ block_id }) => block_id !== 50)).toHaveLength(4);
});

test('a block that another phone has added is not the one that did not arrive from here', async () => {
  const { add, addThere, faults, blocks } = await openToAdd();
  faults.push('unheard');
  addThere();
  expect(await add()).toBeUndefined();
  // Getting 50 here would mean that the other phone's block was taken for the own one. Instead a
  // fifth block is made.
  expect([await add(), blocks.length]).toEqual([14, 5]);
});

test('a block whose deletion was not answered is told as deleted', async () => {
  const { open, phone } = await openService();
  const editor = await open();
  const { service } = phone;
  phone.service = async (request) => {
    // The service carries out the deletion first, and only then is its answer replaced by a fault.
    const answer = await service!(request);
    return request.method === 'DELETE' ? { fault: 'socket' } : answer;
  };
  await new BlockEditorState(editor, editor.blockById(1)!).delete();
  expect(said).toEqual(['已删除']);
});

test('a new look of the card stays on the screen although its answer was lost', async () => {
  const { open, faults } = await openService();
  const editor = await open();
  faults.push('lost');
  await editor.runAction((api) => api.savePage({ layout: 'portfolio' }));
  // Without `once`, an unknown outcome makes `runAction` load the card quietly, and that shows the
  // new layout.
  expect(editor.data.value?.page.layout).toBe('portfolio');
});

test('without a network a new look fails with one message', async () => {
  const { open, phone, recovered } = await openService();
  const editor = await open();
  phone.service = () => ({ fault: 'socket' });
  await editor.runAction((api) => api.savePage({ layout: 'portfolio' }));
  // Messages of a failed load aren't awaited, so a second one would turn up only now. `isQuiet`
  // prevents it.
  await vi.advanceTimersByTimeAsync(0);
  expect(recovered).toHaveLength(1);
});

test('what has not arrived is done by the next try, also when words have changed the card since', async () => {
  const { open, blocks, loseNetwork } = await openService();
  const editor = await open();
  const dress = () => {
    const settingsIn = (data?: CardEditorData) => JSON.stringify(data?.blocks.map(({ config }) => config));
    // Taken anew at each tap. `find` calls the action done when the settings differ from these,
    // and `undefined` means that it still has to be sent.
    const shown = settingsIn(editor.data.peek());
    return editor.runAction((api) => api.createBlock('faq', {}), {
      once: { what: 'dress', find: (data) => (settingsIn(data) === shown ? undefined : 1) },
      onDone: () => {},
    });
  };
  const findNetwork = loseNetwork({ arrives: false });
  expect(await dress()).toBeUndefined();
  findNetwork();
  // The trap: this title alters the settings too, and compared with those of the first tap it
  // would look as if the action had arrived.
  editor.queueBlockChange(1, { config: { title: '新' } });
  await vi.advanceTimersByTimeAsync(700);
  expect(await dress()).toBeDefined();
  // Three blocks at the start and one created by the second try; a wrong match would have left
  // three.
  expect(blocks).toHaveLength(4);
});
