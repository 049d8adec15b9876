import { isDeepStrictEqual } from 'node:util';
import { Refusal, type ServiceContext } from '../../core/area.ts';
import { dropUsers, type HasLeft } from '../../core/leavers.ts';
import { type CardSnapshot, snapshotOf } from '../card-history.ts';
import { membershipRequired } from '../editor/save-page.ts';
import { freeStyle } from '../member-looks.ts';
import type { CardDesk } from '../shown-card.ts';
import { type ApplyMode, type CardPattern, wear } from './card-pattern.ts';

interface Imports {
  lastId: number;
  /** The card before the last style that was put on it. */
  backup?: { readonly id: number; readonly card: CardSnapshot };
  /** The card before the first one, and how many have come since. */
  original?: { readonly card: CardSnapshot; count: number };
}

const undoSeconds = 10;

/** Which styles users have put on their cards, and how to take them off again. */
export class StyleImports {
  readonly #context: ServiceContext;
  readonly #desk: CardDesk;

  constructor(desk: CardDesk) {
    this.#context = desk.context;
    this.#desk = desk;
  }

  get #all(): Record<string, Imports> {
    return this.#context.store.section('card-styles', () => ({}));
  }

  /** Gives the cards that have gone. */
  forget(hasLeft: HasLeft): CardSnapshot[] {
    const left = dropUsers(this.#all, hasLeft).flatMap(({ backup, original }) => [backup, original]);
    return left.flatMap((one) => one?.card ?? []);
  }

  #of(userId: number): Imports {
    const all = this.#all;
    all[userId] ??= { lastId: 0 };
    return all[userId];
  }

  #needsMembership(userId: number, card: CardSnapshot): boolean {
    const page = { ...this.#desk.book.of(userId).page, ...card.page };
    return !this.#desk.members.isMember(userId) && freeStyle({ ...card, page }).replaced.length > 0;
  }

  describe(userId: number) {
    const { backup, original } = this.#of(userId);
    return {
      // Whose answer was lost finds the import here.
      backup: { available: backup !== undefined, import_id: backup?.id ?? 0 },
      original: {
        available: original !== undefined,
        count: original?.count ?? 0,
        needs_membership: original !== undefined && this.#needsMembership(userId, original.card),
      },
    };
  }

  apply(userId: number, pattern: CardPattern, mode: ApplyMode) {
    const { book, history, members } = this.#desk;
    const imports = this.#of(userId);
    const card = book.of(userId);
    const before = snapshotOf(card);
    if (!history.current(userId)) history.add(userId, 'style');
    const downgraded = wear(card, pattern, mode, members.isMember(userId));
    // Put on again after a lost answer it changes nothing, and the way back still leads to the card before.
    if (!imports.backup || !isDeepStrictEqual(snapshotOf(card), before)) {
      imports.backup = { id: ++imports.lastId, card: before };
      imports.original ??= { card: before, count: 0 };
      imports.original.count++;
    }
    return { import_id: imports.lastId, undo_seconds: undoSeconds, downgraded };
  }

  /** Takes off the last style, or the one with that id. It may be off already: a request can arrive twice. */
  undo(userId: number, id?: number): void {
    const imports = this.#of(userId);
    const { backup, original } = imports;
    if (id !== undefined && !backup && id > 0 && id <= imports.lastId) return;
    if (!backup || (id !== undefined && backup.id !== id)) {
      throw new Refusal(409, 'style_not_undoable', '这次套用已经不能撤销。');
    }
    this.#desk.history.bringBack(userId, backup.card, 'style');
    delete imports.backup;
    if (original && --original.count === 0) delete imports.original;
  }

  restoreOriginal(userId: number): void {
    const imports = this.#of(userId);
    if (!imports.original) throw new Refusal(409, 'no_original', '没有可以恢复的原排版。');
    const { card } = imports.original;
    if (this.#needsMembership(userId, card))
      throw membershipRequired('原排版用了会员外观，开通会员后可以恢复。');
    this.#desk.history.bringBack(userId, card, 'style');
    delete imports.original;
    delete imports.backup;
  }
}
