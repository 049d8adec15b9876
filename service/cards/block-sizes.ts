import { leadOf, statesIn } from '../../src/card/model/open-days.ts';
import type { Json } from '../core/area.ts';
import { textOf } from '../core/values.ts';
import { runsText } from './block-lines.ts';
import type { ShownBlock } from './shown-blocks.ts';

/** How a look draws blocks. All in pixels. */
export interface BlockLook {
  readonly width: number;
  /** The padding of boxed texts: above and below together, left and right together. */
  readonly box: readonly [high: number, wide: number];
  /** The white edge of single pictures, added up in the same way. */
  readonly print?: readonly [high: number, wide: number];
  /** The columns of picture grids, whatever the owner has chosen. */
  readonly gridColumns?: number;
}

/** Below each block. */
const gap = 8;
export const linkHeight = 64;

const listOf = (value: unknown): Json[] => (Array.isArray(value) ? value : []);
export const numberOf = (value: unknown, fallback: number): number =>
  typeof value === 'number' && value > 0 ? value : fallback;
const sum = (heights: readonly number[]): number => heights.reduce((all, height) => all + height, 0);

/** How high a text is; nothing for an empty one. */
function textHeight(text: unknown, width: number, size: number, lineHeight = 1.4): number {
  const lines = textOf(text).split('\n');
  const rows = lines.map((line) => Math.max(1, Math.ceil([...line].length / Math.floor(width / size))));
  return textOf(text) === '' ? 0 : sum(rows) * size * lineHeight;
}

const shapes: Readonly<Record<string, number>> = { '1:1': 1, '4:5': 5 / 4, '3:4': 4 / 3, '16:9': 9 / 16 };

/** The height of a single picture divided by its width: the owner's choice, or the picture's own. */
export function shapeOf({ ratio, own_ratio }: Json): number {
  const chosen = textOf(ratio);
  const isOwn = chosen === '' || chosen === 'original';
  return isOwn ? 1 / numberOf(own_ratio, 4 / 3) : (shapes[chosen] ?? 3 / 4);
}

/** The same for pictures beside each other. */
export const shapeOfRow = ({ ratio }: Json): number => (ratio === '3:4' ? 4 / 3 : 1);

/** The height of a block: its frame, and each of its entries. A page can end between two entries. */
interface Size {
  readonly around: number;
  readonly entries: readonly number[];
}

const whole = (height: number): Size => ({ around: gap, entries: [height] });

function textSize({ config, text }: ShownBlock, { width, box: [high, wide] }: BlockLook): Size {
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

function scheduleSize({ config }: ShownBlock, { width, box: [high, wide] }: BlockLook): Size {
  const room = width - wide - 130;
  const entries = listOf(config.items).map(({ event, venue, role, time }) => {
    const notes = [role, time].map((note) => textHeight(note, room, 12));
    return 12 + Math.max(38, textHeight(`${textOf(event)} · ${textOf(venue)}`, room, 14) + sum(notes));
  });
  return { around: gap + high + 24, entries };
}

const weekdaysHeight = 18;
const legendHeight = 21;

function monthsSize({ config }: ShownBlock, { width, box: [high, wide] }: BlockLook): Size {
  const week = ((width - wide) / 7) * 0.8;
  const months = listOf(config.cal);
  const entries = months.map((month) => {
    return 35 + weekdaysHeight + Math.ceil((leadOf(month) + listOf(month.cells).length) / 7) * week;
  });
  return { around: gap + high + (statesIn(months).length > 0 ? legendHeight : 0), entries };
}

/** The heights of rows of pictures with their captions. */
function rowHeights(images: readonly Json[], columns: number, width: number, shape = 1): number[] {
  const cell = width / columns;
  const heights = images.map(({ caption, price }) => {
    return cell * shape + Math.min(textHeight(caption, cell, 12, 1.6), 38) + textHeight(price, cell, 12, 1.6);
  });
  return Array.from({ length: Math.ceil(images.length / columns) }, (_, row) =>
    Math.max(...heights.slice(row * columns, (row + 1) * columns)),
  );
}

export function sizeOf(block: ShownBlock, look: BlockLook): Size {
  const { type, config } = block;
  const {
    width,
    box: [high, wide],
  } = look;
  const items = listOf(config.items);
  const images = listOf(config.images);
  switch (type) {
    // A section is the heading of its page, for which `paginate` leaves room.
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
    case 'image_row3':
    case 'product': {
      // Fewer pictures than columns share the whole width.
      const columns = Math.min(numberOf(config.columns, 3), images.length);
      const rows = rowHeights(images, columns, width, shapeOfRow(config));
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

/** How high a whole block is. */
export const totalOf = ({ around, entries }: Size): number => around + sum(entries);

/** The height of a second heading on a page, which stands there like a block. */
export const headingHeight = (title: string, subtitle: string, { width }: BlockLook): number =>
  gap + textHeight(title, width, 24) + textHeight(subtitle, width, 12);
