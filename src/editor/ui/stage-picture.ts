import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { MaskMark } from '../pixels/mask-mark.ts';
import { isBlended, type PicturePlan } from '../pixels/picture-plan.ts';
import type { PictureWork } from '../pixels/picture-work.ts';
import type { ScreenPicture } from '../pixels/screen-picture.ts';
import type { EditorImage } from '../session/editor-image.ts';
import { unreadableText } from '../session/picture-previews.ts';
import type { PictureSources } from '../session/picture-sources.ts';
import { beforeMarks, type Recipe } from '../session/recipes.ts';
import { BarePictures } from './bare-pictures.ts';

interface Shown {
  readonly image: EditorImage;
  readonly picture: ScreenPicture;
  /** The recipe without the marks. */
  readonly base: Recipe | undefined;
  readonly marks: readonly MaskMark[];
}

const noMarks: readonly MaskMark[] = [];

const marksOf = ({ recipe }: EditorImage): readonly MaskMark[] => {
  const now = recipe.value;
  return now?.kind === 'mask' ? now.marks : noMarks;
};

const baseOf = (image: EditorImage) => beforeMarks(image.capture()).recipe;

/**
 * The selected picture at the size of the screen. It is redrawn until it matches the recipe, whatever happens
 * meanwhile.
 */
export class StagePicture {
  readonly #wanted: ReadonlySignal<EditorImage | undefined>;
  readonly #sources: PictureSources;
  readonly #work: PictureWork;
  readonly #onLostMarks: (image: EditorImage, count: number) => void;
  readonly #drawn = signal<Shown | undefined>(undefined);
  /** What the worker's copy shows. */
  readonly #copy = signal<Omit<Shown, 'picture'> | undefined>(undefined);
  readonly #failed = signal<{ readonly image: EditorImage; readonly text: string } | undefined>(undefined);
  /** `undefined` while the drawn picture is that of another selection. */
  readonly shown = computed(() =>
    this.#drawn.value?.image === this.#wanted.value ? this.#drawn.value : undefined,
  );
  /** Why the picture can't be shown; empty without a problem. */
  readonly problem = computed(() =>
    this.#failed.value?.image === this.#wanted.value ? (this.#failed.value?.text ?? '') : '',
  );
  /** The picture isn't ready for editing yet. */
  readonly isLoading = computed(() => {
    const wanted = this.#wanted.value;
    return !!wanted && !this.problem.value && this.#copy.value?.image !== wanted;
  });
  /** Marks that are set, but not drawn yet. */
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
   * `side` gives the wanted length of the longer side. `onLostMarks` is called when the last marks could not
   * be drawn, so that the screen still shows what they should hide.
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
    // Continue outside the effect, so that it doesn't subscribe to the signals read below.
    await Promise.resolve();
    for (let next = this.#next(); next; next = this.#next()) await this.#draw(next);
    this.#isRunning = false;
  }

  #next(): EditorImage | undefined {
    const image = this.#isClosed ? undefined : this.#wanted.peek();
    if (!image) this.#release();
    if (!image || this.#failed.peek()?.image === image) return undefined;
    return this.#isDrawn(image) && this.#isHeld(image) ? undefined : image;
  }

  #isDrawn(image: EditorImage): boolean {
    const drawn = this.#drawn.peek();
    return drawn?.image === image && drawn.base === baseOf(image) && drawn.marks === marksOf(image);
  }

  #isHeld(image: EditorImage): boolean {
    const copy = this.#copy.peek();
    return copy?.image === image && copy.base === baseOf(image);
  }

  async #draw(image: EditorImage): Promise<void> {
    const [recipe, base, marks] = [image.recipe.peek(), baseOf(image), marksOf(image)];
    try {
      const ready = this.#bare.previewOf(image);
      if (ready && !this.#isDrawn(image)) this.#show({ image, picture: ready.share(), base, marks });
      if (!this.#isHeld(image) && !(await this.#open(image, base))) return;
      if (this.#isDrawn(image)) return;
      const held = this.#copy.peek()!.marks;
      const differs = held.findIndex((mark, index) => mark !== marks[index]);
      const keep = differs < 0 ? held.length : differs;
      const picture = await this.#work.mark(keep, marks.slice(keep));
      this.#copy.value = { image, base, marks };
      this.#failures = 0;
      if (marks.length === 0 && this.#isHeld(image)) this.#bare.keep(image, picture);
      this.#show({ image, picture, base, marks });
      // Use it as the preview too, unless the recipe has changed: it could show what is hidden by now.
      if (this.#wanted.peek() === image && image.recipe.peek() === recipe) {
        image.show({ picture: picture.share(), recipe, side: this.#side() });
      }
    } catch (error) {
      this.#copy.value = undefined;
      this.#work.end();
      // The worker may have run out of memory: usually a new one succeeds.
      if (++this.#failures < 2 || this.#wanted.peek() !== image || marksOf(image) !== marks) return;
      this.#failures = 0;
      const drawn = this.#drawn.peek();
      const lost = drawn?.image === image ? marks.length - drawn.marks.length : 0;
      if (lost > 0) {
        this.#onLostMarks(image, lost);
        return;
      }
      this.#failed.value = { image, text: error instanceof ApiError ? error.message : unreadableText };
      // The old picture may show a mark that was undone, and that no file will have.
      this.#show(undefined);
      if (image.preview.peek()?.recipe !== image.recipe.peek()) image.show(undefined);
    }
  }

  /** False when another picture was selected meanwhile. */
  async #open(image: EditorImage, base: Recipe | undefined): Promise<boolean> {
    const bare = this.#bare.planOf(image);
    const whole = await this.#basePlan(image);
    if (!whole) return false;
    // Blurs in it are redrawn with each solid mark beside them, which needs the full plan instead of a small
    // copy.
    const plan = bare && !isBlended(whole) ? bare : whole;
    this.#copy.value = undefined;
    await this.#work.openCopy(plan, this.#side());
    this.#copy.value = { image, base, marks: noMarks };
    return true;
  }

  async #basePlan(image: EditorImage): Promise<PicturePlan | undefined> {
    const base = beforeMarks(image.capture());
    let stop = () => {};
    const isLeft = new Promise<undefined>((resolve) => {
      stop = this.#wanted.subscribe((wanted) => wanted !== image && resolve(undefined));
    });
    return Promise.race([this.#sources.plan(base), isLeft]).finally(() => stop());
  }
}
