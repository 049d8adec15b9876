import type { Json } from '../core/area.ts';
import { textOf } from '../core/values.ts';

/** A block as visitors see it. */
export interface ShownBlock extends Json {
  readonly id: number;
  readonly type: string;
  readonly config: Json;
}

interface PageItem {
  readonly id: string;
  readonly from?: number;
  readonly to?: number;
}

interface Page {
  readonly role?: string;
  title: string;
  title_en: string;
  readonly cont: boolean;
  readonly items: PageItem[];
}

/** What a look leaves on a page of 402 × 874, and how it draws what stands there. All in pixels. */
interface PageLook {
  readonly width: number;
  /** For the heading and the blocks. */
  readonly room: number;
  /** One line of the heading, and how many characters it has. */
  readonly title: readonly [height: number, characters: number];
  /** Around texts: above and below, and at their sides. */
  readonly box: readonly [high: number, wide: number];
  /** Of single pictures: their white edge, above and below and at their sides. */
  readonly print?: readonly [high: number, wide: number];
  /** Of pictures in a grid, whatever their owner has chosen. */
  readonly gridColumns?: number;
}

const print = [34, 16] as const;
const polaroid: PageLook = { width: 332, room: 816, title: [34, 5], box: [28, 32], print };
const looks: Readonly<Record<string, PageLook>> = {
  ticket: { width: 330, room: 648, title: [36, 4], box: [30, 34] },
  journal: { width: 294, room: 758, title: [34, 4], box: [28, 32], print },
  magazine: { width: 354, room: 752, title: [59, 3], box: [12, 0], gridColumns: 3 },
  polaroid,
};

/** Below each block. */
const gap = 8;
const linkHeight = 64;

interface Cover {
  /** What stands on it beside the owner. */
  readonly takes: (block: ShownBlock) => boolean;
  readonly room: number;
}

/** The looks whose first page shows some of the blocks too. */
const covers: Readonly<Record<string, Cover>> = {
  ticket: { takes: ({ type }) => !['section', 'section_title', 'page_break'].includes(type), room: 260 },
  journal: { takes: ({ type }) => type === 'link', room: 4 * linkHeight },
  polaroid: { takes: ({ type }) => type === 'link', room: 4 * linkHeight },
};

const listOf = (value: unknown): Json[] => (Array.isArray(value) ? value : []);
export const numberOf = (value: unknown, fallback: number): number =>
  typeof value === 'number' && value > 0 ? value : fallback;
export const runsText = (runs: unknown): string =>
  listOf(runs)
    .map(({ text }) => textOf(text))
    .join('');
const sum = (heights: readonly number[]): number => heights.reduce((all, height) => all + height, 0);

/** How high a text is; nothing for an empty one. */
function textHeight(text: unknown, width: number, size: number, lineHeight = 1.4): number {
  const lines = textOf(text).split('\n');
  const rows = lines.map((line) => Math.max(1, Math.ceil([...line].length / Math.floor(width / size))));
  return textOf(text) === '' ? 0 : sum(rows) * size * lineHeight;
}

const shapes: Readonly<Record<string, number>> = { '1:1': 1, '4:5': 5 / 4, '3:4': 4 / 3, '16:9': 9 / 16 };

/** The height of a single picture by its width: its own, unless its owner wants another. */
export function shapeOf({ ratio, own_ratio }: Json): number {
  const chosen = textOf(ratio);
  const isOwn = chosen === '' || chosen === 'original';
  return isOwn ? 1 / numberOf(own_ratio, 4 / 3) : (shapes[chosen] ?? 3 / 4);
}

/** The same for pictures beside each other. */
export const shapeOfRow = ({ ratio }: Json): number => (ratio === '3:4' ? 4 / 3 : 1);

/** How high a block is: what surrounds it, and its entries. Several entries may stand on several pages. */
interface Size {
  readonly around: number;
  readonly entries: readonly number[];
}

const whole = (height: number): Size => ({ around: gap, entries: [height] });

function textSize({ config, text }: ShownBlock, { width, box: [high, wide] }: PageLook): Size {
  const { title, doc } = (text ?? {}) as Json;
  const size = numberOf(config.font_size, 15);
  const rowsOf = ({ type, runs, items }: Json): number => {
    if (type === 'hr') return 17;
    const texts = Array.isArray(items) ? items.map(runsText) : [runsText(runs)];
    return sum(texts.map((one) => textHeight(one, width - wide, size, 1.6) || size * 1.6));
  };
  const head = textOf(title) === '' ? 0 : 6 + textHeight(title, width - wide, size + 2);
  return { around: gap + high + head, entries: listOf(doc).map(rowsOf) };
}

function scheduleSize({ config }: ShownBlock, { width, box: [high, wide] }: PageLook): Size {
  const room = width - wide - 130;
  const entries = listOf(config.items).map(({ event, venue, role, time }) => {
    const notes = [role, time].map((note) => textHeight(note, room, 12));
    return 12 + Math.max(38, textHeight(`${textOf(event)} · ${textOf(venue)}`, room, 14) + sum(notes));
  });
  return { around: gap + high + 24, entries };
}

function monthsSize({ config }: ShownBlock, { width, box: [high, wide] }: PageLook): Size {
  const week = ((width - wide) / 7) * 0.8;
  const entries = listOf(config.cal).map(({ lead, cells }) => {
    return 35 + Math.ceil((numberOf(lead, 0) + listOf(cells).length) / 7) * week;
  });
  return { around: gap + high, entries };
}

/** Pictures in rows, with their words under them. */
function rowHeights(images: readonly Json[], columns: number, width: number, shape = 1): number[] {
  const cell = width / columns;
  const heights = images.map(({ caption, price }) => {
    return cell * shape + Math.min(textHeight(caption, cell, 12, 1.6), 38) + textHeight(price, cell, 12, 1.6);
  });
  return Array.from({ length: Math.ceil(images.length / columns) }, (_, row) =>
    Math.max(...heights.slice(row * columns, (row + 1) * columns)),
  );
}

function sizeOf(block: ShownBlock, look: PageLook): Size {
  const { type, config } = block;
  const {
    width,
    box: [high, wide],
  } = look;
  const items = listOf(config.items);
  const images = listOf(config.images);
  switch (type) {
    // It is the heading of its page.
    case 'section':
    case 'section_title':
      return { around: 0, entries: [0] };
    case 'link':
      return { around: 0, entries: [wide > 0 ? linkHeight : 75] };
    case 'spacer':
      return whole(numberOf(config.height, 32));
    case 'divider':
      return whole(38);
    case 'text':
      return textSize(block, look);
    case 'schedule':
      return scheduleSize(block, look);
    case 'availability':
      return monthsSize(block, look);
    case 'faq': {
      const questions = items.map(({ q }) => 16 + textHeight(q, width - wide - 28, 15));
      return whole(high + (textOf(config.title) === '' ? 0 : 26) + sum(questions));
    }
    case 'price_list': {
      const room = (width - wide) * 0.6;
      const rows = items.map(
        ({ name, note }) => 19 + textHeight(name, room, 15) + textHeight(note, room, 12),
      );
      const footnote = textHeight(config.footnote, width - wide, 12, 1.5);
      return whole(high + sum(rows) + (footnote > 0 ? 8 + footnote : 0));
    }
    case 'image': {
      const [above, beside] = look.print ?? [0, 0];
      const drawn = width * Math.min(numberOf(config.scale, 1), 1) - beside;
      const caption = textOf(config.caption) === '' ? 0 : 6 + textHeight(config.caption, width, 12, 1.6);
      return whole(drawn * shapeOf(config) + above + caption);
    }
    case 'image_slider':
      return whole(width * 0.75 + 12);
    case 'image_row3': {
      const columns = numberOf(config.columns, 3);
      const shown = images.slice(0, columns);
      return whole(sum(rowHeights(shown, shown.length, width, shapeOfRow(config))));
    }
    case 'product': {
      const rows = rowHeights(images, numberOf(config.columns, 2), width, shapeOfRow(config));
      return whole(sum(rows) + 12 * (rows.length - 1));
    }
    case 'image_grid': {
      const columns = look.gridColumns ?? numberOf(config.columns, 3);
      const rows = Math.ceil(images.length / columns);
      return { around: gap, entries: Array(rows).fill(width / columns + 2) };
    }
    case 'image_split':
      return whole((width * numberOf(config.rows, 1)) / numberOf(config.cols, 3));
    case 'works_wall': {
      const columns = look.gridColumns ?? 4;
      return whole(Math.ceil(listOf(config.works).length / columns) * (width / columns));
    }
    default:
      return whole(high + 44);
  }
}

const heightOf = (block: ShownBlock, look: PageLook): number => {
  const { around, entries } = sizeOf(block, look);
  return around + sum(entries);
};

/** What a page without a heading of its own is about. */
function subjectOf({ type }: ShownBlock): readonly [title: string, english: string] {
  if (type === 'price_list' || type === 'product') return ['价目', 'PRICES'];
  if (type === 'link' || type === 'copy_text') return ['联系', 'CONTACT'];
  return type.startsWith('image') || type === 'works_wall' ? ['作品', 'WORKS'] : ['关于', 'ABOUT'];
}

/** The blocks that stand beside the owner on the first page. */
function onCover(blocks: readonly ShownBlock[], layout: string, look: PageLook): ShownBlock[] {
  const { takes, room } = covers[layout] ?? { takes: () => false, room: 0 };
  let left = room;
  const taken: ShownBlock[] = [];
  for (const block of blocks) {
    const height = heightOf(block, look);
    if (takes(block) && height <= left) {
      taken.push(block);
      left -= height;
    } else if (layout === 'ticket') {
      // A ticket only begins there; in the other looks links leave their place for it.
      break;
    }
  }
  return taken;
}

/** Lays the blocks out on pages: each stands on one, and long ones go on over several. */
export function paginate(blocks: readonly ShownBlock[], layout: string): Json[] {
  const look = looks[layout] ?? polaroid;
  const first = onCover(blocks, layout, look);
  const cover = { role: 'cover', title: '', title_en: '', cont: false };
  const pages: Page[] = [{ ...cover, items: first.map(({ id }) => ({ id: String(id) })) }];
  let left = 0;
  /** Nothing but a heading stands on the page: whatever comes next stays with it. */
  let isBare = false;
  let heading: readonly [string, string] | undefined;
  const titlesOf = (block: ShownBlock) => heading ?? subjectOf(block);
  const roomUnder = ([title]: readonly [title: string, ...unknown[]]) => {
    const [line, characters] = look.title;
    return look.room - 28 - Math.max(1, Math.ceil([...title].length / characters)) * line;
  };
  const open = (block: ShownBlock, cont: boolean) => {
    const titles = titlesOf(block);
    pages.push({ title: titles[0], title_en: titles[1], cont, items: [] });
    left = roomUnder(titles);
    isBare = true;
  };
  const put = ({ id }: ShownBlock, height: number, part: Omit<PageItem, 'id'> = {}) => {
    pages.at(-1)?.items.push({ id: String(id), ...part });
    left -= height;
  };

  for (const block of blocks.filter((one) => !first.includes(one))) {
    if (block.type === 'section' || block.type === 'section_title') {
      heading = [textOf(block.config.title), textOf(block.config.subtitle)];
      const page = pages.at(-1);
      if (isBare && page) {
        // Nothing stands under the one before: both share the page, which is found by what fills it.
        [page.title, page.title_en] = heading;
        put(block, gap + textHeight(heading[0], look.width, 24) + textHeight(heading[1], look.width, 12));
        continue;
      }
      open(block, false);
      put(block, 0);
      continue;
    }
    if (block.type === 'page_break') {
      put(block, look.room);
      isBare = false;
      continue;
    }
    const { around, entries } = sizeOf(block, look);
    // One without entries stands somewhere too.
    const count = Math.max(entries.length, 1);
    const total = around + sum(entries);
    const isTorn = total > left && !isBare && left > 0;
    // What the next page has room for is torn only where most of this one would stay empty.
    if (isTorn && total <= roomUnder(titlesOf(block)) && left < look.room / 2) {
      open(block, heading !== undefined);
    }
    for (let from = 0; from < count; ) {
      let to = from;
      let height = around;
      while (to < count && (height + (entries[to] ?? 0) <= left || (isBare && to === from))) {
        height += entries[to++] ?? 0;
      }
      if (to > from) {
        // Without a beginning all of a block is shown, whatever its end.
        const isWhole = to - from === count;
        put(block, height, isWhole ? {} : { from, ...(to < count && { to }) });
        isBare = false;
      }
      if (to < count) open(block, heading !== undefined || to > 0);
      from = to;
    }
  }
  return pages.map((page, index) => ({ index, ...page }));
}
