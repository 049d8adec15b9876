import type { PixelRect, RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { drawPlan } from './draw-plan.ts';
import type { EditablePixels } from './editable-pixels.ts';
import { applyMaskMark, coloursUnder, type MaskMark } from './mask-mark.ts';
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
    const before = this.#marks.map(({ mark }) => mark);
    const marks = [...before.slice(0, keep), ...added];
    const [under, wasUnder] = [coloursUnder(marks), coloursUnder(before)];
    const isAsBefore = under.length === wasUnder.length && under.every((mark, at) => mark === wasUnder[at]);
    if (isAsBefore && this.#takeBack(keep)) for (const mark of added) this.#add(mark);
    else await this.#drawAnew(marks, under);
    return { canvas: this.#canvas, isOpaque: isOpaquePlan(this.#base) };
  }

  drop(): void {
    dropPicture(this.#canvas);
  }

  /** False when too little is known of what was there. */
  #takeBack(keep: number): boolean {
    const picture = editCanvas(this.#canvas);
    while (this.#marks.at(-1)?.patch && this.#marks.length > keep) {
      const { rect, pixels } = this.#marks.pop()!.patch!;
      picture.write(rect, pixels);
    }
    return this.#marks.length <= keep;
  }

  async #drawAnew(marks: readonly MaskMark[], under: readonly MaskMark[]): Promise<void> {
    this.#marks.length = 0;
    this.drop();
    this.#canvas = await drawPlan(this.#base, this.#share);
    const picture = editCanvas(this.#canvas);
    for (const mark of under) applyMaskMark(picture, mark, this.#spread);
    for (const mark of marks) this.#add(mark);
  }

  get #spread(): number {
    return spreadOfPlan(this.#base) * this.#share;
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
    applyMaskMark(recorded, mark, this.#spread);
    this.#marks.push({ mark, patch });
    let room = patchBytes;
    for (const step of this.#marks.toReversed()) {
      room -= step.patch?.pixels.bytes.length ?? 0;
      if (room < 0) step.patch = undefined;
    }
  }
}
