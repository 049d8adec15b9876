import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { ApiError } from '../../net/api-error.ts';
import type { Edges } from '../pixels/editable-pixels.ts';
import type { MaskMark } from '../pixels/mask-mark.ts';
import { sizeOfPlan } from '../pixels/picture-plan.ts';
import type { PictureWork } from '../pixels/picture-work.ts';
import type { ScreenPicture } from '../pixels/screen-picture.ts';
import type { EditorImage } from '../session/editor-image.ts';
import { unreadableText } from '../session/picture-previews.ts';
import type { PictureSources } from '../session/picture-sources.ts';

interface Shown {
  readonly image: EditorImage;
  readonly picture: ScreenPicture;
  readonly marks: readonly MaskMark[];
}

const noMarks: readonly MaskMark[] = [];

const marksOf = ({ recipe }: EditorImage): readonly MaskMark[] => {
  const now = recipe.value;
  return now?.kind === 'mask' ? now.marks : noMarks;
};

/**
 * The selected picture at the size of the screen. It follows the recipe: whatever happens in whatever order, what
 * shows in the end is what the recipe says.
 */
export class StagePicture {
  readonly #wanted: ReadonlySignal<EditorImage | undefined>;
  readonly #sources: PictureSources;
  readonly #work: PictureWork;
  readonly #onLostMarks: (image: EditorImage, count: number) => void;
  readonly #drawn = signal<Shown | undefined>(undefined);
  readonly #failed = signal<{ readonly image: EditorImage; readonly text: string } | undefined>(undefined);
  /** Never the pixels of another picture. */
  readonly shown = computed(() =>
    this.#drawn.value?.image === this.#wanted.value ? this.#drawn.value : undefined,
  );
  /** Why it can't be shown. */
  readonly problem = computed(() =>
    this.#failed.value?.image === this.#wanted.value ? (this.#failed.value?.text ?? '') : '',
  );
  readonly isLoading = computed(() => !!this.#wanted.value && !this.shown.value && !this.problem.value);
  /** Set already, and not yet to be seen. */
  readonly pendingMarks = computed(() => {
    const shown = this.shown.value;
    return shown ? marksOf(shown.image).filter((mark) => !shown.marks.includes(mark)) : noMarks;
  });
  /** What the worker holds. */
  #copy: Omit<Shown, 'picture'> | undefined;
  #isRunning = false;
  #failures = 0;
  readonly #stop: () => void;

  readonly #sideFor: (size: PictureSize) => number;

  /**
   * `sideFor`: how many pixels a picture is to have along its longer side. `onLostMarks`: the last marks could not be
   * drawn, and hide nothing on the screen.
   */
  constructor(
    wanted: ReadonlySignal<EditorImage | undefined>,
    sources: PictureSources,
    work: PictureWork,
    sideFor: (size: PictureSize) => number,
    onLostMarks: (image: EditorImage, count: number) => void,
  ) {
    this.#sideFor = sideFor;
    this.#wanted = wanted;
    this.#sources = sources;
    this.#work = work;
    this.#onLostMarks = onLostMarks;
    this.#stop = effect(() => {
      if (wanted.value) marksOf(wanted.value);
      void this.#run();
    });
  }

  retry(): void {
    this.#failed.value = undefined;
    void this.#run();
  }

  /** Parts of the picture as it shows, small. */
  cut(rects: readonly Edges[], longerSide: number): Promise<ScreenPicture[]> {
    return this.#work.cut(rects, longerSide);
  }

  close(): void {
    this.#stop();
    this.#release();
  }

  #release(): void {
    this.#copy = undefined;
    this.#work.end();
    this.#drawn.peek()?.picture.close();
    this.#drawn.value = undefined;
  }

  async #run(): Promise<void> {
    if (this.#isRunning) return;
    this.#isRunning = true;
    // The signals read from here on are no concern of the effect.
    await Promise.resolve();
    for (let next = this.#next(); next; next = this.#next()) await this.#draw(next);
    this.#isRunning = false;
  }

  #next(): EditorImage | undefined {
    const image = this.#wanted.peek();
    if (!image) this.#release();
    if (!image || this.#failed.peek()?.image === image) return undefined;
    const drawn = this.#drawn.peek();
    return drawn?.image === image && drawn.marks === marksOf(image) ? undefined : image;
  }

  async #draw(image: EditorImage): Promise<void> {
    const marks = marksOf(image);
    try {
      if (this.#copy?.image !== image && !(await this.#open(image))) return;
      const held = this.#copy!.marks;
      const differs = held.findIndex((mark, index) => mark !== marks[index]);
      const keep = differs < 0 ? held.length : differs;
      const picture = await this.#work.mark(keep, marks.slice(keep));
      this.#copy = { image, marks };
      this.#failures = 0;
      const former = this.#drawn.peek();
      this.#drawn.value = { image, picture, marks };
      former?.picture.close();
    } catch (error) {
      this.#copy = undefined;
      this.#work.end();
      // The worker may have run out of memory: with a new one it works more often than not.
      if (++this.#failures < 2 || this.#wanted.peek() !== image) return;
      this.#failures = 0;
      const drawn = this.#drawn.peek();
      const lost = drawn?.image === image ? marks.length - drawn.marks.length : 0;
      if (lost > 0) this.#onLostMarks(image, lost);
      else this.#failed.value = { image, text: error instanceof ApiError ? error.message : unreadableText };
    }
  }

  /** False when another picture is wanted meanwhile. */
  async #open(image: EditorImage): Promise<boolean> {
    const now = image.capture();
    const base = now.recipe?.kind === 'mask' ? now.recipe.base : now;
    let stop = () => {};
    const isLeft = new Promise<undefined>((resolve) => {
      stop = this.#wanted.subscribe((wanted) => wanted !== image && resolve(undefined));
    });
    const plan = await Promise.race([this.#sources.plan(base), isLeft]).finally(() => stop());
    if (!plan) return false;
    this.#copy = undefined;
    await this.#work.openCopy(plan, this.#sideFor(sizeOfPlan(plan)));
    this.#copy = { image, marks: noMarks };
    return true;
  }
}
