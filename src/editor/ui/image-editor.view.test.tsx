import { expect, test, vi } from 'vitest';
import { showView } from '../../ui/layers/show-view.ts';
import { photo, screenPicture, testSession } from '../session/test-session.ts';
import { ImageEditor } from './image-editor.tsx';

test('whoever is refused the same a second time sees why again', async () => {
  const work = { preview: async () => screenPicture(400, 300), mark: async () => screenPicture(400, 300) };
  const { session } = testSession({ edit: { max_outputs: 2 }, work });
  session.syncPickedImages([photo(1), photo(2)]);
  const view = showView(
    <div style={{ height: '400px', overflow: 'auto' }}>
      <ImageEditor session={session} />
    </div>,
  );
  const page = view.firstElementChild!;
  const tap = (id: string) =>
    vi.waitFor(() => {
      const button = view.querySelector<HTMLButtonElement>(`button[data-testid="${id}"]:enabled`);
      expect(button).not.toBeNull();
      button!.click();
    });
  await tap('pe-tool-slice');
  for (const _ of [1, 2]) {
    page.scrollTop = 0;
    await tap('pe-slice-apply');
    await vi.waitFor(() => expect(page.scrollTop).toBeGreaterThan(0));
  }
  expect(page.textContent).toContain('发布图最多 2 张');
});
