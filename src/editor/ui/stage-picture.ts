import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { MaskMark } from '../pixels/mask-mark.ts';
import { isBlended, type PicturePlan } from '../pixels/picture-plan.ts';
import type { PictureWork } from '../pixels/picture-work.ts';
import type { ScreenPicture } from '../pixels/screen-picture.ts';
import type { EditorImage } from '../session/editor-image.ts';
import { unreadableText } from '../session/picture-previews.ts';
import type { PictureSources } from '../session/picture-sources.ts';
import { BarePictures } from './bare-pictures.ts';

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
  /** What the worker holds. */
  readonly #copy = signal<Omit<Shown, 'picture'> | undefined>(undefined);
  readonly #failed = signal<{ readonly image: EditorImage; readonly text: string } | undefined>(undefined);
  /** Never the pixels of another picture. */
  readonly shown = computed(() =>
    this.#drawn.value?.image === this.#wanted.value ? this.#drawn.value : undefined,
  );
  /** Why it can't be shown. */
  readonly problem = computed(() =>
    this.#failed.value?.image === this.#wanted.value ? (this.#failed.value?.text ?? '') : '',
  );
  /** Nothing can be done to it yet. */
  readonly isLoading = computed(() => {
    const wanted = this.#wanted.value;
    return !!wanted && !this.problem.value && this.#copy.value?.image !== wanted;
  });
  /** Set already, and not yet to be seen. */
  readonly pendingMarks = computed(() => {
    const shown = this.shown.value;
    return shown ? marksOf(shown.image).filter((mark) => !shown.marks.includes(mark)) : noMarks;
  });
  readonly #bare = new BarePictures();
  #isRunning = false;
  #failures = 0;
  #isClosed = false;
  readonly #side: () => number;
  readonly #stop: () => void;

  /**
   * `side`: how many pixels a picture is to have along its longer side. `onLostMarks`: the last marks could not be
   * drawn, and hide nothing on the screen.
   */
  constructor(
    wanted: ReadonlySignal<EditorImage | undefined>,
    sources: PictureSources,
    work: PictureWork,
    side: () => number,
    onLostMarks: (image: EditorImage, count: number) => void,
  ) {
    this.#wanted = wanted;
    this.#sources = sources;
    this.#work = work;
    this.#side = side;
    this.#onLostMarks = onLostMarks;
    this.#stop = effect(() => {
      if (wanted.value) marksOf(wanted.value);
      this.#run();
    });
  }

  retry(): void {
    this.#failed.value = undefined;
    this.#run();
  }

  close(): void {
    this.#isClosed = true;
    this.#stop();
    this.#release();
  }

  #release(): void {
    this.#copy.value = undefined;
    this.#work.end();
    this.#show(undefined);
  }

  #show(shown: Shown | undefined): void {
    const former = this.#drawn.peek();
    this.#drawn.value = shown;
    former?.picture.close();
  }

  #run(): void {
    if (!this.#isRunning) void this.#follow();
  }

  async #follow(): Promise<void> {
    this.#isRunning = true;
    // The signals read from here on are no concern of the effect.
    await Promise.resolve();
    for (let next = this.#next(); next; next = this.#next()) await this.#draw(next);
    this.#isRunning = false;
  }

  #next(): EditorImage | undefined {
    const image = this.#isClosed ? undefined : this.#wanted.peek();
    if (!image) this.#release();
    if (!image || this.#failed.peek()?.image === image) return undefined;
    return this.#isDrawn(image) && this.#copy.peek()?.image === image ? undefined : image;
  }

  #isDrawn(image: EditorImage): boolean {
    const drawn = this.#drawn.peek();
    return drawn?.image === image && drawn.marks === marksOf(image);
  }

  async #draw(image: EditorImage): Promise<void> {
    const [recipe, marks] = [image.recipe.peek(), marksOf(image)];
    try {
      const ready = this.#bare.previewOf(image);
      if (ready && !this.#isDrawn(image)) this.#show({ image, picture: ready.share(), marks });
      if (this.#copy.peek()?.image !== image && !(await this.#open(image))) return;
      if (this.#isDrawn(image)) return;
      const held = this.#copy.peek()!.marks;
      const differs = held.findIndex((mark, index) => mark !== marks[index]);
      const keep = differs < 0 ? held.length : differs;
      const picture = await this.#work.mark(keep, marks.slice(keep));
      this.#copy.value = { image, marks };
      this.#failures = 0;
      if (marks.length === 0) this.#bare.keep(image, picture);
      this.#show({ image, picture, marks });
      // The same picture serves the lists, unless they have gone on: they would show again what is hidden by now.
      if (this.#wanted.peek() === image && image.recipe.peek() === recipe) {
        image.show({ picture: picture.share(), recipe, side: this.#side() });
      }
    } catch (error) {
      this.#copy.value = undefined;
      this.#work.end();
      // The worker may have run out of memory: with a new one, or with other marks, it works more often than not.
      if (++this.#failures < 2 || this.#wanted.peek() !== image || marksOf(image) !== marks) return;
      this.#failures = 0;
      const drawn = this.#drawn.peek();
      const lost = drawn?.image === image ? marks.length - drawn.marks.length : 0;
      if (lost > 0) {
        this.#onLostMarks(image, lost);
        return;
      }
      this.#failed.value = { image, text: error instanceof ApiError ? error.message : unreadableText };
      // What shows may still bear a mark that was taken back, and so is in no file.
      this.#show(undefined);
      if (image.preview.peek()?.recipe !== image.recipe.peek()) image.show(undefined);
    }
  }

  /** False when another picture is wanted meanwhile. */
  async #open(image: EditorImage): Promise<boolean> {
    const bare = this.#bare.planOf(image);
    const base = await this.#basePlan(image);
    if (!base) return false;
    // What is blurred in it has to be drawn anew beside each colour, which a small picture can't give.
    const plan = bare && !isBlended(base) ? bare : base;
    this.#copy.value = undefined;
    await this.#work.openCopy(plan, this.#side());
    this.#copy.value = { image, marks: noMarks };
    return true;
  }

  async #basePlan(image: EditorImage): Promise<PicturePlan | undefined> {
    const now = image.capture();
    const base = now.recipe?.kind === 'mask' ? now.recipe.base : now;
    let stop = () => {};
    const isLeft = new Promise<undefined>((resolve) => {
      stop = this.#wanted.subscribe((wanted) => wanted !== image && resolve(undefined));
    });
    return Promise.race([this.#sources.plan(base), isLeft]).finally(() => stop());
  }
}
