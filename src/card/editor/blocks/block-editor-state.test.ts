import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asJsonMapList } from '../../../net/json.ts';
import { openService } from '../test-card.ts';
import { BlockEditorState } from './block-editor-state.ts';
import { pickBlockImages } from './pick-block-images.tsx';

vi.mock('../sheets/editor-sheet.tsx', () => ({ showAppBottomSheet: async () => 'device' }));
vi.mock('../../../ui/layers/messages.tsx', async (load) => ({
  ...(await load<object>()),
  showSnackMessage: (text: string) => messages.push(text),
}));
const messages: string[] = [];

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function openBlock(id: number, ...answer: Parameters<typeof openService>) {
  const service = await openService(...answer);
  const editor = await service.open();
  const form = new BlockEditorState(editor, editor.blockById(id)!);
  const captions = () => asJsonMapList(service.config(id).images).map(({ caption }) => caption);
  return { ...service, editor, form, captions };
}

test('words stay with their pictures while one is deleted and another caption is typed', async () => {
  const { form, captions } = await openBlock(3);
  form.setInRow('images', 2, 'caption', '三');
  const deleting = form.deleteImage(0);
  form.setInRow('images', 1, 'caption', '二');
  await vi.advanceTimersByTimeAsync(700);
  await deleting;
  expect(form.rows('images').map(({ caption }) => caption)).toEqual(['二', '三']);
  await vi.advanceTimersByTimeAsync(700);
  expect(captions()).toEqual(['二', '三']);
});

test('pictures whose answer was lost are there once, and other ones still arrive', async () => {
  const { form, faults, captions } = await openBlock(3);
  const add = (id: string) => form.addImages({ files: [], imageIds: [id] });
  faults.push('lost');
  await Promise.all([add('a'), add('a')]);
  expect(captions()).toHaveLength(4);
  await add('b');
  expect([captions().length, form.rows('images').length]).toEqual([5, 5]);
});

test('of more pictures than there is room for the first are added, and the user hears of the others', async () => {
  const { form, app } = await openBlock(3, ({ url }) =>
    url.pathname.endsWith('/images/batch') ? { json: { ok: true } } : undefined,
  );
  const file = (name: string) => ({
    name,
    size: 1,
    blob: new Blob(['x'], { type: 'image/png' }),
    readBytes: async () => new Uint8Array(1),
  });
  const deps = { ...app.deps, pickImages: async () => [...'abcdef'].map(file) };
  const picked = await pickBlockImages({ deps }, { most: 4 });
  expect(picked?.files.map(({ name }) => name)).toEqual([...'abcd']);
  await form.addImages(picked!);
  expect(messages.at(-1)).toBe('图片已添加，还有 2 张没有空位');
});

test('pictures that nobody could look for after a lost answer are there once when they are added again', async () => {
  const { form, captions, loseNetwork } = await openBlock(3);
  const add = () => form.addImages({ files: [], imageIds: ['a', 'b'] });
  const findNetwork = loseNetwork();
  await add();
  findNetwork();
  await add();
  expect([captions().length, form.rows('images').length]).toEqual([5, 5]);
});

test('a deleted row takes neither the keys nor the words of the others', async () => {
  const { form, config } = await openBlock(2);
  form.addRow('items');
  form.addRow('items');
  form.setInRow('items', 2, 'title', '三');
  const keys = [0, 1, 2].map((row) => form.keyOfRow(row));
  form.deleteRow('items', 0);
  form.addRow('items');
  expect([0, 1].map((row) => form.keyOfRow(row))).toEqual(keys.slice(1));
  expect(keys).not.toContain(form.keyOfRow(2));
  await vi.advanceTimersByTimeAsync(700);
  expect(config(2).items).toEqual([{}, { title: '三' }, {}]);
});
