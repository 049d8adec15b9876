/*
 * Checks what is said after pictures are added: the refusals from the service in their own words,
 * or the plain success message when there are none.
 */
import { expect, test, vi } from 'vitest';
import { openService } from '../test-card.ts';
import { BlockEditorState } from './block-editor-state.ts';

/**
 * `vi.mock` is lifted above the imports, so the list that its factory uses has to be hoisted with
 * it.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../../ui/layers/messages.tsx', () => ({
  showSnackMessage: (text: string) => void said.push(text),
}));

test('a picture that is not taken is told by its name, with the reason', async () => {
  const refusals = ['坏.jpg：不行。'];
  const service = await openService(({ url }) =>
    url.pathname.endsWith('/3/images/batch') ? { json: { ok: true, refusals } } : undefined,
  );
  const editor = await service.open();
  const form = new BlockEditorState(editor, editor.blockById(3)!);
  const files = ['坏.jpg', '好.png'].map((name) => ({
    name,
    blob: new Blob([name], { type: 'image/png' }),
    readBytes: async () => new Uint8Array(),
  }));
  await form.addImages({ files, imageIds: [] });
  await form.addImages({ files: [], imageIds: ['a'] });
  expect(said).toEqual([...refusals, '图片已添加']);
});
