import { computed, effect, type ReadonlySignal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { Edges } from '../pixels/editable-pixels.ts';
import { type PictureWork, UnreadablePicture } from '../pixels/picture-work.ts';
import type { EditorImage, Preview } from './editor-image.ts';
import type { PictureSources } from './picture-sources.ts';
import type { EditorSnapshot } from './recipes.ts';

export const unreadableText = '图片读取失败：可能是这种格式（例如 HEIC）读不了，换成 JPG / PNG 再试。';

/** A preview is drawn again in a larger size only if it gains at least this factor. */
const seenGain = 1.5;

/** Keeps the previews up to date with their recipes, drawing one after the other. */
export class PicturePreviews {
  readonly #images: ReadonlySignal<readonly EditorImage[]>;
  readonly #sources: PictureSources;
  readonly #work: PictureWork;
  /** Some pictures are still loading. */
  readonly isLoading = computed(() =>
    this.#images.value.some(({ preview, problem }) => !preview.value && !problem.value),
  );
  /** The picture that is open on the stage, which supplies its preview itself. */
  #leftOut: () => EditorImage | undefined = () => undefined;
  #side = 960;
  #followers = 0;
  #isRunning = false;
  #isResting = false;
  /** Counts calls of `rest`, which make running work fail: such failures are no problem of the picture. */
  #rests = 0;

  constructor(images: ReadonlySignal<readonly EditorImage[]>, sources: PictureSources, work: PictureWork) {
    this.#images = images;
    this.#sources = sources;
    this.#work = work;
  }

  /** The previews' longer side in pixels. */
  get side(): number {
    return this.#side;
  }

  /** Set to what the screen can show. */
  setSide(side: number): void {
    this.#side = side;
    void this.#run();
  }

  /** Draws previews as long as a view shows them. Returns the undo. */
  follow(): () => void {
    this.#followers++;
    const stop = effect(() => {
      for (const { recipe } of this.#images.value) recipe.value;
      void this.#run();
    });
    return () => {
      stop();
      this.#followers--;
    };
  }

  leaveOut(image: () => EditorImage | undefined): void {
    this.#leftOut = image;
  }

  /** Tries again to load pictures that have failed. */
  retry(): void {
    for (const image of this.#images.peek()) image.forgetProblem();
    void this.#run();
  }

  /** Frees all previews until `resume`. */
  rest(): void {
    this.#isResting = true;
    this.#rests++;
    for (const image of this.#images.peek()) image.show(undefined);
  }

  resume(): void {
    this.#isResting = false;
    void this.#run();
  }

  async #run(): Promise<void> {
    if (this.#isRunning) return;
    this.#isRunning = true;
    // Continue outside the effect, so that it doesn't subscribe to the signals read below.
    await Promise.resolve();
    for (let next = this.#next(); next; next = this.#next()) await this.#draw(next);
    this.#isRunning = false;
  }

  #next(): EditorImage | undefined {
    if (this.#followers === 0 || this.#isResting) return undefined;
    return this.#images.peek().find((image) => {
      const preview = image.preview.peek();
      if (image.problem.peek() || (preview && image === this.#leftOut())) return false;
      return !preview || preview.recipe !== image.recipe.peek() || preview.side * seenGain < this.side;
    });
  }

  async #draw(image: EditorImage): Promise<void> {
    const rests = this.#rests;
    try {
      const preview = await this.#previewOf(image);
      // A preview of an older recipe would show what has been hidden since.
      const isWanted = preview.recipe === image.recipe.peek() && this.#images.peek().includes(image);
      if (rests === this.#rests && isWanted) image.show(preview);
      else preview.picture.close();
    } catch (error) {
      if (rests !== this.#rests) return;
      // The old preview may show what is hidden by now.
      if (image.preview.peek()?.recipe !== image.recipe.peek()) image.show(undefined);
      const text = error instanceof ApiError ? error.message : unreadableText;
      image.showProblem(text, error instanceof UnreadablePicture);
    }
  }

  /** Draws the preview of a picture before it joins the list. Fails when it can't be drawn. */
  async prepare(image: EditorImage): Promise<void> {
    image.show(await this.#previewOf(image));
  }

  /** The same for slices, all cut from the parent at once. */
  async preparePieces(parent: EditorSnapshot, pieces: readonly EditorImage[], rects: readonly Edges[]) {
    const { side } = this;
    const pictures = await this.#work.cut(await this.#sources.plan(parent), rects, side);
    for (const [place, picture] of pictures.entries()) {
      const piece = pieces[place]!;
      piece.show({ picture, recipe: piece.recipe.peek(), side });
    }
  }

  async #previewOf(image: EditorImage): Promise<Preview> {
    const [side, snapshot] = [this.side, image.capture()];
    const { source, recipe } = snapshot;
    const picture = recipe
      ? await this.#work.preview(await this.#sources.plan(snapshot), side)
      : await this.#sources.preview(source, side);
    return { picture, recipe, side };
  }
}
