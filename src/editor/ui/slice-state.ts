/*
 * Keeps the slice settings and derives the cut lines and pieces from them and the selected
 * picture. Lines moved by hand take the place of the computed ones as long as their key matches.
 * `apply` then turns the pieces into derived images, which replace the original in the session.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { ImageEditorState } from './image-editor-state.ts';
import {
  layOutSliceLines,
  moveSliceLine,
  type SliceDirection,
  type SliceLines,
  type SliceMode,
  type SliceSettings,
  slicePieces,
} from './slice-lines.ts';

/**
 * With no lines, `slicePieces` gives one piece that covers the whole picture.
 */
const none: SliceLines = { h: [], v: [] };

/** The state of the slice panel, which cuts the selected picture. */
export class SliceState {
  readonly #editor: ImageEditorState;
  readonly #settings = signal<SliceSettings>({ mode: 'even', count: 3, direction: 'auto' });
  readonly settings: ReadonlySignal<SliceSettings> = this.#settings;
  /** Lines that the user has moved, and the `#key` that they are valid for. */
  readonly #moved = signal<{ readonly key: string; readonly lines: SliceLines } | undefined>(undefined);
  /**
   * Names the picture and settings that moved lines belong to. Selecting another picture brings
   * back computed lines; returning to the first restores its moved ones, unless a setting was
   * changed or a line moved meanwhile.
   */
  readonly #key = computed(() => {
    const { mode, count, direction } = this.settings.value;
    return [this.#editor.selected.value?.id, mode, count, direction].join('|');
  });
  readonly lines = computed(() => {
    const [moved, picture] = [this.#moved.value, this.#editor.picture.value];
    if (moved?.key === this.#key.value) return moved.lines;
    return picture ? layOutSliceLines(this.settings.value, picture) : none;
  });
  readonly pieces = computed(() => slicePieces(this.lines.value));

  constructor(editor: ImageEditorState) {
    this.#editor = editor;
  }

  /**
   * Drops moved lines even if the new value equals the old one, so choosing the same mode again
   * resets them.
   */
  #change(change: Partial<SliceSettings>): void {
    this.#moved.value = undefined;
    this.#settings.value = { ...this.#settings.peek(), ...change };
  }

  setMode(mode: SliceMode): void {
    this.#change({ mode });
  }

  setDirection(direction: SliceDirection): void {
    this.#change({ direction });
  }

  setCount(count: number): void {
    // The buttons may ask for a count beyond the limits; it then stays at the limit.
    const { sliceMin, sliceMax } = this.#editor.session.config;
    this.#change({ count: Math.max(sliceMin, Math.min(sliceMax, count)) });
  }

  moveLine(orientation: keyof SliceLines, index: number, place: number): void {
    // Starts from the lines in use, moved or computed, so the first move fixes all of them. With
    // lines at 1/3 and 2/3, moving the first to 0.5 keeps the second at 2/3.
    const lines = this.lines.peek();
    const moved = moveSliceLine(lines[orientation], index, place);
    this.#moved.value = { key: this.#key.peek(), lines: { ...lines, [orientation]: moved } };
  }

  /** Replaces the picture by its slices. */
  apply(): Promise<void> {
    const { session, stage, selected } = this.#editor;
    // Taken before the edit starts, so moving a line or selecting another picture later doesn't
    // change this cut.
    const [image, rects] = [selected.peek(), this.pieces.peek()];
    // One piece takes the original's place, so three pieces add only two images.
    return this.#editor.edit(rects.length - 1, async () => {
      if (!image || rects.length === 1 || !stage.shown.peek()) return undefined;
      const parent = image.capture();
      const pieces = rects.map((rect) =>
        session.newDerivedImage({ kind: 'slice', recipe: { kind: 'slice', parent, rect } }),
      );
      await session.previews.preparePieces(parent, pieces, rects);
      // Looked up after the wait, as the list may have changed. If the image is gone, the empty
      // message still counts as a failure below, since only `undefined` means success.
      const index = session.images.peek().indexOf(image);
      const message = index < 0 ? '' : session.replaceImages(index, pieces, 1);
      if (message !== undefined) {
        // The pieces didn't get into the session, so their prepared previews are dropped.
        for (const piece of pieces) piece.show(undefined);
        return message;
      }
      for (const piece of pieces) session.markEdited(piece, 'slice');
      // There are at least two pieces here, so the first one exists.
      this.#editor.select(pieces[0]!);
      showSnackMessage(`已切成 ${pieces.length} 张`);
      return undefined;
    });
  }
}
