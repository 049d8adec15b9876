import { shownStates } from '../../src/card/model/open-days.ts';
import { isLong } from '../../src/images/pixels/size-limit.ts';
import { addDays, addMonths, monthStart, weekday } from '../../src/values/days.ts';
import type { Json } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import { textOf, trimmed } from '../core/values.ts';
import { pictureUrl } from '../samples/pictures.ts';
import type { Work } from '../works/work.ts';
import { contactOf, linkAddressOf, openAddressIn } from './addresses.ts';
import { appearancesOf } from './appearances.ts';
import { linesOf } from './block-lines.ts';
import { platforms } from './platforms.ts';
import { type CardPicture, itemsOf, pictureTextsOf, type SavedBlock } from './saved-card.ts';

/** A block as visitors see it. */
export interface ShownBlock extends Json {
  readonly id: number;
  readonly type: string;
  readonly config: Json;
}
/** What a card shows from other areas of the service, such as works and open days. */
export interface CardSources {
  readonly ownerName: string;
  readonly isOwner: boolean;
  readonly today: string;
  /** Public works of the owner, the newest first. */
  readonly works: readonly Work[];
  /** The works in one of the owner's queues. */
  readonly worksInQueue: (id: number) => readonly Work[];
  readonly isAvailable: (picture: CardPicture) => boolean;
  /** The picture's width divided by its height, if that is known. */
  readonly ratioOf: (picture: CardPicture) => number | undefined;
  /** Whether the caller may see the picture: visitors have to wait for its review. */
  readonly isOpen: (picture: CardPicture) => boolean;
  /** The booking states of days, from the owner's ledger. */
  readonly openDays: (first: string, last: string) => ReadonlyMap<string, number>;
}

export const platformOf = (config: Json) => {
  const code = textOf(config.platform);
  const unknown = { code, label: code || '自定义链接', accent: '#64748B', isContact: false };
  return platforms.find((one) => one.code === code) ?? unknown;
};

/** Whether it is one of the round platform icons under the owner's name. */
export const isSocial = ({ block_type, config }: Pick<SavedBlock, 'block_type' | 'config'>): boolean =>
  block_type === 'link' && config.display_mode === 'icon';

/** A contact that visitors get only when they ask for it; none for any other block. */
export function hiddenContactOf({
  block_type,
  config,
}: SavedBlock): { copy: string; sub: string } | undefined {
  if (block_type === 'copy_text' && config.contact_locked === true) {
    return { copy: trimmed(config.text), sub: textOf(config.label) };
  }
  if (block_type !== 'link' || !platformOf(config).isContact) return undefined;
  const contact = contactOf(config);
  return { copy: contact, sub: contact };
}

const mediaPath = (owner: string, id: number) => `/u/${encodeURIComponent(owner)}/media/${id}`;

/** The address of one of several pictures. It stays valid when others are deleted. */
export const picturePath = (
  owner: string,
  { block_id, pictures }: SavedBlock,
  picture: CardPicture,
): string => `${mediaPath(owner, block_id)}/${picture.id ?? pictures.indexOf(picture)}`;

/** Turns the settings that the editor has saved into those that visitors get. */
type Show = (block: SavedBlock, sources: CardSources) => Json;

const showLink: Show = (block, { isOwner }) => {
  const { platform, display_mode, account, label, description } = block.config;
  const { label: platform_label, accent, isContact } = platformOf(block.config);
  const head = { platform, platform_label, accent, label, description, display_mode };
  const href = isContact ? '' : linkAddressOf(block.config);
  if (href) return { ...head, link_kind: 'link', href, web_url: href, resolved_account: account };
  if (isContact && !isOwner) return { ...head, link_kind: 'copy', contact_locked: true };
  // Without an address there is still the account to copy.
  const contact = contactOf(block.config);
  return { ...head, link_kind: 'copy', copy_value: contact, resolved_account: contact };
};

const showCopyText: Show = ({ config }, { isOwner }) =>
  config.contact_locked === true && !isOwner
    ? { label: config.label, contact_locked: true }
    : { label: config.label, text: trimmed(config.text) };

const showSchedule: Show = (block) => ({
  ...block.config,
  items: appearancesOf(block).map(({ id, item, day }) =>
    day === '' ? item : { ...item, date: day, ics_id: id },
  ),
});

const showAvailability: Show = ({ config }, { today, openDays }) => {
  const count = Math.min(Math.max(wholeOf(config.months) ?? 2, 1), 3);
  const cal = Array.from({ length: count }, (_, index) => {
    const first = addMonths(monthStart(today), index);
    const last = addDays(addMonths(first, 1), -1);
    const states = openDays(first, last);
    return {
      label: `${Number(first.slice(0, 4))}年${Number(first.slice(5, 7))}月`,
      // Weeks begin on Sunday, as on the page of the open days.
      lead: weekday(first) % 7,
      cells: Array.from({ length: Number(last.slice(8)) }, (_, date) => {
        const day = addDays(first, date);
        return { key: shownStates.get(states.get(day) ?? 0)?.key ?? '', d: date + 1, past: day < today };
      }),
    };
  });
  return { cal };
};

function worksOnWall({ config }: SavedBlock, { works, worksInQueue }: CardSources): readonly Work[] {
  const tag = wholeOf(config.tag_id);
  if (config.filter === 'tag') return works.filter(({ tags }) => tag !== undefined && tags.includes(tag));
  return config.filter === 'queue' ? worksInQueue(wholeOf(config.queue_id) ?? 0) : works;
}

const showWorks: Show = (block, sources) => {
  const { config } = block;
  const rows = Math.min(Math.max(wholeOf(config.rows) ?? 2, 1), 3);
  return {
    ...config,
    works: worksOnWall(block, sources)
      .slice(0, rows * 4)
      .map(({ id, picture }) => ({
        thumb_url: pictureUrl(picture.id, isLong(picture) ? 'high' : 'thumb'),
        href: `/artwork/${id}`,
      })),
  };
};

const showPicture: Show = ({ config, pictures: [picture] }, { isAvailable, ratioOf }) => ({
  ...config,
  own_ratio: picture && ratioOf(picture),
  link_url: openAddressIn(config.link_url),
  has_image: picture !== undefined,
  unavailable: picture !== undefined && !isAvailable(picture),
});

/** Whether the picture is shown so large that the standard size of works would be blurred. */
export function isShownLarge(block: SavedBlock, picture: CardPicture, { ratioOf }: CardSources): boolean {
  const { block_type: type, config, pictures } = block;
  const isWide = type === 'image_slider' || config.columns === 1 || pictures.length === 1;
  return isWide || isLong({ width: ratioOf(picture) ?? 1, height: 1 });
}

/** The editor's texts beside each picture, with the picture itself. */
const showPictures: Show = (block, sources) => {
  const { ownerName, isAvailable, isOpen } = sources;
  const texts = pictureTextsOf(block).map((one) => ({ ...one, link_url: openAddressIn(one.link_url) }));
  const images = block.pictures.flatMap((picture, index): Json[] => {
    if (!isOpen(picture)) return [];
    if ('platform' in picture)
      return [{ ...texts[index], accent: platformOf({ platform: picture.platform }).accent }];
    const address = picturePath(ownerName, block, picture);
    const large_url = 'image_id' in picture ? `${address}?size=high` : undefined;
    const image_url = (isShownLarge(block, picture, sources) && large_url) || address;
    return [{ ...texts[index], image_url, large_url, unavailable: !isAvailable(picture) }];
  });
  return { ...block.config, images };
};

const showFilm: Show = ({ config }) => ({ ...config, watch_url: openAddressIn(config.url) });

const showQuestions: Show = (block) => ({
  ...block.config,
  items: itemsOf(block).map(({ title, body }) => ({ q: title, a: body })),
});

const shows: Readonly<Record<string, Show>> = {
  link: showLink,
  copy_text: showCopyText,
  schedule: showSchedule,
  availability: showAvailability,
  works_wall: showWorks,
  image: showPicture,
  image_split: showPicture,
  image_row3: showPictures,
  image_grid: showPictures,
  image_slider: showPictures,
  product: (block, sources) => ({ columns: 2, ...showPictures(block, sources) }),
  video: showFilm,
  music: showFilm,
  faq: showQuestions,
  price_list: (block) => ({ ...block.config, items: itemsOf(block) }),
};

/** A text's body; one that was never formatted has its lines as paragraphs. */
function showText({ config, content }: SavedBlock): Json {
  const body = (content.body as Json | undefined)?.blocks;
  const lines = textOf(config.text).split('\n');
  const doc = Array.isArray(body) ? body : lines.map((text) => ({ type: 'p', runs: [{ text, marks: {} }] }));
  return { title: config.title, doc };
}

/** A block as visitors see it, out of what the editor has saved. */
export function showBlock(block: SavedBlock, sources: CardSources): ShownBlock {
  const { block_id: id, block_type: type, config } = block;
  const width = textOf(config.width) || 'full';
  if (type === 'text') {
    const { title: _title, text: _text, ...look } = config;
    return { id, type, width, config: look, text: showText(block) };
  }
  return { id, type, width, config: shows[type]?.(block, sources) ?? config };
}

const says =
  (...keys: readonly string[]) =>
  ({ config }: SavedBlock): boolean =>
    keys.some((key) => trimmed(config[key]) !== '');
const hasRows = (block: SavedBlock): boolean => itemsOf(block).length > 0;
const heading = says('title', 'subtitle', 'deco_left', 'deco_right');

/** What a block must have for visitors to see something in it; without a line here it needs nothing. */
const contents: Readonly<Record<string, (block: SavedBlock, sources: CardSources) => boolean>> = {
  link: says('url', 'account'),
  copy_text: says('text'),
  text: (block, sources) => linesOf(showBlock(block, sources)).some((line) => line.trim() !== ''),
  section: heading,
  section_title: heading,
  schedule: hasRows,
  price_list: hasRows,
  faq: hasRows,
  video: says('url'),
  music: says('url'),
  works_wall: (block, sources) => worksOnWall(block, sources).length > 0,
};

export const hasContent = (block: SavedBlock, sources: CardSources): boolean =>
  contents[block.block_type]?.(block, sources) ?? true;
