import type { PixelRect, RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { drawPlan } from './draw-plan.ts';
import type { EditablePixels } from './editable-pixels.ts';
import { applyMaskMark, type MaskMark } from './mask-mark.ts';
import { dropPicture, editCanvas } from './picture-canvas.ts';
import { isOpaquePlan, type PicturePlan, spreadOfPlan } from './picture-plan.ts';

/** What was there before a mark. */
interface Patch {
  readonly rect: PixelRect;
  readonly pixels: RgbaPixels;
}

/** For all steps back together; those before them are drawn anew. */
const patchBytes = 64 * 1024 * 1024;

/** The picture that is being marked, at the size of the screen. */
export class EditingCopy {
  readonly #base: PicturePlan;
  readonly #share: number;
  #canvas: OffscreenCanvas;
  readonly #marks: { readonly mark: MaskMark; patch?: Patch }[] = [];

  private constructor(base: PicturePlan, share: number, canvas: OffscreenCanvas) {
    this.#base = base;
    this.#share = share;
    this.#canvas = canvas;
  }

  static async open(base: PicturePlan, share: number): Promise<EditingCopy> {
    return new EditingCopy(base, share, await drawPlan(base, share));
  }

  /** Only the first marks stay, and others follow them. */
  async mark(keep: number, added: readonly MaskMark[]) {
    await this.#takeBack(keep);
    for (const mark of added) this.#add(mark);
    return { canvas: this.#canvas, isOpaque: isOpaquePlan(this.#base) };
  }

  drop(): void {
    dropPicture(this.#canvas);
  }

  async #takeBack(keep: number): Promise<void> {
    const picture = editCanvas(this.#canvas);
    while (this.#marks.at(-1)?.patch && this.#marks.length > keep) {
      const { rect, pixels } = this.#marks.pop()!.patch!;
      picture.write(rect, pixels);
    }
    if (this.#marks.length <= keep) return;
    const kept = this.#marks.splice(0).slice(0, keep);
    this.drop();
    this.#canvas = await drawPlan(this.#base, this.#share);
    for (const { mark } of kept) this.#add(mark);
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
    this.#marks.push({ mark, patch });
    let room = patchBytes;
    for (const step of this.#marks.toReversed()) {
      room -= step.patch?.pixels.bytes.length ?? 0;
      if (room < 0) step.patch = undefined;
    }
  }
}
