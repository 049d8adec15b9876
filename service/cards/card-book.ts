import { createHash, randomUUID } from 'node:crypto';
import type { Account } from '../accounts/account.ts';
import { AccountBook } from '../accounts/account-book.ts';
import { notFound, type ServiceContext } from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';
import { chinaDay } from '../core/read-fields.ts';
import { sampleCards } from './sample-cards.ts';
import { emptyCard, type SavedCard } from './saved-card.ts';

/** Letters and digits that nobody mixes up. */
const codeLetters = 'abcdefghjkmnpqrstuvwxyz23456789';

/** What stands in the short link to a card; it stays when the owner takes another name. */
export const codeOf = (ownerId: number): string =>
  [...createHash('sha256').update(`card ${ownerId}`).digest().subarray(0, 10)]
    .map((byte) => codeLetters[byte % codeLetters.length])
    .join('');

/** The cards of all users; who has made none yet has an empty one. */
export class CardBook {
  readonly #context: ServiceContext;
  readonly #accounts: AccountBook;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#accounts = new AccountBook(context);
  }

  get #all(): Record<string, SavedCard> {
    const { store, now } = this.#context;
    return store.section('cards', () => sampleCards(chinaDay(now())));
  }

  /** Deletes the cards of users who have left, and returns them. */
  forget(hasLeft: HasLeft): SavedCard[] {
    return dropUsers(this.#all, hasLeft);
  }

  of(ownerId: number): SavedCard {
    const cards = this.#all;
    cards[ownerId] ??= emptyCard();
    for (const picture of cards[ownerId].blocks.flatMap(({ pictures }) => pictures)) {
      picture.id ??= randomUUID();
    }
    return cards[ownerId];
  }

  /** By the owner's name or user id. */
  ownerOf(name: string): Account {
    const known = this.#accounts.byHandle(name) ?? (/^\d+$/.test(name) && this.#accounts.find(Number(name)));
    return this.#shown(known || undefined);
  }

  ownerById(id: number): Account {
    return this.#shown(this.#accounts.find(id));
  }

  ownerByCode(code: string): Account {
    return this.#shown(this.#accounts.all.find(({ id }) => codeOf(id) === code));
  }

  #shown(owner: Account | undefined): Account {
    if (!owner || owner.banned) throw notFound('这张卡片不存在。');
    return owner;
  }
}
