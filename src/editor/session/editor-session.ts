import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { MaskMark } from '../pixels/mask-mark.ts';
import { type PictureWork, startPictureWork } from '../pixels/picture-work.ts';
import { CollageDraft } from './collage-draft.ts';
import { isBareInCollage, withMarkInCollages } from './collage-marks.ts';
import { type EditorConfig, editorLimit } from './editor-config.ts';
import { type EditKey, EditorImage, type ImageOptions } from './editor-image.ts';
import { PicturePreviews } from './picture-previews.ts';
import { PictureSources, type WorkAccess } from './picture-sources.ts';
import { type EditorSnapshot, editSource, type ImageSource, stemsOf, takenBy, withMark } from './recipes.ts';
import { UndoHistory } from './undo-history.ts';

/** A picture that the user has chosen. */
export interface PickedEntry {
  /** The same object as long as the picture stays selected. Selected again, it gets a new one. */
  readonly source: ImageSource;
  readonly thumbUrl: string;
}

export interface SessionOptions extends WorkAccess {
  readonly config: EditorConfig;
  /** Called when the user has removed the last picture made from these sources. */
  readonly onGone?: (sourceKeys: readonly string[]) => void;
  /** Tests bring their own. */
  readonly startWork?: () => PictureWork;
}

/** The pictures of one post in the order of publishing, with all edits. Nothing of it is stored. */
export class EditorSession {
  readonly config: EditorConfig;
  readonly sources: PictureSources;
  readonly previews: PicturePreviews;
  readonly collage: CollageDraft;
  readonly startWork: () => PictureWork;
  readonly #images = signal<readonly EditorImage[]>([]);
  readonly images: ReadonlySignal<readonly EditorImage[]> = this.#images;
  readonly hasEdits = computed(() => this.images.value.some(({ edited }) => edited.value));
  readonly #histories = signal<ReadonlyMap<string, UndoHistory>>(new Map());
  readonly #changedKeys = new Set<EditKey>();
  /**
   * The selection at the last update of the list. A picture of it that was removed since isn't added again.
   */
  #followed: ReadonlySet<ImageSource> = new Set();
  readonly #removed: EditorSnapshot[] = [];
  #idCounter = 0;
  readonly #work: PictureWork;
  readonly #onGone: (sourceKeys: readonly string[]) => void;
  /** The number of running actions that need the pictures even when nobody sees the editor. */
  #holds = 0;
  readonly #isSeen = signal(true);
  /** Off while the editor isn't visible: it then frees its pictures. */
  readonly isSeen: ReadonlySignal<boolean> = this.#isSeen;

  /** The question of the open editor, see `settleWith`. */
  #settle: (() => Promise<boolean>) | undefined;

  readonly #isChanging = signal(false);
  /** Slices or a collage are being made: the user can't go on until they are in the list. */
  readonly isChanging: ReadonlySignal<boolean> = this.#isChanging;

  constructor({ config, onGone = () => {}, startWork = startPictureWork, ...access }: SessionOptions) {
    this.#onGone = onGone;
    this.config = config;
    this.startWork = startWork;
    this.#work = startWork();
    this.sources = new PictureSources(access, this.#work, config.maxSide, {
      isEdited: (key) =>
        this.#images.peek().some((image) => image.edited.peek() && stemsOf(image.capture()).includes(key)),
      renew: (key) => this.#renew(key),
    });
    this.previews = new PicturePreviews(this.#images, this.sources, this.#work);
    this.collage = new CollageDraft(config, this.#images);
  }

  /**
   * Off also while the app is in the background: phones close apps that need much memory there, and all edits
   * would be lost.
   */
  setSeen(isSeen: boolean): void {
    this.#isSeen.value = isSeen;
    if (isSeen) this.previews.resume();
    else this.#rest();
  }

  #rest(): void {
    if (this.#holds > 0) return;
    this.previews.rest();
    this.#work.end();
  }

  /** Keeps the pictures in memory during the action, even when nobody sees the editor. */
  async hold<Result>(action: () => Promise<Result>): Promise<Result> {
    this.#holds++;
    try {
      return await action();
    } finally {
      this.#holds--;
      if (!this.#isSeen.peek()) this.#rest();
    }
  }

  /** Runs a slow action that changes the list. */
  async change<Result>(action: () => Promise<Result>): Promise<Result> {
    this.#isChanging.value = true;
    return this.hold(action).finally(() => {
      this.#isChanging.value = false;
    });
  }

  /** Sets the editor's question that has to be answered before the texts. Returns the undo. */
  settleWith(settle: () => Promise<boolean>): () => void {
    this.#settle = settle;
    return () => {
      if (this.#settle === settle) this.#settle = undefined;
    };
  }

  /**
   * Asks the editor's question. False when the user stays with the pictures; `undefined` when there is
   * nothing to ask.
   */
  settle(): Promise<boolean> | undefined {
    return this.collage.isUnmade.peek() ? this.#settle?.() : undefined;
  }

  /** What the service is told about the edits when it writes a text. */
  get editSummary(): { readonly edited: boolean; readonly tools: readonly string[] } {
    return { edited: this.hasEdits.peek(), tools: [...this.#changedKeys] };
  }

  newDerivedImage(options: ImageOptions, source: ImageSource = editSource): EditorImage {
    return new EditorImage(`i${++this.#idCounter}`, source, options);
  }

  /** Why the post can't have that many more pictures; `undefined` when it can. */
  refusalOf(more: number): string | undefined {
    const { maxOutputs } = this.config;
    const total = this.#images.peek().length + more;
    if (total <= maxOutputs) return undefined;
    return `发布图最多 ${maxOutputs} 张，现在会变成 ${total} 张；先移除几张再试。`;
  }

  /** Replaces `count` pictures. Returns the reason if there would be too many. */
  replaceImages(start: number, added: readonly EditorImage[], count: number): string | undefined {
    const refusal = this.refusalOf(added.length - count);
    if (!refusal) this.#setImages(this.#images.peek().toSpliced(start, count, ...added));
    return refusal;
  }

  removeImage(image: EditorImage): void {
    const left = this.#images.peek().filter((other) => other !== image);
    const stems = new Set(left.flatMap((other) => stemsOf(other.capture())));
    this.#removed.push(image.capture());
    batch(() => {
      this.#setImages(left);
      this.#onGone(stemsOf(image.capture()).filter((key) => !stems.has(key)));
    });
  }

  /** Swaps the picture with its neighbour, if there is one. */
  moveImage(image: EditorImage, by: -1 | 1): void {
    const images = this.#images.peek();
    const from = images.indexOf(image);
    const neighbour = images[from + by];
    if (from < 0 || !neighbour) return;
    this.#setImages(images.with(from, neighbour).with(from + by, image));
  }

  markEdited(image: EditorImage, key: EditKey): void {
    this.#changedKeys.add(key);
    image.change(key);
  }

  /** Hides a part of the picture, in all files saved from now on. */
  addMark(image: EditorImage, mark: MaskMark): void {
    batch(() => {
      this.#changedKeys.add('mask');
      image.change('mask', withMark(image.capture(), mark));
      this.historyFor(image.id).push();
      this.#markInCollages(image, mark);
    });
  }

  /**
   * Adds the mark to collages that contain the picture already. There it stays, even if it is undone on the
   * picture.
   */
  #markInCollages(marked: EditorImage, mark: MaskMark): void {
    const { pictureId } = marked.capture();
    for (const image of this.#images.peek()) {
      const { recipe } = withMarkInCollages(image.capture(), pictureId, mark);
      if (recipe !== image.recipe.peek()) image.change('mask', recipe);
    }
  }

  /** A collage still shows something that is hidden on a slice of the same picture. */
  get hasBareCollage(): boolean {
    const pictures = this.#images.peek().map((image) => image.capture());
    return isBareInCollage(pictures, this.#removed);
  }

  /** Undoes or redoes a mark; false when there is none. */
  stepMarks(image: EditorImage, direction: number): boolean {
    const recipe = image.recipe.peek();
    if (recipe?.kind !== 'mask' || !this.historyOf(image.id)?.step(direction)) return false;
    const { marks, undone } = recipe;
    const [from, to] = direction < 0 ? [marks, undone] : [undone, marks];
    const [left, moved] = [from.slice(0, -1), [...to, from.at(-1)!]];
    batch(() => {
      image.change('mask', {
        ...recipe,
        ...(direction < 0 ? { marks: left, undone: moved } : { marks: moved, undone: left }),
      });
      // A collage may have been made while the mark was undone.
      if (direction >= 0) this.#markInCollages(image, moved.at(-1)!);
    });
    return true;
  }

  /** Removes the last marks for good, without a redo. */
  dropMarks(image: EditorImage, count: number): void {
    const recipe = image.recipe.peek();
    if (recipe?.kind !== 'mask') return;
    this.historyOf(image.id)?.drop(count);
    image.change('mask', { ...recipe, marks: recipe.marks.slice(0, -count), undone: [] });
  }

  /** `undefined` for a picture without marks since the last `clearHistories`. */
  historyOf(imageId: string): UndoHistory | undefined {
    return this.#histories.value.get(imageId);
  }

  historyFor(imageId: string): UndoHistory {
    const known = this.#histories.peek().get(imageId);
    if (known) return known;
    const history = new UndoHistory(editorLimit(this.config, 'undo_max'));
    this.#histories.value = new Map([...this.#histories.peek(), [imageId, history]]);
    return history;
  }

  /** Called between the steps of the assistant: earlier marks can't be undone any more. */
  clearHistories(): void {
    this.#histories.value = new Map();
  }

  /** Removes deselected pictures, unless they were edited. Adds none. */
  dropUnpickedImages(entries: readonly PickedEntry[]): void {
    const before = this.#images.peek();
    const chosen = new Set(entries.map(({ source }) => source.key));
    const kept = before.filter(
      ({ edited, source }) => edited.peek() || source.key === '' || chosen.has(source.key),
    );
    this.#followed = new Set([...this.#followed].filter(({ key }) => chosen.has(key)));
    if (kept.length < before.length) this.#setImages(kept);
  }

  /**
   * Updates the list to the user's selection. Edited pictures stay in any case. Newly selected ones come
   * last, also those that were deselected and selected again.
   */
  syncPickedImages(entries: readonly PickedEntry[]): void {
    batch(() => {
      this.dropUnpickedImages(entries);
      const kept = this.#images.peek();
      // Don't add a picture twice, least of all without the marks that it has.
      const taken = new Set(kept.flatMap((image) => takenBy(image.capture())));
      const last = entries
        .filter(({ source }) => !this.#followed.has(source))
        .flatMap(({ source, thumbUrl }) => {
          const there = kept.find((image) => image.source.key === source.key);
          if (there) return [there];
          return taken.has(source.key) ? [] : [this.newDerivedImage({ thumbUrl }, source)];
        });
      this.#followed = new Set(entries.map(({ source }) => source));
      if (last.length > 0) this.#setImages([...kept.filter((image) => !last.includes(image)), ...last]);
    });
  }

  /** Replaces an untouched picture, so that everything drawn of it is drawn anew. */
  #renew(sourceKey: string): void {
    const renewed = (image: EditorImage) =>
      image.source.key === sourceKey ? new EditorImage(image.id, image.source) : image;
    this.#setImages(this.#images.peek().map(renewed));
  }

  #setImages(images: readonly EditorImage[]): void {
    const gone = this.#images.peek().filter((image) => !images.includes(image));
    batch(() => {
      this.#images.value = images;
      const ids = new Set(gone.map(({ id }) => id));
      if (ids.size > 0) {
        this.#histories.value = new Map([...this.#histories.peek()].filter(([id]) => !ids.has(id)));
      }
    });
    for (const image of gone) image.show(undefined);
  }

  /** Called when the post is finished or the assistant closes. */
  close(): void {
    this.setSeen(false);
  }
}
