import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { addFontParts, type FontPart } from '../../platform/font-faces.ts';
import { cardFontRegistry } from '../../ui/look/text-styles.ts';
import { type CardFont, type CardFontSlice, parseCardFontCatalog, sliceCoversAny } from './font-catalogue.ts';
import { FontFiles } from './font-files.ts';
import type { fontNeedsOf } from './font-needs.ts';

type FontScope = Pick<AppScope, 'api' | 'deps'>;

interface WantedSlice {
  readonly code: string;
  readonly slice: CardFontSlice;
}

/** A browser opens six connections to a host: one stays free for the card when fonts stall. */
const loadsAtOnce = 5;
const gatheringMs = 100;
const mostInOneGo = 10;

/**
 * The display fonts of cards. They come in slices, of which a card takes those that hold its characters, and stay
 * for the whole run. A slice that can't be had leaves its characters in another font; the next card tries again.
 */
export class CardFonts {
  readonly #addParts: typeof addFontParts;
  #catalogue: Promise<readonly CardFont[] | undefined> | undefined;
  /** Slices that are loaded or loading, by their SHA-256. */
  readonly #slices = new Map<string, Promise<void>>();
  readonly #gathered = new Map<FontPart, WantedSlice>();
  #gathering: ReturnType<typeof setTimeout> | undefined;
  #adding = Promise.resolve();

  constructor(addParts = addFontParts) {
    this.#addParts = addParts;
  }

  /** Resolves when all fonts that can be loaded are there. Downloads for a closed card are cancelled. */
  async ensureFonts(
    app: FontScope,
    { fonts, characters }: ReturnType<typeof fontNeedsOf>,
    closed: AbortSignal,
  ): Promise<void> {
    if (fonts.length === 0 || characters.size === 0) return;
    const files = new FontFiles(app, closed);
    const catalogue = (await this.#loadCatalogue(app)) ?? [];
    const codePoints = Array.from(characters, (one) => one.codePointAt(0)!).sort((a, b) => a - b);
    const wanted = catalogue
      .filter(({ code }) => fonts.includes(code))
      .flatMap(({ code, slices }) => slices.map((slice) => ({ code, slice })))
      .filter(({ slice }) => sliceCoversAny(slice, codePoints));
    const loadOneByOne = async () => {
      for (let next = wanted.shift(); next && !closed.aborted; next = wanted.shift())
        await this.#loadOnce(files, next);
    };
    await Promise.all(Array.from({ length: loadsAtOnce }, loadOneByOne));
    await this.#addGathered();
    void files.save();
  }

  /** Loads the catalogue of fonts early, while the card itself still loads. */
  prepare(app: FontScope): void {
    void this.#loadCatalogue(app);
  }

  /** Cached once it has loaded. After a failure the next card tries again. */
  #loadCatalogue({ api }: FontScope): Promise<readonly CardFont[] | undefined> {
    this.#catalogue ??= api
      .requestJson('GET', '/api/app/v1/creator/fonts', { clearSessionOnEnd: false })
      .then(parseCardFontCatalog)
      .catch((error: unknown) => {
        this.#catalogue = undefined;
        if (!(error instanceof ApiError)) throw error;
        return undefined;
      });
    return this.#catalogue;
  }

  async #loadOnce(files: FontFiles, wanted: WantedSlice): Promise<void> {
    const { sha256 } = wanted.slice;
    for (let known = this.#slices.get(sha256); known; known = this.#slices.get(sha256)) {
      await known;
      // Failed slices are removed, for example when the card that was loading them has closed: then load it
      // here.
      if (this.#slices.get(sha256) === known) return;
    }
    const loading = this.#load(files, wanted).catch(() => void this.#slices.delete(sha256));
    this.#slices.set(sha256, loading);
    await loading;
  }

  async #load(files: FontFiles, wanted: WantedSlice): Promise<void> {
    const { code, slice } = wanted;
    const bytes = await files.fetchFontFile(slice);
    if (!bytes) throw new Error('No such font file.');
    this.#gathered.set({ family: familyOf(code), bytes, ranges: slice.ranges }, wanted);
    if (this.#gathered.size >= mostInOneGo) void this.#addGathered();
    else this.#gathering ??= setTimeout(() => void this.#addGathered(), gatheringMs);
  }

  #addGathered(): Promise<void> {
    clearTimeout(this.#gathering);
    this.#gathering = undefined;
    const parts = new Map(this.#gathered);
    this.#gathered.clear();
    if (parts.size > 0) this.#adding = this.#adding.then(() => this.#add(parts));
    return this.#adding;
  }

  async #add(parts: ReadonlyMap<FontPart, WantedSlice>): Promise<void> {
    const damaged = await this.#addParts([...parts.keys()]);
    for (const part of damaged) this.#slices.delete(parts.get(part)!.slice.sha256);
    for (const [part, { code }] of parts) {
      const isNew = !damaged.includes(part) && cardFontRegistry.familiesOf(code).length === 0;
      if (isNew) cardFontRegistry.register(code, [part.family]);
    }
  }
}

const familyOf = (code: string) => `TavloCard_${code}`;

export const cardFonts = new CardFonts();
