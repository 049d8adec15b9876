import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { isLong } from '../../images/pixels/size-limit.ts';
import { ApiError, fateOf } from '../../net/api-error.ts';
import { isSameValue } from '../../state/merge-rows.ts';
import { asJsonMap, type JsonObject, textOrEmpty } from '../../values/json.ts';
import type { PictureFile, PicturePlan } from '../pixels/picture-plan.ts';
import { type PictureWork, UnreadablePicture } from '../pixels/picture-work.ts';
import type { ScreenPicture } from '../pixels/screen-picture.ts';
import type { EditorSnapshot, ImageSource } from './recipes.ts';

/** Gives the editor access to the user's works. */
export interface WorkAccess {
  fetchWorkDetail(workId: string): Promise<JsonObject>;
  /** Loads a picture by its link. */
  fetchBytes(link: string): Promise<Uint8Array<ArrayBuffer>>;
}

/** For opening a file whose preview isn't needed. */
const smallestSide = 64;

/** Loads each key once; a failed load can be repeated. */
class LoadedOnce<Value> {
  readonly #loads = new Map<string, Promise<Value>>();

  get(key: string, load: () => Promise<Value>): Promise<Value> {
    const known = this.#loads.get(key);
    if (known) return known;
    const loading = load();
    this.#loads.set(key, loading);
    loading.catch(() => this.#loads.delete(key));
    return loading;
  }

  known(key: string): Promise<Value> | undefined {
    return this.#loads.get(key);
  }

  forget(key: string): void {
    this.#loads.delete(key);
  }
}

/** A work's files by their links; empty for those that may not be seen. */
interface WorkLinks {
  readonly shown: string;
  readonly original: string;
  readonly high: string;
}

/** What the post has made of a work. */
interface WorkUse {
  /** A mark, slice or collage was made from it. */
  isEdited(sourceKey: string): boolean;
  /** The work has changed since: what is drawn of it shows another picture. */
  renew(sourceKey: string): void;
}

/**
 * The files of the pictures. A work may have a larger file than the one that is shown, and the best one is
 * saved. Edits are made on that very file, which is then kept: on another one, a mark might miss the face
 * that it hides.
 */
export class PictureSources {
  readonly #access: WorkAccess;
  readonly #work: PictureWork;
  readonly #maxSide: number;
  readonly #use: WorkUse;
  readonly #links = new LoadedOnce<WorkLinks>();
  readonly #shown = new LoadedOnce<PictureFile>();
  readonly #saved = new LoadedOnce<PictureFile>();

  constructor(
    access: WorkAccess,
    work: PictureWork,
    maxSide: number,
    use: WorkUse = { isEdited: () => false, renew() {} },
  ) {
    this.#access = access;
    this.#work = work;
    this.#maxSide = maxSide;
    this.#use = use;
  }

  /** A preview of an unedited picture. */
  async preview(source: ImageSource, side: number): Promise<ScreenPicture> {
    let opened: ScreenPicture | undefined;
    const file = await this.#shownFile(source, side, (preview) => {
      opened = preview;
    });
    return opened ?? this.#work.preview(file, side);
  }

  /** The file for saving, which is kept for all later calls. */
  savedFile(source: ImageSource): Promise<PictureFile> {
    return this.#saved.get(source.key, () => this.openSaved(source));
  }

  /** How to draw the picture, with its files. With `keep` its file is kept, as it will be edited. */
  async plan({ source, recipe }: EditorSnapshot, keep = true): Promise<PicturePlan> {
    switch (recipe?.kind) {
      case undefined:
        return keep ? this.savedFile(source) : this.#fileAsItIs(source);
      case 'slice':
        return { kind: 'slice', parent: await this.plan(recipe.parent), rect: recipe.rect };
      case 'mask':
        return { kind: 'mask', base: await this.plan(recipe.base), marks: recipe.marks };
      case 'collage': {
        const { template, settings } = recipe;
        const inputs: PicturePlan[] = [];
        for (const input of recipe.inputs) inputs.push(await this.plan(input));
        return { kind: 'collage', inputs, template, settings, maxSide: this.#maxSide };
      }
    }
  }

  /** The kept file only if the post needs it, or the work still has it. */
  async #fileAsItIs(source: ImageSource): Promise<PictureFile> {
    const isKept = this.#saved.known(source.key) !== undefined;
    // Without an answer the post is saved as it is shown.
    if (isKept && source.kind === 'work') await this.#renewLinks(source, true).catch(() => {});
    return this.#saved.known(source.key) ?? this.openSaved(source);
  }

  #shownFile(
    source: ImageSource,
    side = smallestSide,
    take: (preview: ScreenPicture) => void = (preview) => preview.close(),
  ): Promise<PictureFile> {
    return this.#shown.get(source.key, async () => {
      const blob = source.blob ?? (await this.#fetchShown(source));
      const { file, preview } = await this.#work.open(blob, this.#maxSide, side);
      take(preview);
      return file;
    });
  }

  async #fetchShown(source: ImageSource): Promise<Blob> {
    const { shown } = await this.#linksOf(source);
    try {
      return new Blob([await this.#access.fetchBytes(shown)]);
    } catch (error) {
      // The next try asks for the links again.
      this.#links.forget(source.key);
      throw error;
    }
  }

  /** Opens the file for saving without keeping it. */
  async openSaved(source: ImageSource): Promise<PictureFile> {
    const shown = await this.#shownFile(source);
    if (source.kind !== 'work') return shown;
    const links = await this.#linksOf(source);
    const best = await this.#openBest(source, links, shown);
    return links === (await this.#linksOf(source)) ? best : this.openSaved(source);
  }

  async #openBest(source: ImageSource, { original, high }: WorkLinks, shown: PictureFile) {
    const larger = async (link: string, than: PictureFile) =>
      (link && (await this.#openLarger(source, link, than))) || than;
    // The shown version of a long picture is too narrow for comparing shapes: compare the original with the
    // larger one.
    if (isLong(shown)) return larger(original, await larger(high, shown));
    const best = await larger(original, shown);
    return best === shown ? larger(high, shown) : best;
  }

  /** `undefined` when it isn't available, or shows another section. */
  async #openLarger(source: ImageSource, link: string, shown: PictureFile): Promise<PictureFile | undefined> {
    try {
      const bytes = await this.#access.fetchBytes(link);
      const { file, preview } = await this.#work.open(new Blob([bytes]), this.#maxSide, smallestSide);
      preview.close();
      // The original may show parts that were cropped before publishing, and must not appear again.
      return hasSameShape(file, shown) ? file : undefined;
    } catch (error) {
      if (error instanceof ApiError && error.isGone) await this.#renewLinks(source);
      if (fateOf(error) === 'refused' || error instanceof UnreadablePicture) return undefined;
      // After other errors a retry may help.
      throw error;
    }
  }

  /** A work that was turned, or got another watermark, has new links: the former ones lead nowhere. */
  async #renewLinks({ key, workId }: ImageSource, isFileKept = false): Promise<void> {
    if (this.#use.isEdited(key)) return;
    const links = readLinks(await this.#access.fetchWorkDetail(workId));
    // Something may have been drawn on it meanwhile.
    if (isSameValue(links, await this.#links.known(key)) || this.#use.isEdited(key)) return;
    this.#links.forget(key);
    this.#shown.forget(key);
    if (isFileKept) this.#saved.forget(key);
    await this.#links.get(key, async () => links);
    this.#use.renew(key);
  }

  #linksOf({ key, workId }: ImageSource): Promise<WorkLinks> {
    return this.#links.get(key, async () => readLinks(await this.#access.fetchWorkDetail(workId)));
  }
}

function readLinks(detail: JsonObject): WorkLinks {
  const isOriginalOpen = detail.original_viewable === true && detail.original_browser_viewable !== false;
  const original = isOriginalOpen ? textOrEmpty(detail.original_url) : '';
  const shown = textOrEmpty(detail.image_url) || original;
  if (!shown) throw new UnreadablePicture();
  return { shown, original, high: textOrEmpty(asJsonMap(detail.media_sources).high) };
}

/** Whether both sizes have the same shape, apart from rounding. */
function hasSameShape(one: PictureSize, other: PictureSize): boolean {
  const [small, large] = one.width * one.height < other.width * other.height ? [one, other] : [other, one];
  const width = (large.width * small.height) / large.height;
  const height = (large.height * small.width) / large.width;
  return Math.abs(width - small.width) <= 1 || Math.abs(height - small.height) <= 1;
}
