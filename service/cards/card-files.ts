import sharp from 'sharp';
import { isJsonObject } from '../../src/values/json.ts';
import { notFound, type ServiceContext, type StoredFile } from '../core/area.ts';
import { drawInTurn, shownTypeOf } from '../core/picture-files.ts';
import { drawSize } from '../works/uploaded-picture.ts';
import type { Work } from '../works/work.ts';
import type { WorkBook } from '../works/work-book.ts';
import { type Ground, groundOf } from './grounds.ts';
import type { CardPicture } from './saved-card.ts';

export interface PictureTraits extends Ground {
  /** Its width divided by its height. */
  readonly ratio: number;
}

/** The sizes of a work's picture. A file that was uploaded for the card has only one. */
export type CardPictureSize = 'standard' | 'high';

/** The stored data that name pictures: cards, earlier versions, and cards before a style was applied. */
const sections = ['cards', 'card-versions', 'card-styles'];

function picturesIn(value: unknown, key = ''): CardPicture[] {
  if (Array.isArray(value)) return value.flatMap((one) => picturesIn(one, key));
  if (!isJsonObject(value)) return [];
  // The size of a work is known already. Its brightness only matters as a card's background, in `picture`.
  const isRead = typeof value.file === 'string' || (key === 'picture' && typeof value.image_id === 'string');
  if (isRead) return [value as unknown as CardPicture];
  return Object.entries(value).flatMap(([name, one]) => picturesIn(one, name));
}

/** Brightness is read from the part that a phone shows, fine enough for the lit windows of a night. */
const seen = { width: 100, height: 200, fit: 'cover' } as const;

export async function readTraits(source: Uint8Array | string): Promise<PictureTraits> {
  const picture = sharp(source);
  const { autoOrient: size } = await picture.metadata();
  const points = await drawInTurn(size.width * size.height, () =>
    picture.clone().autoOrient().resize(seen).flatten({ background: '#fff' }).greyscale().raw().toBuffer(),
  );
  return { ratio: size.width / size.height, ...groundOf(points) };
}

/** The files behind the pictures on cards, and what has been read out of them. */
export class CardFiles {
  readonly #context: ServiceContext;
  readonly #works: WorkBook;

  constructor(context: ServiceContext, works: WorkBook) {
    this.#context = context;
    this.#works = works;
  }

  get #traits(): Record<string, PictureTraits> {
    return this.#context.store.section('card-pictures', () => ({}));
  }

  /** A work whose picture a card may show. */
  workOf(picture: CardPicture): Work | undefined {
    const work = 'image_id' in picture ? this.#works.find(picture.image_id) : undefined;
    return work?.state === 'public' ? work : undefined;
  }

  /** `false` for a work that was deleted or hidden. Uploaded files stay. */
  isAvailable(picture: CardPicture): boolean {
    return !('image_id' in picture) || this.workOf(picture) !== undefined;
  }

  async bytesOf(
    picture: CardPicture,
    size: CardPictureSize = 'standard',
  ): Promise<{ type: string; content: Uint8Array | StoredFile }> {
    const { store } = this.#context;
    const work = this.workOf(picture);
    const drawn = work && (await drawSize(store, work.picture, size));
    if (drawn) return drawn;
    const content = 'file' in picture ? store.findFile(picture.file) : undefined;
    const type = 'file' in picture ? shownTypeOf(picture.file) : undefined;
    if (!content || !type) throw notFound('图片不存在。');
    return { content, type };
  }

  /** Reads the shape and brightness of stored pictures that an older version of the service hasn't read. */
  async readStored(): Promise<void> {
    const { store } = this.#context;
    const named = sections.flatMap((section) => picturesIn(store.found(section)));
    const pictures = new Map(named.map((picture) => [nameOf(picture), picture]));
    // A picture that is gone or damaged isn't shown anyway.
    await Promise.all([...pictures.values()].map((picture) => this.read(picture).catch(() => {})));
  }

  /** Reads the picture's shape and brightness. Await this before the picture becomes a background. */
  async read(picture: CardPicture): Promise<void> {
    if (this.#traits[nameOf(picture)]) return;
    const { content } = await this.bytesOf(picture);
    this.keep(picture, await readTraits('path' in content ? content.path : content));
  }

  keep(picture: CardPicture, traits: PictureTraits): void {
    this.#traits[nameOf(picture)] = traits;
  }

  /** Deletes the file, and what was read from it. */
  remove(name: string): void {
    delete this.#traits[name];
    this.#context.store.removeFile(name);
  }

  /** The picture's width divided by its height; `undefined` for one that can't be shown. */
  ratioOf(picture: CardPicture): number | undefined {
    const size = this.workOf(picture)?.picture;
    return size ? size.width / size.height : this.#traits[nameOf(picture)]?.ratio;
  }

  /** What texts on the picture need to be readable; `undefined` when it wasn't read. */
  groundOf(picture: CardPicture): Ground | undefined {
    return this.#traits[nameOf(picture)];
  }
}

/** The key for what was read from a picture. It stays when a work is rotated, as its brightness does. */
const nameOf = (picture: CardPicture): string =>
  'file' in picture ? picture.file : 'image_id' in picture ? picture.image_id : '';
