/*
 * Tests the form of a block against a service in memory while answers get lost, the network goes
 * away or another phone changes the same card. `openBlock` prepares the service, opens the editor
 * and then the form. From there a test plays the other phone by changing `blocks` or `config`
 * directly, which the form does not learn until it next reads or saves. The clock is fake, so
 * typed words go out when a test moves it on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asJsonMapList } from '../../../values/json.ts';
import { openService } from '../test-card.ts';
import { BlockEditorState } from './block-editor-state.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const said = vi.hoisted(() => [] as string[]);
vi.mock('../../../ui/layers/messages.tsx', () => ({
  showSnackMessage: (text: string) => void said.push(text),
}));

async function openBlock(id: number, change: object = {}) {
  const service = await openService();
  // Before the editor opens, so that it reads the change as the state of the service and not as
  // news.
  Object.assign(service.config(id), change);
  const editor = await service.open();
  const form = new BlockEditorState(editor, editor.blockById(id)!);
  // Read from the service, not from the form, so a test can tell what was saved from what is
  // shown.
  const captions = () => asJsonMapList(service.config(id).images).map(({ caption }) => caption);
  return { ...service, editor, form, captions };
}

test('words stay with their pictures while one is deleted and another caption is typed', async () => {
  const { form, captions } = await openBlock(3);
  form.setInRow('images', 2, 'caption', '三');
  const deleting = form.deleteImage(0);
  // The deletion is still under way, so the rows have their old numbers: 1 is the middle picture,
  // which becomes the first one afterwards.
  form.setInRow('images', 1, 'caption', '二');
  await vi.advanceTimersByTimeAsync(700);
  await deleting;
  expect(form.rows('images').map(({ caption }) => caption)).toEqual(['二', '三']);
  await vi.advanceTimersByTimeAsync(700);
  expect(captions()).toEqual(['二', '三']);
});

test.each([
  ['is found by its name', true, ['丙'], []],
  ['stays where nobody can tell which it was', false, ['乙', '丙'], ['图片刚有变化，请重新选择。']],
])('after another phone has deleted the picture before it, one that is deleted here %s', async (...row) => {
  const [, hasNames, left, messages] = row;
  const images = ['甲', '乙', '丙'].map((caption, at) => ({ caption, ...(hasNames && { id: `p${at}` }) }));
  const { form, captions, config } = await openBlock(3, { images });
  // The list is shared by the tests of this file, so earlier messages have to go.
  said.length = 0;
  // The other phone deletes 甲. Place 1 on this screen is still 乙, but at the service it is 丙 by
  // now. With ids, `p1` is found at place 0 and 乙 goes. Without ids, the list of two no longer
  // fits the three shown, and nothing is deleted.
  Object.assign(config(3), { images: images.slice(1) });
  await form.deleteImage(1);
  expect([captions(), form.rows('images').map(({ caption }) => caption), said]).toEqual([
    left,
    left,
    messages,
  ]);
  // The form shows the new list by now, from which pictures can be deleted.
  await form.deleteImage(0);
  expect(captions()).toEqual(left.slice(1));
});

test('pictures whose answer was lost are there once, and other ones still arrive', async () => {
  const { form, faults, captions } = await openBlock(3);
  const add = (id: string) => form.addImages({ files: [], imageIds: [id] });
  faults.push('lost');
  // The second call starts while the first is sending and is dropped. The first one's answer is
  // lost, but the picture has arrived: three and one make four.
  await Promise.all([add('a'), add('a')]);
  expect(captions()).toHaveLength(4);
  await add('b');
  expect([captions().length, form.rows('images').length]).toEqual([5, 5]);
});

test('pictures that nobody could look for after a lost answer are there once when they are added again', async () => {
  const { form, captions, loseNetwork } = await openBlock(3);
  const add = () => form.addImages({ files: [], imageIds: ['a', 'b'] });
  const findNetwork = loseNetwork();
  await add();
  findNetwork();
  await add();
  // Three pictures and two new ones. Sending the same choice twice would make seven.
  expect([captions().length, form.rows('images').length]).toEqual([5, 5]);
});

test('a picture that did not arrive is not taken for the one before it, whose answer was lost', async () => {
  const { form, faults, loseNetwork } = await openBlock(3);
  const add = (id: string) => form.addImages({ files: [], imageIds: [id] });
  const findNetwork = loseNetwork();
  await add('a');
  findNetwork();
  // This time the request does not reach the service. The list has grown all the same, by `a`, and
  // that growth must not pass for the success of `b`.
  faults.push('unheard');
  said.length = 0;
  await add('b');
  expect(said).toEqual(['网络连接失败，请检查网络后重试。']);
});

test('a picture that was not even sent is not taken for the one before it, whose answer was lost', async () => {
  const { form, captions, loseNetwork } = await openBlock(3);
  const add = (id: string) => form.addImages({ files: [], imageIds: [id] });
  const findNetwork = loseNetwork();
  await add('a');
  await add('b');
  findNetwork();
  await add('b');
  // Three, then `a` and `b`. Taking `a` for `b` would leave four.
  expect(captions()).toHaveLength(5);
});

test.each([
  ['typed after that', false],
  ['typed before that, without a network', true],
])(
  'words in a block that another phone has deleted make a new one, once somebody asks: %s',
  async (_, isOffline) => {
    const { form, editor, blocks, saves, loseNetwork, config } = await openBlock(1, { text: '旧' });
    const pause = () => vi.advanceTimersByTimeAsync(700);
    const findNetwork = isOffline ? loseNetwork({ arrives: false }) : () => {};
    form.setConfigValue('title', '新');
    if (isOffline) await pause();
    // Block 1 is the first in the list. The form still believes in it until the flush below meets
    // the deletion.
    blocks.shift();
    findNetwork();
    await editor.flushSave();
    expect([form.isDeleted.value, form.text('title')]).toEqual([true, '新']);
    const last = isOffline ? '新' : '新的';
    if (!isOffline) form.setConfigValue('title', last);
    await pause();
    // Words typed into a deleted block stay in the form and count as not saved; the service has
    // got none of them.
    expect([form.text('title'), editor.status.value, saves]).toEqual([last, 'failed', []]);
    form.close();
    // Closing the form makes the words an offer. It does not make a block by itself: two are left
    // until `restore` is called.
    expect([editor.saves.isOffered.value, blocks.length]).toEqual([true, 2]);
    await editor.restore();
    expect([config(12), editor.saves.isOffered.value, editor.status.value]).toEqual([
      { title: last, text: '旧' },
      false,
      'saved',
    ]);
  },
);

test('words at pictures that another phone has deleted are offered to nobody', async () => {
  const { form, editor, blocks } = await openBlock(3);
  form.setInRow('images', 0, 'caption', '甲');
  blocks.pop();
  // The flush meets the deletion and the reload brings the list without the block. What is typed
  // after that must not be offered either, as a caption means nothing without its picture.
  await editor.flushSave();
  await editor.reload();
  form.setInRow('images', 0, 'caption', '甲乙');
  await vi.advanceTimersByTimeAsync(700);
  expect([editor.saves.isOffered.value, editor.status.value]).toEqual([false, 'saved']);
});

test('words typed without a network into a block that is deleted elsewhere outlive the app, for a new one', async () => {
  const { form, loseNetwork, phone } = await openBlock(1, { text: '旧' });
  loseNetwork({ arrives: false });
  form.setConfigValue('title', '新');
  await vi.advanceTimersByTimeAsync(1200);
  const next = await openService();
  // A second service with the storage of the first phone plays the app started anew: what was in
  // memory is gone, what was stored is there.
  Object.assign(next.phone.storage, { values: phone.storage.values });
  next.blocks.shift();
  const editor = await next.open();
  // The first `restore` does not get through, so the words have to survive it for the second.
  // Three blocks less the deleted one, plus one new, make three again.
  next.faults.push('unheard');
  await editor.restore();
  await editor.restore();
  expect([next.blocks.at(-1)?.config, next.blocks.length]).toEqual([{ title: '新', text: '旧' }, 3]);
});

test('a block that was deleted here stays deleted, with the words that were typed into it', async () => {
  const { form, editor, blocks } = await openBlock(1);
  form.setConfigValue('title', '新');
  await form.delete();
  form.close();
  // Time enough for the typed change to go out, had the deletion not dropped it. Two blocks and no
  // offer show that it was.
  await vi.advanceTimersByTimeAsync(700);
  expect([blocks.length, editor.saves.isOffered.value, editor.status.value]).toEqual([2, false, 'saved']);
});

test('a text goes out with its formatting, also when only a blank is new, and has it in a copy', async () => {
  const { form, editor, blocks } = await openBlock(1);
  const contentOf = (text: string) => ({ body: { blocks: text.split('\n').map((line) => ({ line })) } });
  for (const text of ['一\n二', '一\n 二']) {
    // Emptied before each round, so that the content can only be there if it was sent again. Both
    // rounds expect the same content, as the blank before 二 is not kept in it.
    blocks[0]!.content = {};
    editor.queueBlockChange(1, { config: { text }, content: contentOf(text) });
    await vi.advanceTimersByTimeAsync(700);
    expect(blocks[0]!.content).toEqual(contentOf('一\n二'));
  }
  await editor.copyBlock(form.block.peek());
  expect(blocks.at(-1)!.content).toEqual(contentOf('一\n二'));
});

test('a deleted row takes neither the keys nor the words of the others', async () => {
  const { form, config } = await openBlock(2);
  form.addRow('items');
  form.addRow('items');
  form.setInRow('items', 2, 'title', '三');
  const keys = [0, 1, 2].map((row) => form.keyOfRow(row));
  form.deleteRow('items', 0);
  form.addRow('items');
  // The two rows that are left move up and take their keys along. The row added last gets a fresh
  // key, not the one of the deleted row.
  expect([0, 1].map((row) => form.keyOfRow(row))).toEqual(keys.slice(1));
  expect(keys).not.toContain(form.keyOfRow(2));
  await vi.advanceTimersByTimeAsync(700);
  expect(config(2).items).toEqual([{}, { title: '三' }, {}]);
});

const priced = (name: string, price: string) => ({ name, price });

test.each<[string, object[], (form: BlockEditorState) => void, object]>([
  [
    'a price, one above it deleted',
    [priced('双人', '200')],
    (form) => form.setInRow('items', 1, 'price', '25'),
    priced('双人', '25'),
  ],
  [
    'an emptied name, its price changed, one above it deleted and one added below',
    [priced('双人', '250'), priced('四人', '400')],
    (form) => form.setInRow('items', 1, 'name', ''),
    priced('', '250'),
  ],
  [
    'a new row, one deleted and another new one left empty',
    [priced('单人', '100'), {}],
    (form) => form.addRow('items'),
    {},
  ],
])('whoever types stays in the same row, whatever another phone does to the list: %s', async (...row) => {
  const [, theirs, type, typed] = row;
  const { form, config } = await openBlock(2, { items: [priced('单人', '100'), priced('双人', '200')] });
  const keys = () => form.rows('items').map((_, place) => form.keyOfRow(place));
  // Keys are worked out when they are read. Without this first reading there would be none from
  // before the change to hold on to.
  keys();
  config(2).items = theirs;
  type(form);
  // In each case the row typed in is the last one of the form at this moment. Its key finds it
  // again after the merge, wherever it has moved: in the first case from place 1 to place 0.
  const own = keys().at(-1)!;
  await vi.advanceTimersByTimeAsync(700);
  expect(form.rows('items')[keys().indexOf(own)]).toEqual(typed);
});
