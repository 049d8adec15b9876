/*
 * Works out, for one saved block, the marks that tell its owner why visitors may see it
 * differently or not at all. Each mark is derived afresh from the block and the circumstances that
 * the caller passes in.
 */
import { trimmed } from '../core/values.ts';
import { linkAddressOf, openAddressIn } from './addresses.ts';
import { appearancesOf } from './appearances.ts';
import { isForMembers, kindOf } from './block-catalogue.ts';
import { type CardPicture, reviewOf, type SavedBlock } from './saved-card.ts';
import { platformOf } from './shown-blocks.ts';

interface Circumstances {
  /** In milliseconds. */
  readonly now: number;
  /**
   * Compared as text with the last days of appearances, so it needs their form, with year, month
   * and day in this order.
   */
  readonly today: string;
  readonly isMember: boolean;
  readonly isAvailable: (picture: CardPicture) => boolean;
}

/** The text for the address contains none, or one to which no card may lead. */
function isBlocked({ block_type: type, config }: SavedBlock): boolean {
  if (trimmed(config.url) === '') return false;
  // The text of a contact needn't be an address, so it is not blocked.
  if (type === 'link') return !platformOf(config).isContact && linkAddressOf(config) === '';
  return openAddressIn(config.url) === '';
}

/**
 * One appearance without a last day, or with today as the last, keeps the schedule from ending. An
 * empty schedule hasn't ended either; the length is checked because `every` is true for an empty
 * list.
 */
function hasEnded(block: SavedBlock, today: string): boolean {
  const all = block.block_type === 'schedule' ? appearancesOf(block) : [];
  return all.length > 0 && all.every(({ lastDay }) => lastDay !== '' && lastDay < today);
}

/** The state of a block, which the editor shows to its owner. */
export function statusOf(block: SavedBlock, { now, today, isMember, isAvailable }: Circumstances) {
  const { block_type: type, pictures } = block;
  const reviews = pictures.map((picture) => reviewOf(picture, now));
  return {
    review_status:
      reviews.find((one) => one === 'rejected') ?? reviews.find((one) => one === 'pending') ?? '',
    url_blocked: isBlocked(block),
    member_hidden: !isMember && isForMembers(type),
    schedule_state: hasEnded(block, today) ? 'ended' : '',
    unavailable: kindOf(type)?.slots === 1 && !pictures.some(isAvailable),
  };
}
