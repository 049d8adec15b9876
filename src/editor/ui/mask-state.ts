import { type ReadonlySignal, type Signal, signal } from '@preact/signals';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { BrushStroke } from '../pixels/brush-coverage.ts';
import type { Edges } from '../pixels/editable-pixels.ts';
import { type MaskEffect, maskMarkOf } from '../pixels/mask-mark.ts';
import { editorLimit } from '../session/editor-config.ts';
import type { EditorImage } from '../session/editor-image.ts';
import type { EditorSession } from '../session/editor-session.ts';
import type { StagePicture } from './stage-picture.ts';

export type MaskShape = 'rect' | 'brush';

export interface MaskSettings {
  readonly shape: MaskShape;
  readonly effect: MaskEffect;
  readonly block: number;
  readonly blur: number;
  readonly brush: number;
  readonly color: string;
  /** The colour isn't one of the two offered ones. */
  readonly isCustom: boolean;
}

/** The state of the mask panel, which hides parts of the selected picture. */
export class MaskState {
  readonly #session: EditorSession;
  readonly #settings: Signal<MaskSettings>;
  readonly settings: ReadonlySignal<MaskSettings>;

  constructor(session: EditorSession) {
    this.#session = session;
    const limit = (key: string) => editorLimit(session.config, key);
    this.#settings = signal<MaskSettings>({
      shape: 'rect',
      effect: 'mosaic',
      block: limit('block_default'),
      blur: limit('blur_default'),
      brush: limit('brush_default'),
      color: '#000000',
      isCustom: false,
    });
    this.settings = this.#settings;
  }

  change(change: Partial<MaskSettings>): void {
    this.#settings.value = { ...this.settings.peek(), ...change };
  }

  /** `shape` is in pixels of the picture on the stage. */
  apply(shape: Edges | BrushStroke, stage: StagePicture): void {
    const shown = stage.shown.peek();
    if (!shown) return;
    const mark = maskMarkOf(shape, this.settings.peek(), shown.picture);
    if (mark) this.#session.addMark(shown.image, mark);
  }

  undo(image: EditorImage): void {
    this.#session.stepMarks(image, -1);
  }

  redo(image: EditorImage): void {
    this.#session.stepMarks(image, 1);
  }

  /**
   * Removes marks that could not be drawn. The screen shows what they should hide, so the user has to know.
   */
  takeBackLost(image: EditorImage, count: number): void {
    this.#session.dropMarks(image, count);
    showSnackMessage('这一处没能遮住，请再试一次。');
  }
}
