/*
 * Checks the editor in a page with real layout, with sessions that allow only two publishing
 * pictures. The first test follows a refused edit from the tap to the scrolled message, the second
 * the drawing of long lists.
 */
import { expect, test, vi } from 'vitest';
import { showView } from '../../ui/test-view.ts';
import { PublishOrderStrip } from '../publish/publish-order-strip.tsx';
import { photo, screenPicture, testSession } from '../session/test-session.ts';
import { ImageEditor } from './image-editor.tsx';

test('whoever is refused the same a second time sees why again', async () => {
  // Two pictures already fill the limit of two, so slicing has to be refused.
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
      // The click comes after the check, so `waitFor` repeats only the search while the panel is
      // still being drawn or the page is blocked, and a found button is tapped once.
      const button = view.querySelector<HTMLButtonElement>(`button[data-testid="${id}"]:enabled`);
      expect(button).not.toBeNull();
      button!.click();
    });
  await tap('pe-tool-slice');
  for (const _ of [1, 2]) {
    // Back at the top, the second round passes only if the page scrolls again for the same
    // message.
    page.scrollTop = 0;
    await tap('pe-slice-apply');
    await vi.waitFor(() => expect(page.scrollTop).toBeGreaterThan(0));
  }
  expect(page.textContent).toContain('发布图最多 2 张');
});

test('both lists show every picture, also when more were chosen than edits may make of them', async () => {
  const { session } = testSession({ edit: { max_outputs: 2 } });
  session.syncPickedImages(Array.from({ length: 14 }, (_, index) => photo(index)));
  const view = showView(
    <>
      <ImageEditor session={session} />
      <PublishOrderStrip session={session} />
    </>,
  );
  const shown = () =>
    ['pe-strip', 'pcp-out'].map((id) => view.querySelectorAll(`[data-testid=${id}] li`).length);
  // The strip draws its items in several steps, so the full number isn't there at once.
  await vi.waitFor(() => expect(shown()).toEqual([14, 14]));
});
