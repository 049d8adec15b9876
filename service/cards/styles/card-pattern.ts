import type { Json } from '../../core/area.ts';
import { kindOf } from '../block-catalogue.ts';
import { replaceMemberLooks } from '../member-looks.ts';
import {
  type CardLooks,
  type CardPageSettings,
  emptyCard,
  type SavedBlock,
  type SavedCard,
  visibleBlocks,
} from '../saved-card.ts';
import { isSocial } from '../shown-blocks.ts';

export type ApplyMode = 'appearance' | 'structure';

/** What one card can take over from another: how it looks, and nothing that it says or shows. */
export interface CardPattern {
  readonly page: Pick<
    CardPageSettings,
    'layout' | 'background' | 'text_color' | 'card_opacity' | 'page_style'
  >;
  readonly motion: CardLooks['motion_bg'];
  readonly blocks: readonly Pick<SavedBlock, 'block_type' | 'config'>[];
}

/** Settings of blocks that are no content. */
const styleKeys = new Set(
  (
    'align autoplay bold border_shape border_style caption_pos cols columns corner display_mode divider fold ' +
    'font_size gap height line open_first overlay_pos overlay_shade peek ratio rows scale seam show_dots text_box width'
  ).split(' '),
);

export const styleOf = (config: Json): Json =>
  Object.fromEntries(Object.entries(config).filter(([key]) => styleKeys.has(key)));

/** Types that say something before anybody has filled them in. */
const readyTypes = ['availability', 'works_wall', 'divider', 'spacer', 'page_break'];

export function patternOf(card: SavedCard): CardPattern {
  const { layout, background, text_color, card_opacity, page_style } = card.page;
  const hasPicture = background.kind === 'image';
  const { motion_bg } = card.looks;
  return structuredClone({
    page: {
      layout,
      background: hasPicture ? { kind: 'follow', theme: '' } : background,
      text_color: hasPicture ? '' : text_color,
      card_opacity,
      page_style,
    },
    motion: motion_bg === 'video' ? '' : motion_bg,
    blocks: visibleBlocks(card).map(({ block_type, config }) => ({
      block_type,
      config: styleOf(config),
    })),
  });
}

/** The pattern with free looks where it has such for members, and what that replaces. */
function freePattern(pattern: CardPattern): { pattern: CardPattern; replaced: readonly string[] } {
  const { page, looks } = structuredClone(emptyCard());
  const style = {
    page: { ...page, ...structuredClone(pattern.page) },
    looks: { ...looks, motion_bg: pattern.motion },
  };
  const replaced = replaceMemberLooks(style);
  const { layout, background, text_color, card_opacity, page_style } = style.page;
  const free = { layout, background, text_color, card_opacity, page_style };
  return { replaced, pattern: { ...pattern, page: free, motion: style.looks.motion_bg } };
}

const memberBlocksOf = ({ blocks }: CardPattern): string[] =>
  [...new Set(blocks.map(({ block_type }) => kindOf(block_type)))].flatMap((kind) =>
    kind?.member ? [`版块：${kind.label}`] : [],
  );

/** What those without a membership don't get of it. */
export const memberItemsOf = (pattern: CardPattern): Record<ApplyMode, readonly string[]> => {
  const { replaced } = freePattern(pattern);
  return { appearance: replaced, structure: [...replaced, ...memberBlocksOf(pattern)] };
};

const isAlike = (one: Pick<SavedBlock, 'block_type' | 'config'>, other: SavedBlock) =>
  one.block_type === other.block_type && isSocial(one) === isSocial(other);

/** The own blocks in the pattern's order, with those that it has beside them. Nothing of one's own goes. */
function arrange(card: SavedCard, pattern: CardPattern, isMember: boolean): void {
  const own = [...card.blocks];
  const arranged = pattern.blocks.flatMap(({ block_type, config }): SavedBlock[] => {
    const found = own.find((block) => isAlike({ block_type, config }, block));
    if (found) {
      own.splice(own.indexOf(found), 1);
      return [{ ...found, config: { ...found.config, ...config } }];
    }
    const kind = kindOf(block_type);
    if (!kind || (kind.member && !isMember)) return [];
    const merged: Json = { ...structuredClone(kind.config), ...config };
    // Visitors see no empty frames: their owner fills them in first.
    const enabled = readyTypes.includes(block_type);
    return [{ block_id: ++card.lastId, block_type, config: merged, content: {}, enabled, pictures: [] }];
  });
  card.blocks = [...arranged, ...own];
}

/** Puts a pattern onto a card and names what had to be replaced for want of a membership. */
export function wear(
  card: SavedCard,
  pattern: CardPattern,
  mode: ApplyMode,
  isMember: boolean,
): readonly string[] {
  const worn = isMember ? pattern : freePattern(pattern).pattern;
  card.page = { ...card.page, ...structuredClone(worn.page) };
  card.looks = { ...card.looks, motion_bg: worn.motion };
  if (mode === 'structure') arrange(card, worn, isMember);
  else {
    card.blocks = card.blocks.map((block) => {
      const config = worn.blocks.find((one) => isAlike(one, block))?.config;
      return { ...block, config: { ...block.config, ...config } };
    });
  }
  return isMember ? [] : memberItemsOf(pattern)[mode];
}
