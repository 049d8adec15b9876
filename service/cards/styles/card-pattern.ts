import { isDeepStrictEqual } from 'node:util';
import type { Json } from '../../core/area.ts';
import { kindOf } from '../block-catalogue.ts';
import type { CardSnapshot } from '../card-history.ts';
import { replaceMemberLooks } from '../member-looks.ts';
import {
  type CardLooks,
  type CardPageSettings,
  emptyCard,
  isFilledIn,
  type SavedBlock,
  type SavedCard,
  visibleBlocks,
} from '../saved-card.ts';
import { arrange, isAlike, placesIn } from './arrange-blocks.ts';

export type ApplyMode = 'appearance' | 'structure';

/** A card's style, for others to take over: its look and kinds of blocks, without texts and pictures. */
export interface CardPattern {
  readonly page: Pick<
    CardPageSettings,
    'layout' | 'background' | 'text_color' | 'card_opacity' | 'page_style'
  >;
  readonly motion: CardLooks['motion_bg'];
  readonly blocks: readonly Pick<SavedBlock, 'block_type' | 'config'>[];
}

/** The settings of blocks that are a matter of style, not content. */
const styleKeys = new Set(
  (
    'align autoplay bold border_shape border_style caption_pos cols columns corner display_mode divider fold ' +
    'font_size gap height line open_first overlay_pos overlay_shade peek ratio rows scale seam show_dots text_box width'
  ).split(' '),
);

export const styleOf = (config: Json): Json =>
  Object.fromEntries(Object.entries(config).filter(([key]) => styleKeys.has(key)));

/** Picks those of a card's settings that belong to its look. */
export const lookOf = ({
  layout,
  background,
  text_color,
  card_opacity,
  page_style,
}: CardPattern['page']): CardPattern['page'] => ({
  layout,
  background,
  text_color,
  card_opacity,
  page_style,
});

export function patternOf(card: SavedCard): CardPattern {
  const hasPicture = card.page.background.kind === 'image';
  const { motion_bg } = card.looks;
  return structuredClone({
    page: {
      ...lookOf(card.page),
      ...(hasPicture && { background: { kind: 'follow', theme: '' }, text_color: '' }),
    },
    motion: motion_bg === 'video' ? '' : motion_bg,
    blocks: visibleBlocks(card).map(({ block_type, config }) => ({
      block_type,
      config: styleOf(config),
    })),
  });
}

/** The pattern with free looks in place of those for members, and the names of the replaced ones. */
function freePattern(pattern: CardPattern): { pattern: CardPattern; replaced: readonly string[] } {
  const { page, looks } = structuredClone(emptyCard());
  const style = {
    page: { ...page, ...structuredClone(pattern.page) },
    looks: { ...looks, motion_bg: pattern.motion },
  };
  const replaced = replaceMemberLooks(style);
  return { replaced, pattern: { ...pattern, page: lookOf(style.page), motion: style.looks.motion_bg } };
}

const memberBlocksOf = ({ blocks }: CardPattern): string[] =>
  [...new Set(blocks.map(({ block_type }) => kindOf(block_type)))].flatMap((kind) =>
    kind?.member ? [`版块：${kind.label}`] : [],
  );

/** The looks and blocks of a pattern that only members get. */
export const memberItemsOf = (pattern: CardPattern): Record<ApplyMode, readonly string[]> => {
  const { replaced } = freePattern(pattern);
  return { appearance: replaced, structure: [...replaced, ...memberBlocksOf(pattern)] };
};

type PatternBlock = CardPattern['blocks'][number];

/** The blocks with the style settings of their counterparts in the pattern. */
function dress(blocks: readonly SavedBlock[], pattern: CardPattern): SavedBlock[] {
  const { take } = placesIn(pattern.blocks);
  return blocks.map((block) => ({
    ...block,
    config: { ...block.config, ...pattern.blocks[take(block)]?.config },
  }));
}

/** Types whose blocks show something without any input. */
const fillsItself = new Set(['availability', 'works_wall']);

/**
 * Applies a pattern to a card. Gives the names of the looks that were replaced because the user is no member.
 * `added`: the ids of blocks that came with earlier patterns.
 */
export function applyPattern(
  card: SavedCard,
  pattern: CardPattern,
  mode: ApplyMode,
  isMember: boolean,
  added: readonly number[],
): readonly string[] {
  const worn = isMember ? pattern : freePattern(pattern).pattern;
  card.page = { ...card.page, ...structuredClone(worn.page) };
  card.looks = { ...card.looks, motion_bg: worn.motion };
  const add = ({ block_type, config: style }: PatternBlock): SavedBlock[] => {
    const kind = kindOf(block_type);
    if (!kind || (kind.member && !isMember)) return [];
    const { align } = card.page.header;
    const config = { ...structuredClone(kind.config), ...(block_type === 'section' && { align }), ...style };
    // Visitors see it as soon as its owner has filled it in.
    return [{ block_id: ++card.lastId, block_type, config, content: {}, enabled: true, pictures: [] }];
  };
  const isFrame = (block: SavedBlock) =>
    added.includes(block.block_id) && !fillsItself.has(block.block_type) && isUntouched(block);
  const blocks = mode === 'structure' ? arrange(card.blocks, worn.blocks, add, isFrame) : card.blocks;
  card.blocks = dress(blocks, worn);
  return isMember ? [] : memberItemsOf(pattern)[mode];
}

/** Nobody has put anything into it since it was added. */
function isUntouched({ block_type, config, content, pictures }: SavedBlock): boolean {
  const isEmpty = (value: unknown) =>
    Array.isArray(value) ? !value.some(isFilledIn) : value === null || value === '';
  const wordsOf = (settings: Json = {}) =>
    Object.fromEntries(
      Object.entries(settings).filter(([key, value]) => !styleKeys.has(key) && !isEmpty(value)),
    );
  const isBare = pictures.length === 0 && Object.keys(content).length === 0;
  return isBare && isDeepStrictEqual(wordsOf(config), wordsOf(kindOf(block_type)?.config));
}

/** Blocks added since stay below the block above them, or at the end; `back` return to their old places. */
function inFormerOrder(
  blocks: readonly SavedBlock[],
  former: readonly SavedBlock[],
  back: readonly SavedBlock[],
): SavedBlock[] {
  const places = new Map(former.map(({ block_id }, place) => [block_id, place]));
  const end = blocks.findLastIndex(({ block_id }) => places.has(block_id)) + 1;
  let above = -1;
  const placed = blocks.slice(0, end).map((block) => {
    above = places.get(block.block_id) ?? above;
    return { block, place: above };
  });
  placed.push(...back.map((block) => ({ block, place: places.get(block.block_id) ?? end })));
  return [...placed.sort((a, b) => a.place - b.place).map(({ block }) => block), ...blocks.slice(end)];
}

/** A card before a style was put on it. */
export interface CardBefore {
  readonly card: CardSnapshot;
  /** The ids of blocks that came with the style; `undefined` when only the appearance was changed. */
  added?: readonly number[];
  /** The ids of blocks that were removed with it: empty ones from an earlier style. */
  readonly gone?: readonly number[];
}

/** Undoes a style: the former looks return, while texts, pictures and hidden blocks stay as they are now. */
export function undoPattern(card: SavedCard, { card: before, added, gone = [] }: CardBefore): void {
  card.page = { ...card.page, ...structuredClone(lookOf(before.page)) };
  card.looks = { ...card.looks, motion_bg: before.looks.motion_bg };
  const blocks = card.blocks.map((block) => {
    const former = before.blocks.find(({ block_id }) => block_id === block.block_id);
    if (!former || !isAlike(former, block)) return block;
    const words = Object.entries(block.config).filter(([key]) => !styleKeys.has(key));
    return { ...block, config: { ...Object.fromEntries(words), ...styleOf(former.config) } };
  });
  card.blocks = added
    ? inFormerOrder(
        blocks.filter((block) => !added.includes(block.block_id) || !isUntouched(block)),
        before.blocks,
        structuredClone(before.blocks.filter(({ block_id }) => gone.includes(block_id))),
      )
    : blocks;
}
