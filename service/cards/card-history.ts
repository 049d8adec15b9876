import { isDeepStrictEqual } from 'node:util';
import { badRequest, notFound, type ServiceContext } from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';
import type { CardBook } from './card-book.ts';
import type { SavedBlock, SavedCard } from './saved-card.ts';

/** A card without its visibility: restoring an old version must not open a card that was paused since. */
export type CardSnapshot = Pick<SavedCard, 'looks' | 'blocks'> & {
  page: Omit<SavedCard['page'], 'visibility'>;
};

export interface Version {
  readonly id: number;
  /** In milliseconds. */
  readonly savedAt: number;
  /** Why it was kept; those that people save themselves are 'manual'. */
  readonly kind: keyof typeof versionKinds;
  readonly note: string;
  readonly card: CardSnapshot;
}

export const versionKinds = { manual: '手动保存', auto: '自动保存', style: '换样式前', restore: '恢复前' };

/** Of the versions that the service stores by itself, only the newest stay. */
const mostAutomatic = 10;
/** Blocks of a version get ids in a range of its own: by them, requests for pictures find the version. */
const idsPerVersion = 1_000_000;

export function snapshotOf({ page, looks, blocks }: SavedCard): CardSnapshot {
  const { visibility: _visibility, ...shown } = page;
  return structuredClone({ page: shown, looks, blocks });
}

/** The card with the content of the snapshot, and its present visibility. */
export const cardWith = (card: SavedCard, { page, looks, blocks }: CardSnapshot): SavedCard => ({
  ...card,
  ...structuredClone({ looks, blocks, page: { ...page, visibility: card.page.visibility } }),
});

/** Earlier states of all cards, so that nothing that is replaced is lost. */
export class CardHistory {
  readonly #context: ServiceContext;
  readonly #book: CardBook;

  constructor(context: ServiceContext, book: CardBook) {
    this.#context = context;
    this.#book = book;
  }

  get #all(): Record<string, { lastId: number; versions: Version[] }> {
    return this.#context.store.section('card-versions', () => ({}));
  }

  /** Deletes the versions of users who have left, and returns them. */
  forget(hasLeft: HasLeft): CardSnapshot[] {
    return dropUsers(this.#all, hasLeft).flatMap(({ versions }) => versions.map(({ card }) => card));
  }

  #of(userId: number): { lastId: number; versions: Version[] } {
    const all = this.#all;
    all[userId] ??= { lastId: 0, versions: [] };
    return all[userId];
  }

  /** The newest first. */
  list(userId: number): readonly Version[] {
    return this.#of(userId).versions;
  }

  /** The version that the card is in now, if there is one. */
  current(userId: number): Version | undefined {
    const present = snapshotOf(this.#book.of(userId));
    return this.list(userId).find(({ card }) => isDeepStrictEqual(card, present));
  }

  get(userId: number, id: number): Version {
    const version = this.list(userId).find((one) => one.id === id);
    if (!version) throw notFound('这个版本已经删除。');
    return version;
  }

  add(userId: number, kind: Version['kind'], note = ''): void {
    const data = this.#of(userId);
    const card = snapshotOf(this.#book.of(userId));
    const savedAt = this.#context.now().getTime();
    data.versions.unshift({ id: ++data.lastId, savedAt, kind, note, card });
    const automatic = data.versions.filter((one) => one.kind !== 'manual').slice(mostAutomatic);
    data.versions = data.versions.filter((one) => !automatic.includes(one));
  }

  /** Stores the present card as a version, before the whole card is replaced. */
  keepPresent(userId: number, kind: Version['kind']): void {
    if (!this.current(userId)) this.add(userId, kind);
  }

  /** Puts an earlier state in the place of the present one, which stays as a version. */
  bringBack(userId: number, card: CardSnapshot, kind: Version['kind']): void {
    this.keepPresent(userId, kind);
    const present = this.#book.of(userId);
    Object.assign(present, cardWith(present, card));
  }

  /** A version that is deleted already is no error: a request can arrive twice. */
  remove(userId: number, id: number): void {
    const data = this.#of(userId);
    if (id < 1 || id > data.lastId) throw notFound('这个版本不存在。');
    const version = data.versions.find((one) => one.id === id);
    if (version && version.kind !== 'manual') throw badRequest('自动保存的版本不能删除。');
    data.versions = data.versions.filter((one) => one !== version);
  }

  /** A version as a card. The ids of its blocks tell which version they belong to. */
  cardOf(userId: number, { id, card }: Version): SavedCard {
    const saved = cardWith(this.#book.of(userId), card);
    const blocks = saved.blocks.map((block) => ({
      ...block,
      block_id: id * idsPerVersion + block.block_id,
    }));
    return { ...saved, blocks };
  }

  /** A block of an earlier version, by its id there. */
  blockOf(userId: number, id: number): SavedBlock | undefined {
    const version = this.list(userId).find((one) => one.id === Math.floor(id / idsPerVersion));
    return version?.card.blocks.find(({ block_id }) => block_id === id % idsPerVersion);
  }
}
