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
  /** Its width by its height. */
  readonly ratio: number;
}

/** Of a work. What was uploaded for the card has only one. */
export type CardPictureSize = 'standard' | 'high';

/** Everywhere that pictures of cards are named: on them, in earlier versions, and in what can be put back. */
const sections = ['cards', 'card-versions', 'card-styles'];

function picturesIn(value: unknown, key = ''): CardPicture[] {
  if (Array.isArray(value)) return value.flatMap((one) => picturesIn(one, key));
  if (!isJsonObject(value)) return [];
  // The shape of a work is known; how dark it is matters behind a card alone.
  const isRead = typeof value.file === 'string' || (key === 'picture' && typeof value.image_id === 'string');
  if (isRead) return [value as unknown as CardPicture];
  return Object.entries(value).flatMap(([name, one]) => picturesIn(one, name));
}

/** A phone shows this part of a picture behind a card; fine enough for lit windows at night. */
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

  /** A work may have gone, or be hidden; a file of one's own stays. */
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

  /** Reads what nobody has read yet of the pictures that stored cards name. */
  async readStored(): Promise<void> {
    const { store } = this.#context;
    const named = sections.flatMap((section) => picturesIn(store.found(section)));
    const pictures = new Map(named.map((picture) => [nameOf(picture), picture]));
    // One that is gone or damaged is shown nowhere.
    await Promise.all([...pictures.values()].map((picture) => this.read(picture).catch(() => {})));
  }

  /** Must have ended before the picture is put behind a card. */
  async read(picture: CardPicture): Promise<void> {
    if (this.#traits[nameOf(picture)]) return;
    const { content } = await this.bytesOf(picture);
    this.keep(picture, await readTraits('path' in content ? content.path : content));
  }

  keep(picture: CardPicture, traits: PictureTraits): void {
    this.#traits[nameOf(picture)] = traits;
  }

  /** The file goes, with what was read out of it. */
  remove(name: string): void {
    delete this.#traits[name];
    this.#context.store.removeFile(name);
  }

  /** The picture's width by its height; nothing for one that can't be shown. */
  ratioOf(picture: CardPicture): number | undefined {
    const size = this.workOf(picture)?.picture;
    return size ? size.width / size.height : this.#traits[nameOf(picture)]?.ratio;
  }

  /** How texts are read on it; nothing when nobody knows. */
  groundOf(picture: CardPicture): Ground | undefined {
    return this.#traits[nameOf(picture)];
  }
}

/** Other bytes are another file. A work may be turned, and is as dark as before. */
const nameOf = (picture: CardPicture): string =>
  'file' in picture ? picture.file : 'image_id' in picture ? picture.image_id : '';
