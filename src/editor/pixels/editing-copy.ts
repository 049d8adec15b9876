import type { PixelRect, RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { drawPlan } from './draw-plan.ts';
import type { EditablePixels } from './editable-pixels.ts';
import { applyMaskMark, isColour, type MaskMark, maskSteps } from './mask-mark.ts';
import { dropPicture, editCanvas } from './picture-canvas.ts';
import { isBlended, isOpaquePlan, type PicturePlan, spreadOfPlan } from './picture-plan.ts';

/** The pixels under a mark, for undoing it. */
interface Patch {
  readonly rect: PixelRect;
  readonly pixels: RgbaPixels;
}

/** The memory for undoing marks. Older ones are undone by drawing the picture again. */
const patchBytes = 64 * 1024 * 1024;

/** The picture that is being marked, at the size of the screen. */
export class EditingCopy {
  readonly #base: PicturePlan;
  readonly #share: number;
  #canvas: OffscreenCanvas;
  #marks: readonly MaskMark[] = [];
  /** The steps drawn for these marks, see `maskSteps`. */
  readonly #steps: { readonly mark: MaskMark; patch?: Patch }[] = [];

  private constructor(base: PicturePlan, share: number, canvas: OffscreenCanvas) {
    this.#base = base;
    this.#share = share;
    this.#canvas = canvas;
  }

  static async open(base: PicturePlan, share: number): Promise<EditingCopy> {
    return new EditingCopy(base, share, await drawPlan(base, share));
  }

  /** Keeps the first `keep` marks, and draws the added ones after them. */
  async mark(keep: number, added: readonly MaskMark[]) {
    const changed = [...this.#marks.slice(keep), ...added];
    this.#marks = [...this.#marks.slice(0, keep), ...added];
    const steps = maskSteps(this.#marks);
    const differs = this.#steps.findIndex(({ mark }, at) => mark !== steps[at]);
    // Blurs in the base picture were drawn with regard to the solid marks above, which have changed.
    const isBaseOld = isBlended(this.#base) && changed.some(isColour);
    if (isBaseOld || !this.#takeBack(differs < 0 ? this.#steps.length : differs)) await this.#drawBase();
    for (const mark of steps.slice(this.#steps.length)) this.#add(mark);
    return { canvas: this.#canvas, isOpaque: isOpaquePlan(this.#base) };
  }

  drop(): void {
    dropPicture(this.#canvas);
  }

  /** Undoes all steps but the first `keep`. False when the pixels for that were not kept. */
  #takeBack(keep: number): boolean {
    const picture = editCanvas(this.#canvas);
    while (this.#steps.at(-1)?.patch && this.#steps.length > keep) {
      const { rect, pixels } = this.#steps.pop()!.patch!;
      picture.write(rect, pixels);
    }
    return this.#steps.length <= keep;
  }

  async #drawBase(): Promise<void> {
    this.#steps.length = 0;
    this.drop();
    this.#canvas = await drawPlan(this.#base, this.#share, this.#marks.filter(isColour));
  }

  #add(mark: MaskMark): void {
    const picture = editCanvas(this.#canvas);
    let patch: Patch | undefined;
    const recorded: EditablePixels = {
      ...picture,
      write(rect, pixels) {
        patch = { rect, pixels: picture.read(rect) };
        picture.write(rect, pixels);
      },
    };
    applyMaskMark(recorded, mark, spreadOfPlan(this.#base) * this.#share);
    this.#steps.push({ mark, patch });
    let room = patchBytes;
    for (const step of this.#steps.toReversed()) {
      room -= step.patch?.pixels.bytes.length ?? 0;
      if (room < 0) step.patch = undefined;
    }
  }
}
