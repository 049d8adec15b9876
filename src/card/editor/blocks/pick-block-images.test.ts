/*
 * Checks what happens when more pictures are chosen than fit: the surplus is cut off while
 * picking, and its number reaches the user after the upload. The result of the pick goes straight
 * into a real form state, with sheets, messages and server answers replaced.
 */
import { expect, test, vi } from 'vitest';
import { openService } from '../test-card.ts';
import { BlockEditorState } from './block-editor-state.ts';
import { pickBlockImages } from './pick-block-images.tsx';

// Answers the question for the source at once, so the pick goes on to `pickImages`.
vi.mock('../sheets/editor-sheet.tsx', () => ({ showAppBottomSheet: async () => 'device' }));
vi.mock('../../../ui/layers/messages.tsx', async (load) => ({
  ...(await load<object>()),
  showSnackMessage: (text: string) => messages.push(text),
}));
const messages: string[] = [];

const file = (name: string) => ({
  name,
  size: 1,
  blob: new Blob(['x'], { type: 'image/png' }),
  readBytes: async () => new Uint8Array(1),
});

test('of more pictures than there is room for the first are added, and the user hears of the others', async () => {
  const { app, open } = await openService(({ url }) =>
    url.pathname.endsWith('/images/batch') ? { json: { ok: true } } : undefined,
  );
  const editor = await open();
  const form = new BlockEditorState(editor, editor.blockById(3)!);
  // Six files against room for four leave two over, the number in the message.
  const deps = { ...app.deps, pickImages: async () => [...'abcdef'].map(file) };
  const picked = await pickBlockImages({ deps }, { most: 4 });
  expect(picked?.files.map(({ name }) => name)).toEqual([...'abcd']);
  await form.addImages(picked!);
  expect(messages).toEqual(['图片已添加，还有 2 张没有空位']);
});
