/*
 * Checks that closing HeaderTagsState queues a tag still in the input, without its outer blanks,
 * and that the editor then saves it.
 */
import { expect, test, vi } from 'vitest';
import { openService } from '../test-card.ts';
import { HeaderTagsState } from './header-tags-state.ts';

test('a tag that was typed and not added is there when the form has closed', async () => {
  const { open, header } = await openService();
  const editor = await open();
  const form = new HeaderTagsState(editor);
  form.typed.value = ' 古风 ';
  form.close();
  await editor.flushSave();
  await vi.waitFor(() => expect(header.tags).toEqual(['原神', '古风']));
});
