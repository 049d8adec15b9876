import { addDays, addMonths, monthStart, weekday } from '../../src/state/days.ts';
import type { Json } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import { textOf } from '../core/values.ts';
import { pictureUrl } from '../samples/pictures.ts';
import type { Work } from '../works/work.ts';
import type { ShownBlock } from './pagination.ts';
import { platforms } from './platforms.ts';
import { type CardPicture, itemsOf, pictureTextsOf, type SavedBlock } from './saved-card.ts';

/** What a card shows that other areas keep. */
export interface CardSources {
  readonly ownerName: string;
  readonly isOwner: boolean;
  readonly today: string;
  /** Public works of the owner, the newest first. */
  readonly works: readonly Work[];
  /** The works in one of the owner's queues. */
  readonly worksInQueue: (id: number) => readonly Work[];
  readonly isAvailable: (picture: CardPicture) => boolean;
  /** Whether the caller may see it already. */
  readonly isOpen: (picture: CardPicture) => boolean;
  /** Days with a state, as the ledger has them. */
  readonly openDays: (first: string, last: string) => ReadonlyMap<string, number>;
}

export const platformOf = (config: Json) => {
  const code = textOf(config.platform);
  const unknown = { code, label: code || '自定义链接', accent: '#64748B', isContact: false };
  return platforms.find((one) => one.code === code) ?? unknown;
};

/** Whether it stands among the signs under the owner's name. */
export const isSocial = ({ block_type, config }: Pick<SavedBlock, 'block_type' | 'config'>): boolean =>
  block_type === 'link' && config.display_mode === 'icon';

/** People leave out how a web address begins. */
export function fullAddress(value: unknown): string {
  const address = textOf(value).trim();
  return address === '' || /^[a-z][a-z\d+.-]*:/i.test(address) ? address : `https://${address}`;
}

/** A contact that visitors get only when they ask for it; none for any other block. */
export function hiddenContactOf({
  block_type,
  config,
}: SavedBlock): { copy: string; sub: string } | undefined {
  if (block_type === 'copy_text' && config.contact_locked === true) {
    return { copy: textOf(config.text), sub: textOf(config.label) };
  }
  if (block_type !== 'link' || !platformOf(config).isContact) return undefined;
  return { copy: textOf(config.account), sub: textOf(config.account) };
}

const mediaPath = (owner: string, id: number) => `/u/${encodeURIComponent(owner)}/media/${id}`;

/** Settings under the same keys in both forms. */
type Show = (block: SavedBlock, sources: CardSources) => Json;

const showLink: Show = (block, { isOwner }) => {
  const { platform, display_mode, url, account, label, description } = block.config;
  const { label: platform_label, accent, isContact } = platformOf(block.config);
  const head = { platform, platform_label, accent, label, description, display_mode };
  const href = fullAddress(url);
  if (!isContact) return { ...head, link_kind: 'link', href, web_url: href, resolved_account: account };
  if (!isOwner) return { ...head, link_kind: 'copy', contact_locked: true };
  return { ...head, link_kind: 'copy', copy_value: account, resolved_account: account };
};

const showCopyText: Show = ({ config }, { isOwner }) =>
  config.contact_locked === true && !isOwner
    ? { label: config.label, contact_locked: true }
    : { label: config.label, text: config.text };

const showSchedule: Show = (block) => ({
  ...block.config,
  items: itemsOf(block).map((item, index) => ({ ...item, ics_id: `${block.block_id}-${index}` })),
});

const dayKeys: Readonly<Record<number, string>> = { 1: 'open', 2: 'few', 3: 'full', 4: 'rest' };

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
        return { key: dayKeys[states.get(day) ?? 0] ?? '', d: date + 1, past: day < today };
      }),
    };
  });
  return { cal };
};

const showWorks: Show = ({ config }, { works, worksInQueue }) => {
  const rows = Math.min(Math.max(wholeOf(config.rows) ?? 2, 1), 3);
  const tag = wholeOf(config.tag_id);
  const chosen =
    config.filter === 'tag'
      ? works.filter(({ tags }) => tag !== undefined && tags.includes(tag))
      : config.filter === 'queue'
        ? worksInQueue(wholeOf(config.queue_id) ?? 0)
        : works;
  return {
    ...config,
    works: chosen.slice(0, rows * 4).map(({ id, picture }) => ({
      thumb_url: pictureUrl(picture.id, 'thumb'),
      href: `/artwork/${id}`,
    })),
  };
};

const showPicture: Show = ({ config, pictures: [picture] }, { isAvailable }) => ({
  ...config,
  has_image: picture !== undefined,
  unavailable: picture !== undefined && !isAvailable(picture),
});

/** The editor's texts beside each picture, with the picture itself. Its address stays when others before it go. */
const showPictures: Show = (block, { ownerName, isAvailable, isOpen }) => {
  const texts = pictureTextsOf(block);
  const images = block.pictures.flatMap((picture, index): Json[] => {
    if (!isOpen(picture)) return [];
    if ('platform' in picture)
      return [{ ...texts[index], accent: platformOf({ platform: picture.platform }).accent }];
    const image_url = `${mediaPath(ownerName, block.block_id)}/${picture.id ?? index}`;
    return [{ ...texts[index], image_url, unavailable: !isAvailable(picture) }];
  });
  return { ...block.config, images };
};

const showFilm: Show = ({ config }) => ({ ...config, watch_url: config.url });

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
