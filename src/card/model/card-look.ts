/** What a card's texts and boxes are painted with. */
export interface CardColours {
  readonly textColour: string;
  /** For less important texts. */
  readonly fadedColour: string;
  /** The ground of boxed blocks, and how much of it is seen: 0 to 1. */
  readonly surfaceColour: string;
  readonly surfaceOpacity: number;
  readonly outlineColour?: string;
  readonly buttonColour: string;
  readonly buttonTextColour: string;
}

/** All that tells one look from another, but for the pages in its own folder. */
export interface CardLook {
  readonly key: string;
  readonly name: string;
  /** The look's own colours, which replace the card's settings. Without them those settings count. */
  readonly colours?: CardColours;
  readonly cornerRadius: number;
  /** A sharp shadow in the outline's colour in place of the soft one. */
  readonly hasHardShadow: boolean;
  readonly isHandwritten: boolean;
  /** The display fonts that its cards need. */
  readonly fonts: readonly string[];
  /** The titles of sections. Without `fonts` they have the font of the texts. */
  readonly titles: {
    readonly size: number;
    readonly fonts?: readonly string[];
    readonly letterSpacing?: number;
  };
  /** A portfolio is wider, begins with pictures and has a tab for each section. */
  readonly scrollsAs: 'list' | 'portfolio';
  /** What lies around blocks of texts. */
  readonly box: 'soft' | 'lined' | 'note' | 'none';
  readonly links: 'boxed' | 'plain';
  /** The columns of picture grids, whatever the owner has chosen. */
  readonly gridColumns?: number;
  /** Single pictures are prints with a white edge, which lean to this side. */
  readonly printsLean?: 'left' | 'right';
  /** The dots that stand for the pages: white on all pages, on the first alone, or on a dark card. */
  readonly dots: { readonly shape: 'round' | 'dash'; readonly white: 'always' | 'first' | 'dark' };
  /** The pill that tells how the pages turn. `bottom` is its distance from the lower edge, in pixels. */
  readonly hint: { readonly background: string; readonly colour: string; readonly bottom: number };
  /** How long the parts of a card take to fly in, and what its first page does besides. */
  readonly entrance: { readonly ms: number; readonly firstPage?: 'stamped' | 'uncovered' };
  /** Its owner edits the pages as they are, not all blocks below each other. */
  readonly isEditedByPage: boolean;
  readonly miniature: { readonly background: string; readonly band: string; readonly paper: string };
}

export const handwritingFonts = ['lxgw_wenkai', 'klee_one'] as const;

/** What a look is unless it says otherwise. */
const usual = {
  hasHardShadow: false,
  isHandwritten: false,
  fonts: [],
  titles: { size: 17 },
  scrollsAs: 'list',
  box: 'soft',
  links: 'boxed',
  dots: { shape: 'round', white: 'dark' },
  hint: { background: '#24212A', colour: '#FFFFFF', bottom: 30 },
  entrance: { ms: 1500 },
  isEditedByPage: false,
  miniature: { background: '#EEF2FF', band: '#E9D5FF', paper: '#FFFFFF' },
} as const;

const handwritten = {
  isHandwritten: true,
  fonts: [...handwritingFonts, 'playfair'],
  titles: { size: 26 },
} as const;

const classic: CardLook = { ...usual, key: 'classic', name: '经典', cornerRadius: 16, hasHardShadow: true };

const magazineFonts = ['playfair', 'noto_serif_sc'];

const looks: readonly CardLook[] = [
  classic,
  { ...usual, key: 'portfolio', name: '作品集', cornerRadius: 14, scrollsAs: 'portfolio' },
  {
    ...usual,
    key: 'ticket',
    name: '票根',
    colours: {
      textColour: '#2B1F66',
      fadedColour: '#5A4F8A',
      surfaceColour: '#FFFFFF',
      surfaceOpacity: 1,
      outlineColour: '#2B1F66',
      buttonColour: '#2B1F66',
      buttonTextColour: '#F4F0FF',
    },
    cornerRadius: 10,
    fonts: ['noto_serif_sc', 'playfair'],
    titles: { size: 34, fonts: ['noto_serif_sc'] },
    box: 'lined',
    dots: { shape: 'round', white: 'always' },
    hint: { background: '#FD8BA8', colour: '#2B1F66', bottom: 150 },
    entrance: { ms: 1900, firstPage: 'stamped' },
    isEditedByPage: true,
    miniature: { background: '#2B1F66', band: '#FD8BA8', paper: '#F4F0FF' },
  },
  {
    ...usual,
    ...handwritten,
    key: 'journal',
    name: '手帐',
    colours: {
      textColour: '#4A3B28',
      fadedColour: '#7A6A55',
      surfaceColour: '#FFFFFF',
      surfaceOpacity: 0.78,
      buttonColour: '#3B2B1A',
      buttonTextColour: '#FFFBF2',
    },
    cornerRadius: 14,
    printsLean: 'left',
    hint: { background: '#FFE8A3', colour: '#4A3B28', bottom: 44 },
    entrance: { ms: 2000, firstPage: 'uncovered' },
    miniature: { background: '#FFF8EC', band: '#F2B28A', paper: '#FFFBF2' },
  },
  {
    ...usual,
    key: 'magazine',
    name: '杂志',
    colours: {
      textColour: '#24212A',
      fadedColour: '#8B8994',
      surfaceColour: '#FFFFFF',
      surfaceOpacity: 0,
      buttonColour: '#FFFFFF',
      buttonTextColour: '#24212A',
    },
    cornerRadius: 0,
    fonts: magazineFonts,
    titles: { size: 52, fonts: magazineFonts, letterSpacing: -1 },
    box: 'none',
    links: 'plain',
    gridColumns: 3,
    dots: { shape: 'dash', white: 'first' },
    hint: { ...usual.hint, bottom: 380 },
    entrance: { ms: 2100 },
    miniature: { background: '#2A2238', band: '#EDFF4A', paper: '#4A4458' },
  },
  {
    ...usual,
    ...handwritten,
    key: 'polaroid',
    name: '拍立得墙',
    colours: {
      textColour: '#3B2F22',
      fadedColour: '#6B5B48',
      surfaceColour: '#FFE883',
      surfaceOpacity: 1,
      buttonColour: '#3B2F22',
      buttonTextColour: '#FFFBF2',
    },
    cornerRadius: 12,
    box: 'note',
    printsLean: 'right',
    hint: { background: '#3B2F22', colour: '#FFFBF2', bottom: 30 },
    entrance: { ms: 2200 },
    miniature: { background: '#F3EEE6', band: '#D7B184', paper: '#FFFFFF' },
  },
];

export const cardLooks: ReadonlyMap<string, CardLook> = new Map(looks.map((look) => [look.key, look]));

/** A look that this version of the app doesn't know is drawn as the classic one. */
export const cardLookOf = (key: string): CardLook => cardLooks.get(key) ?? classic;
