import { textOf } from '../core/values.ts';
import { kindOf } from './block-catalogue.ts';
import { type CardPicture, itemsOf, reviewOf, type SavedBlock } from './saved-card.ts';
import { fullAddress, platformOf } from './shown-blocks.ts';

interface Circumstances {
  /** In milliseconds. */
  readonly now: number;
  readonly today: string;
  readonly isMember: boolean;
  readonly isAvailable: (picture: CardPicture) => boolean;
}

/** Sites to which no card may lead. */
const blockedHosts = ['phishing.example', 'casino.example'];

/** Whether a card may lead there. */
function isAllowedLink(address: string): boolean {
  if (address === '') return true;
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  if (!['https:', 'http:', 'mailto:'].includes(protocol)) return false;
  return !blockedHosts.some((host) => hostname === host || hostname.endsWith(`.${host}`));
}

const hasEnded = (block: SavedBlock, today: string): boolean => {
  const days = itemsOf(block).map(({ date, end_date }) => textOf(end_date) || textOf(date));
  return block.block_type === 'schedule' && days.length > 0 && days.every((day) => day !== '' && day < today);
};

/** What the editor tells its owner of a block beside its content. */
export function statusOf(block: SavedBlock, { now, today, isMember, isAvailable }: Circumstances) {
  const { block_type: type, config, pictures } = block;
  const reviews = pictures.map((picture) => reviewOf(picture, now));
  const isPlainLink = type === 'link' && !platformOf(config).isContact;
  return {
    review_status:
      reviews.find((one) => one === 'rejected') ?? reviews.find((one) => one === 'pending') ?? '',
    url_blocked: isPlainLink && !isAllowedLink(fullAddress(config.url)),
    member_hidden: !isMember && kindOf(type)?.member === true,
    schedule_state: hasEnded(block, today) ? 'ended' : '',
    unavailable: kindOf(type)?.slots === 1 && !pictures.some(isAvailable),
  };
}
