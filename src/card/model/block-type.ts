/**
 * The kinds of blocks that the service's catalogue offers. After a new one is added here, types name the places
 * that must learn it, also in the service.
 */
export type BlockType =
  | 'link'
  | 'copy_text'
  | 'text'
  | 'faq'
  | 'price_list'
  | 'product'
  | 'schedule'
  | 'availability'
  | 'image'
  | 'image_row3'
  | 'image_grid'
  | 'image_slider'
  | 'image_split'
  | 'works_wall'
  | 'video'
  | 'music'
  | 'section'
  | 'divider'
  | 'spacer'
  | 'page_break';

/** Something for each kind, and maybe for others. A card can have kinds that this version doesn't know. */
export const byBlockType = <T>(
  things: Readonly<Record<BlockType, T>> & Readonly<Record<string, T>>,
): ReadonlyMap<string, T> => new Map(Object.entries(things));
