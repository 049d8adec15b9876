/*
 * Builds a real editor on a test session whose picture work is faked, and plays finger strokes on
 * it. `testEditor` returns only once loading is over, so a test can draw at once. After a step
 * that loads pictures again, a test can wait with `ready`.
 */
import { onTestFinished, vi } from 'vitest';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { JsonObject } from '../../values/json.ts';
import type { PictureWork } from '../pixels/picture-work.ts';
import { photo, screenPicture, testSession } from '../session/test-session.ts';
import { ImageEditorState } from './image-editor-state.ts';
import { stageRoom } from './stage-room.ts';

/** An editor with photos. Those of 400 × 300 pixels have a canvas of the same size. */
export async function testEditor(
  count = 2,
  {
    work,
    edit,
    size = { width: 400, height: 300 },
  }: { work?: Partial<PictureWork>; edit?: JsonObject; size?: PictureSize } = {},
) {
  // A function, so that each opening, preview and marking asks for a picture of its own.
  const picture = () => screenPicture(size.width, size.height, `${size.width}x${size.height}`);
  const { session } = testSession({
    edit,
    work: {
      // The file and its preview get the same size, so nothing counts as reduced. Entries in
      // `work` come later in the object and replace these fakes one by one.
      open: async (file) => ({
        file: { kind: 'file', file, ...size, isReduced: false, isOpaque: true },
        preview: picture(),
      }),
      preview: async () => picture(),
      mark: async () => picture(),
      ...work,
    },
  });
  session.syncPickedImages(Array.from({ length: count }, (_, index) => photo(index)));
  const editor = new ImageEditorState(session, stageRoom(400, 2000, 1));
  // Vitest runs these callbacks in reverse order, so the previews stop being followed before the
  // editor closes.
  onTestFinished(() => editor.close());
  onTestFinished(session.previews.follow());
  await ready(editor);
  return { editor, session };
}

/**
 * `waitFor` calls this again until it no longer throws; if loading never ends, the test fails with
 * this error.
 */
export const ready = (editor: ImageEditorState) =>
  vi.waitFor(() => {
    if (editor.isLoading.value) throw new Error('The pictures are still on their way.');
  });

/** Moves one finger along these points. */
export function stroke(
  { gestures }: ImageEditorState,
  points: readonly (readonly [x: number, y: number])[],
  finger = 1,
): void {
  // At least one point is needed. Three points make one `down`, two `move` calls and one `up`, and
  // the finger lifts where it last was.
  const [first, ...others] = points.map(([x, y]) => ({ x, y }));
  gestures.down(finger, first!);
  for (const point of others) gestures.move(finger, [point]);
  gestures.up(finger);
}
