import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { isLong } from '../../images/pixels/size-limit.ts';
import { fateOf } from '../../net/api-error.ts';
import { asJsonMap, type JsonObject, textOrEmpty } from '../../values/json.ts';
import type { PictureFile, PicturePlan } from '../pixels/picture-plan.ts';
import { type PictureWork, UnreadablePicture } from '../pixels/picture-work.ts';
import type { ScreenPicture } from '../pixels/screen-picture.ts';
import type { EditorSnapshot, ImageSource } from './recipes.ts';

/** How the editor gets at the user's works. */
export interface WorkAccess {
  fetchWorkDetail(workId: string): Promise<JsonObject>;
  /** The bytes of a picture's link. */
  fetchBytes(link: string): Promise<Uint8Array<ArrayBuffer>>;
}

/** Large enough to tell whether the file can be read. */
const smallestSide = 64;

/** Loads under one key once; a load that fails can be tried again. */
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
}

/**
 * The files behind the pictures. A work has two: the one that is shown, and a larger one, which is saved if there is one.
 * Whatever is done to a work is done to the one that will be saved, and that very file stays until the end: were a mark
 * drawn on the one and put on the other, it might lie beside the face.
 */
export class PictureSources {
  readonly #access: WorkAccess;
  readonly #work: PictureWork;
  readonly #maxSide: number;
  readonly #details = new LoadedOnce<JsonObject>();
  readonly #shown = new LoadedOnce<PictureFile>();
  readonly #saved = new LoadedOnce<PictureFile>();

  constructor(access: WorkAccess, work: PictureWork, maxSide: number) {
    this.#access = access;
    this.#work = work;
    this.#maxSide = maxSide;
  }

  /** An unedited picture, small. */
  async preview(source: ImageSource, side: number): Promise<ScreenPicture> {
    let opened: ScreenPicture | undefined;
    const file = await this.#shownFile(source, side, (preview) => {
      opened = preview;
    });
    return opened ?? this.#work.preview(file, side);
  }

  /** The file that is saved, which stays. */
  savedFile(source: ImageSource): Promise<PictureFile> {
    return this.#saved.get(source.key, () => this.openSaved(source));
  }

  /** How the picture comes about, with the files for it. `keep`: something is to be done to it. */
  async plan({ source, recipe }: EditorSnapshot, keep = true): Promise<PicturePlan> {
    switch (recipe?.kind) {
      case undefined:
        return keep ? this.savedFile(source) : (this.#saved.known(source.key) ?? this.openSaved(source));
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

  #shownFile(
    source: ImageSource,
    side = smallestSide,
    take: (preview: ScreenPicture) => void = (preview) => preview.close(),
  ): Promise<PictureFile> {
    return this.#shown.get(source.key, async () => {
      const { shown } = source.blob ? { shown: source.blob } : await this.#linksOf(source);
      const blob = typeof shown === 'string' ? new Blob([await this.#access.fetchBytes(shown)]) : shown;
      const { file, preview } = await this.#work.open(blob, this.#maxSide, side);
      take(preview);
      return file;
    });
  }

  /** The file that is saved, for who has no further need of it. */
  async openSaved(source: ImageSource): Promise<PictureFile> {
    const shown = await this.#shownFile(source);
    if (source.kind !== 'work') return shown;
    const { original, high } = await this.#linksOf(source);
    const larger = async (link: string, than: PictureFile) =>
      (link && (await this.#openLarger(link, than))) || than;
    // What is usually shown of a long picture is too narrow to tell that the original shows more.
    if (isLong(shown)) return larger(original, await larger(high, shown));
    const best = await larger(original, shown);
    return best === shown ? larger(high, shown) : best;
  }

  /** Nothing when it can't be had, or isn't the same picture. */
  async #openLarger(link: string, shown: PictureFile): Promise<PictureFile | undefined> {
    try {
      const bytes = await this.#access.fetchBytes(link);
      const { file, preview } = await this.#work.open(new Blob([bytes]), this.#maxSide, smallestSide);
      preview.close();
      // What was cut away before it was published is nobody's business.
      return hasSameShape(file, shown) ? file : undefined;
    } catch (error) {
      if (fateOf(error) === 'refused' || error instanceof UnreadablePicture) return undefined;
      // It may come at the next try.
      throw error;
    }
  }

  async #linksOf({ workId }: ImageSource) {
    const detail = await this.#details.get(workId, () => this.#access.fetchWorkDetail(workId));
    const isOriginalOpen = detail.original_viewable === true && detail.original_browser_viewable !== false;
    const original = isOriginalOpen ? textOrEmpty(detail.original_url) : '';
    const shown = textOrEmpty(detail.image_url) || original;
    if (!shown) throw new UnreadablePicture();
    return { shown, original, high: textOrEmpty(asJsonMap(detail.media_sources).high) };
  }
}

/** The sizes differ only by their rounding. */
function hasSameShape(one: PictureSize, other: PictureSize): boolean {
  const [small, large] = one.width * one.height < other.width * other.height ? [one, other] : [other, one];
  const width = (large.width * small.height) / large.height;
  const height = (large.height * small.width) / large.width;
  return Math.abs(width - small.width) <= 1 || Math.abs(height - small.height) <= 1;
}
