/*
 * Holds the icon for each type of block, either one shared with the rest of the app or one drawn
 * by commands given here. Other code gets at the table only through `blockTypeIcon`, which has an
 * icon for unknown types too.
 */
import { type IconCommands, icons } from '../../../ui/look/icons.tsx';
import { byBlockType } from '../../model/block-type.ts';

const blockTypeIcons = byBlockType<IconCommands>({
  link: icons.link,
  copy_text: icons.copy,
  product: ['p:M5 8h14l1 12H4z', 'p:M8.5 10.5V7a3.5 3.5 0 0 1 7 0v3.5'],
  price_list: ['p:m6 4 6 8 6-8M12 12v8M7 12.5h10M7 16.5h10'],
  text: ['p:M5 8V5h14v3M12 5v14M9 19h6'],
  faq: icons.help,
  schedule: ['r:4,5,16,15,2', 'p:M4 10h16M9 3v4M15 3v4M8 13.5h8M8 16.5h5'],
  availability: ['r:4,5,16,15,2', 'p:M4 10h16M9 3v4M15 3v4M8.5 14.8l2.3 2.2 4.5-4.3'],
  section: icons.star,
  notice: icons.document,
  image: icons.image,
  image_row3: ['r:3,5,18,14,2', 'p:M9 5v14M15 5v14'],
  image_grid: icons.grid,
  image_slider: ['r:7,5,10,14,1.5', 'p:M4 7.5v9M20 7.5v9'],
  image_split: ['r:4,4,16,16,1.5', 'p:M12 4v16M4 12h16'],
  works_wall: ['r:4,4,7,9,1.5', 'r:13,4,7,5,1.5', 'r:4,15,7,5,1.5', 'r:13,11,7,9,1.5'],
  video: icons.play,
  music: ['p:M9.5 17.5V5l9-2v12', 'c:7,17.5,2.5', 'c:16,15,2.5'],
  divider: ['p:M4 12h16'],
  spacer: ['p:m8 8 4-4 4 4M8 16l4 4 4-4'],
  page_break: ['p:M6 9V3h8l4 4v2M6 15v6h12v-6M3 12h3M9 12h2M13 12h2M18 12h3'],
});

/**
 * Takes any text, because the types come from the catalog: one that the table lacks gets
 * `icons.add`, so callers can draw the result without checking it.
 */
export const blockTypeIcon = (type: string): IconCommands => blockTypeIcons.get(type) ?? icons.add;
