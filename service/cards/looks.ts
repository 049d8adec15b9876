/*
 * Lists the layouts, themes, button presets and fonts that a card can have, marks those for
 * members, and finds the theme that a card shows. A layout points to its theme by id, which
 * `themeOf` follows when the card's background has the kind 'follow'. These links are plain
 * strings, so renaming an entry breaks them without a type error. Order counts too: the first
 * theme and the first button preset are what other values fall back to.
 */
import type { Json } from '../core/area.ts';
import type { CardPageSettings } from './saved-card.ts';

interface CardLayout {
  readonly key: string;
  readonly label: string;
  readonly member: boolean;
  /** The id of the background theme that it comes with. */
  readonly theme: string;
  /** How its pages turn; a card without it scrolls. */
  readonly paging?: Json;
}

/**
 * The key 'classic' must stay, and stay free: `replaceMemberLooks` writes it in the place of a
 * member layout. The theme of a free layout has to be free as well, since a background that
 * follows its layout isn't checked there.
 */
export const cardLayouts: readonly CardLayout[] = [
  { key: 'classic', label: '经典', member: false, theme: 'dawn' },
  { key: 'portfolio', label: '作品集', member: false, theme: 'paper' },
  {
    key: 'ticket',
    label: '票根',
    member: true,
    theme: 'lilac',
    paging: { transition: 'tear', axis: 'y', hint: '向上撕开，看下一张' },
  },
  {
    key: 'journal',
    label: '手帐',
    member: true,
    theme: 'kraft',
    paging: { transition: 'flip', axis: 'x', page0: true, hint: '左右滑动翻页' },
  },
  {
    key: 'magazine',
    label: '杂志',
    member: true,
    theme: 'newsprint',
    paging: { transition: 'flip', axis: 'x', hint: '左右滑动翻页' },
  },
  {
    key: 'polaroid',
    label: '拍立得墙',
    member: true,
    theme: 'wall',
    paging: { transition: 'pin', axis: 'y', hint: '向上滑动，看下一张' },
  },
];

interface CardTheme {
  readonly id: string;
  readonly label: string;
  readonly dark: boolean;
  readonly member: boolean;
  readonly layers: readonly Json[];
}

const solid = (color: string): Json => ({ type: 'solid', color });
/**
 * Spreads the colours evenly from 0 to 100: three stand at 0, 50 and 100. It needs at least two,
 * since a single one would divide 0 by 0.
 */
const linear = (angle: number, ...colors: string[]): Json => ({
  type: 'linear',
  angle,
  stops: colors.map((color, index) => ({ color, pos: (index * 100) / (colors.length - 1) })),
});
const dots = (color: string, radius: number, spacing: number): Json => ({
  type: 'dots',
  color,
  radius,
  spacing,
});

export const cardThemes: readonly CardTheme[] = [
  {
    id: 'dawn',
    label: '晨光',
    dark: false,
    member: false,
    layers: [linear(160, '#FFF6E0', '#FDE2E4', '#E4E9FF')],
  },
  {
    id: 'paper',
    label: '素纸',
    dark: false,
    member: false,
    layers: [solid('#F7F5F0'), dots('#E4DFD3', 1.1, 16)],
  },
  { id: 'night', label: '夜色', dark: true, member: false, layers: [linear(180, '#101726', '#2A2150')] },
  {
    id: 'lilac',
    label: '丁香',
    dark: false,
    member: true,
    layers: [solid('#D9D0FF'), dots('#C5B8F7', 1.6, 18)],
  },
  { id: 'kraft', label: '牛皮纸', dark: false, member: true, layers: [solid('#E8D9BF')] },
  { id: 'newsprint', label: '新闻纸', dark: false, member: true, layers: [solid('#E9EAE6')] },
  { id: 'wall', label: '木墙', dark: false, member: true, layers: [linear(180, '#E9DCC6', '#D8C4A4')] },
];

export const buttonPresets = [
  { code: 'soft', label: '柔和', member: false },
  { code: 'solid', label: '实心', member: false },
  { code: 'outline', label: '描边', member: false },
  { code: 'glass', label: '玻璃', member: true },
  { code: 'sticker', label: '贴纸', member: true },
];

/** Fonts that only members may choose. */
export const memberFonts: readonly string[] = ['klee_one', 'lxgw_wenkai'];

/** The theme that a card shows: a chosen one, or the one that belongs to its layout. */
export function themeOf({ layout, background: { kind, theme } }: CardPageSettings): CardTheme {
  const own = cardLayouts.find(({ key }) => key === layout)?.theme;
  // Every kind but 'follow' looks up the saved theme id, even 'image'. A ticket that follows its
  // layout gets 'lilac'; an id that isn't in the list gets the first theme, 'dawn'.
  return cardThemes.find(({ id }) => id === (kind === 'follow' ? own : theme)) ?? cardThemes[0]!;
}
