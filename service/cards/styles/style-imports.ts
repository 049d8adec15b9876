import { isDeepStrictEqual } from 'node:util';
import { Refusal, type ServiceContext } from '../../core/area.ts';
import { dropUsers, type HasLeft } from '../../core/leavers.ts';
import { type CardSnapshot, snapshotOf } from '../card-history.ts';
import { membershipRequired } from '../editor/save-page.ts';
import { blockById } from '../saved-card.ts';
import type { CardDesk } from '../shown-card.ts';
import {
  type ApplyMode,
  applyPattern,
  type CardBefore,
  type CardPattern,
  lookOf,
  memberItemsOf,
  undoPattern,
} from './card-pattern.ts';

interface Imports {
  lastId: number;
  /** The card before the last style. */
  backup?: CardBefore & { readonly id: number };
  /** The card before the first style, and how many styles have been applied since. */
  original?: CardBefore & { count: number };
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

  /** Deletes the stored cards of users who have left, and returns them. */
  forget(hasLeft: HasLeft): CardSnapshot[] {
    const left = dropUsers(this.#all, hasLeft).flatMap(({ backup, original }) => [backup, original]);
    return left.flatMap((one) => one?.card ?? []);
  }

  #of(userId: number): Imports {
    const all = this.#all;
    all[userId] ??= { lastId: 0 };
    return all[userId];
  }

  /** Whether restoring this card would bring back looks that the user may only have as a member. */
  #needsMembership(userId: number, { page, looks }: CardSnapshot): boolean {
    const pattern = { page: lookOf(page), motion: looks.motion_bg, blocks: [] };
    return !this.#desk.members.isMember(userId) && memberItemsOf(pattern).appearance.length > 0;
  }

  describe(userId: number) {
    const { backup, original } = this.#of(userId);
    return {
      // After a lost reply the app finds the id of the import here.
      backup: { available: backup !== undefined, import_id: backup?.id ?? 0 },
      original: {
        available: original !== undefined,
        count: original?.count ?? 0,
        needs_membership: original !== undefined && this.#needsMembership(userId, original.card),
      },
    };
  }

  /** The ids of the blocks that were added by styles. */
  addedTo(userId: number): readonly number[] {
    return this.#of(userId).original?.added ?? [];
  }

  apply(userId: number, pattern: CardPattern, mode: ApplyMode) {
    const { book, history, members } = this.#desk;
    const imports = this.#of(userId);
    const card = book.of(userId);
    const [before, { lastId }] = [snapshotOf(card), card];
    history.keepPresent(userId, 'style');
    const downgraded = applyPattern(card, pattern, mode, members.isMember(userId), this.addedTo(userId));
    // Applied again after a lost reply, a style changes nothing: the backup must stay the card before it.
    if (!imports.backup || !isDeepStrictEqual(snapshotOf(card), before)) {
      const ids = card.blocks.map(({ block_id }) => block_id).filter((id) => id > lastId);
      const added = mode === 'structure' ? ids : undefined;
      const gone = before.blocks.map(({ block_id }) => block_id).filter((id) => !blockById(card, id));
      imports.backup = { id: ++imports.lastId, card: before, added, gone };
      imports.original ??= { card: before, count: 0 };
      imports.original.count++;
      if (added) imports.original.added = [...(imports.original.added ?? []), ...added];
    }
    return { import_id: imports.lastId, undo_seconds: undoSeconds, downgraded };
  }

  #undoPattern(userId: number, before: CardBefore): void {
    this.#desk.history.keepPresent(userId, 'style');
    undoPattern(this.#desk.book.of(userId), before);
  }

  /** Takes off the last style, or the one with that id. It may be off already: a request can arrive twice. */
  undo(userId: number, id?: number): void {
    const imports = this.#of(userId);
    const { backup, original } = imports;
    if (id !== undefined && !backup && id > 0 && id <= imports.lastId) return;
    if (!backup || (id !== undefined && backup.id !== id)) {
      throw new Refusal(409, 'style_not_undoable', '这次套用已经不能撤销。');
    }
    this.#undoPattern(userId, backup);
    delete imports.backup;
    if (original && --original.count === 0) delete imports.original;
  }

  restoreOriginal(userId: number): void {
    const imports = this.#of(userId);
    if (!imports.original) throw new Refusal(409, 'no_original', '没有可以恢复的原排版。');
    if (this.#needsMembership(userId, imports.original.card))
      throw membershipRequired('原排版用了会员外观，开通会员后可以恢复。');
    this.#undoPattern(userId, imports.original);
    delete imports.original;
    delete imports.backup;
  }
}
