/*
 * Expands a compact table of rows into card templates when the module loads, and describes them as
 * JSON for a choice of looks. A row passes through read, which lays its look over the page of an
 * empty card and turns its block names into blocks with a config. describeTemplates then derives a
 * layout label, a thumbnail and the member items from the finished patterns, so a new row needs no
 * change further down.
 */
import type { Json } from '../../core/area.ts';
import { kindOf } from '../block-catalogue.ts';
import { cardLayouts, themeOf } from '../looks.ts';
import { type CardPageSettings, emptyCard } from '../saved-card.ts';
import { type CardPattern, lookOf, memberItemsOf, styleOf } from './card-pattern.ts';

export interface CardTemplate {
  readonly id: string;
  readonly name: string;
  readonly tags: readonly string[];
  readonly pattern: CardPattern;
}

/**
 * Tags and blocks are lists in one string, parted by exactly one space because read splits on
 * that. The order of the blocks is their order on the card.
 */
type Row = readonly [
  id: string,
  name: string,
  tags: string,
  look: Partial<CardPageSettings> & { readonly motion?: CardPattern['motion'] },
  blocks: string,
];

const tags = [
  { code: 'photo', label: '摄影' },
  { code: 'cosplay', label: 'Cosplay' },
  { code: 'makeup', label: '妆造后期' },
  { code: 'simple', label: '简洁' },
];

const theme = (id: string) => ({ background: { kind: 'theme', theme: id } as const });
/**
 * The colours are spread evenly: two stand at 0 and 100, three at 0, 50 and 100. It takes at least
 * two, since the position is divided by their number less one.
 */
const gradient = (angle: number, ...colors: string[]) => ({
  background: { kind: 'gradient', theme: 'dawn' } as const,
  page_style: {
    background: {
      type: 'gradient',
      gradient: {
        angle,
        stops: colors.map((color, index) => ({ color, pos: (index * 100) / (colors.length - 1) })),
      },
    },
  },
});

const rows: readonly Row[] = [
  ['morning', '晨光名片', 'photo simple', {}, 'link section price_list section works_wall faq'],
  [
    'booking',
    '接单主页',
    'photo makeup',
    gradient(160, '#E3F2FD', '#FCE4EC'),
    'availability section price_list section schedule faq link',
  ],
  [
    'gallery',
    '素纸作品集',
    'photo simple',
    { layout: 'portfolio' },
    'section image_grid section works_wall link',
  ],
  [
    'night',
    '夜色作品集',
    'photo cosplay',
    { layout: 'portfolio', ...theme('night') },
    'section image_slider section image_grid price_list link',
  ],
  [
    'starry',
    '星空',
    'cosplay',
    { ...theme('night'), motion: 'stars' },
    'schedule section works_wall section price_list link',
  ],
  [
    'convention',
    '漫展票根',
    'cosplay',
    { layout: 'ticket' },
    'link section schedule section price_list section image_grid',
  ],
  ['diary', '拍摄手帐', 'photo', { layout: 'journal' }, 'link section text section price_list section image'],
  [
    'cover',
    '封面人物',
    'photo makeup',
    { layout: 'magazine' },
    'section text section image_split section price_list link',
  ],
  ['wall', '拍立得墙', 'photo cosplay', { layout: 'polaroid' }, 'link section product section price_list'],
];

/**
 * Motion is taken out of the look first, because it belongs to the pattern and not to the page
 * settings. A row without one gets an empty string.
 */
function read([id, name, tagged, { motion = '', ...look }, blocks]: Row): CardTemplate {
  // The spread is shallow: a look with its own page_style, as gradient makes it, replaces that of
  // the empty card as a whole.
  const page = lookOf({ ...emptyCard().page, ...look });
  // Headings keep their side, but in a portfolio all stand left, as its header does.
  const headings = page.layout === 'portfolio' ? { align: 'left' } : {};
  // A section takes its config from the layout of this template, while other blocks start from the
  // catalogue's config for their kind, passed through styleOf.
  const types = blocks.split(' ').map((block_type) => ({
    block_type,
    config: block_type === 'section' ? headings : styleOf(kindOf(block_type)?.config ?? {}),
  }));
  return { id, name, tags: tagged.split(' '), pattern: { page, motion, blocks: types } };
}

export const cardTemplates: readonly CardTemplate[] = rows.map(read);

/** The background as CSS. */
function groundOf({ page }: CardPattern): string {
  // A gradient in the page's own style wins over the layers of the theme. It has an angle and
  // stops but no type, so it is given the type linear below to pass through the same steps.
  const own = (page.page_style.background as Json | undefined)?.gradient as Json | undefined;
  const settings = { ...emptyCard().page, ...page };
  const layers = own ? [{ type: 'linear', ...own }] : themeOf(settings).layers;
  return (layers as Json[])
    .flatMap(({ type, color, angle, stops }) => {
      if (type === 'solid') return [String(color)];
      // Layers of other types add nothing to the thumbnail.
      if (type !== 'linear') return [];
      // For the row "booking" this ends as linear-gradient(160deg, #E3F2FD 0%, #FCE4EC 100%).
      const colors = (stops as Json[]).map(({ color, pos }) => `${color} ${pos}%`);
      return [`linear-gradient(${[`${angle}deg`, ...colors].join(', ')})`];
    })
    .join(', ');
}

export function describeTemplates(): Json {
  const templates = cardTemplates.map(({ id, name, tags, pattern }) => {
    const layout = cardLayouts.find(({ key }) => key === pattern.page.layout);
    // The theme decides the ink of the thumbnail: light on a dark theme, dark otherwise.
    const isDark = themeOf({ ...emptyCard().page, ...pattern.page }).dark;
    const member_items = memberItemsOf(pattern);
    return {
      id,
      name,
      layout: layout?.key,
      layout_label: layout?.label,
      member: member_items.appearance.length > 0,
      thumb: { bg: groundOf(pattern), ink: isDark ? '#F8FAFC' : '#24212A' },
      tags,
      member_items,
    };
  });
  return { templates, tags };
}
