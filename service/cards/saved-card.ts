import { asJsonMapList } from '../../src/values/json.ts';
import type { Json } from '../core/area.ts';
import { trimmed } from '../core/values.ts';

/** Others see an uploaded picture only after its review. */
interface Reviewed {
  /** When the review ends, in milliseconds. */
  readonly reviewedAt?: number;
  readonly isRejected?: boolean;
}

/** One of the owner's works, a file that was uploaded for the card, or the icon of a platform. */
export type CardPicture = Reviewed & {
  /** Stays the same when pictures before this one are deleted. */
  id?: string;
} & ({ readonly image_id: string } | { readonly file: string } | { readonly platform: string });

export const reviewOf = ({ isRejected, reviewedAt = 0 }: CardPicture, now: number) =>
  isRejected ? 'rejected' : reviewedAt > now ? 'pending' : '';

/** One block as the editor saves it; what visitors see is made from it. */
export interface SavedBlock {
  readonly block_id: number;
  readonly block_type: string;
  config: Json;
  /** The formatted body of a text. */
  content: Json;
  enabled: boolean;
  pictures: CardPicture[];
  /** Of a schedule: the days that its rows named when they were saved. */
  days?: readonly RowDays[];
}

/** The first and the last day of an appearance; both empty when the typed date names no day. */
export type RowDays = readonly [first: string, last: string];

export interface CardBackground {
  /** 'follow': the theme that belongs to the layout. */
  readonly kind: 'follow' | 'theme' | 'gradient' | 'image';
  readonly theme: string;
  readonly picture?: CardPicture;
}

export interface CardPageSettings {
  headline: string;
  bio: string;
  header: Json;
  layout: string;
  card_opacity: number;
  /** Empty: the theme's own. */
  text_color: string;
  visibility: 'public' | 'unlisted' | 'paused';
  share: { title: string; description: string };
  background: CardBackground;
  /** The gradient, fonts and buttons. */
  page_style: Json;
}

export interface CardLooks {
  motion_bg: '' | 'flow' | 'stars' | 'video';
  motion_video_url: string;
  motion_poster_url: string;
  intro_type: '' | 'none' | 'layout' | 'photo' | 'video';
  intro_image_id: string;
  intro_video_url: string;
  intro_duration: number;
  show_brand: boolean;
}

/** A creator's card as the editor saves it. */
export interface SavedCard {
  lastId: number;
  page: CardPageSettings;
  looks: CardLooks;
  blocks: SavedBlock[];
}

export const emptyCard = (): SavedCard => ({
  lastId: 0,
  page: {
    headline: '',
    bio: '',
    header: { tags: [], align: 'center', avatar: { shape: 'circle', size: 'm' } },
    layout: 'classic',
    card_opacity: 0.86,
    text_color: '',
    visibility: 'public',
    share: { title: '', description: '' },
    background: { kind: 'follow', theme: '' },
    page_style: {},
  },
  looks: {
    motion_bg: '',
    motion_video_url: '',
    motion_poster_url: '',
    intro_type: '',
    intro_image_id: '',
    intro_video_url: '',
    intro_duration: 1,
    show_brand: true,
  },
  blocks: [],
});

export const visibleBlocks = (card: SavedCard): SavedBlock[] => card.blocks.filter(({ enabled }) => enabled);

export const isFilledIn = (item: Json): boolean => Object.values(item).some((value) => trimmed(value) !== '');

/** The rows of a list that have been filled in, with their texts trimmed. */
export const itemsOf = ({ config }: SavedBlock): Json[] =>
  asJsonMapList(config.items)
    .filter(isFilledIn)
    .map((item) => Object.fromEntries(Object.entries(item).map(([key, value]) => [key, trimmed(value)])));

/** What the editor has written beside each picture. */
export const pictureTextsOf = ({ config, pictures }: SavedBlock): Json[] => {
  const texts: Json[] = Array.isArray(config.images) ? config.images : [];
  return pictures.map((picture, index) => ({
    ...texts[index],
    id: picture.id,
    ...('platform' in picture && { kind: 'icon', platform: picture.platform }),
  }));
};

export const blockById = (card: SavedCard, id: unknown): SavedBlock | undefined =>
  card.blocks.find(({ block_id }) => block_id === id);

/** The entries of all visible blocks of one type, each with a unique id. */
export const entriesOf = (card: SavedCard, type: string) =>
  visibleBlocks(card)
    .filter(({ block_type }) => block_type === type)
    .flatMap((block) =>
      itemsOf(block).map((item, index) => ({ id: `${block.block_id}-${index}`, block, item })),
    );
