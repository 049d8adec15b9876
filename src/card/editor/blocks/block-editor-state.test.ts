import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asJsonMapList } from '../../../net/json.ts';
import { openService } from '../test-card.ts';
import { BlockEditorState } from './block-editor-state.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function openBlock(id: number) {
  const service = await openService();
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
