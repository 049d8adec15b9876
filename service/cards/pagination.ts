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
  readonly title: string;
  readonly title_en: string;
  readonly cont: boolean;
  readonly items: PageItem[];
}

// All heights are pixels of a page of 402 × 874.
const width = 340;
const line = 24;
const linkHeight = 64;
/** What the looks leave for blocks and headings. */
const pageRooms: Readonly<Record<string, number>> = { ticket: 640, journal: 740 };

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

const linesOf = (text: string, perLine = 17) => Math.max(1, Math.ceil([...text].length / perLine));
const listOf = (value: unknown): Json[] => (Array.isArray(value) ? value : []);
const numberOf = (value: unknown, fallback: number) =>
  typeof value === 'number' && value > 0 ? value : fallback;
export const runsText = (runs: unknown): string =>
  listOf(runs)
    .map(({ text }) => textOf(text))
    .join('');

function nodeHeight({ type, runs, items }: Json): number {
  if (type === 'hr') return line;
  const texts = Array.isArray(items) ? items.map(runsText) : [runsText(runs)];
  return texts.reduce((sum, text) => sum + linesOf(text) * line, 4);
}

/** The entries of a block that may stand on several pages; nothing for one that stays whole. */
function entriesOf({ type, config, text }: ShownBlock): number[] | undefined {
  if (type === 'text') return listOf((text as Json | undefined)?.doc).map(nodeHeight);
  if (type === 'schedule') return listOf(config.items).map(() => 66);
  if (type === 'availability') {
    return listOf(config.cal).map((month) => {
      const days = numberOf(month.lead, 0) + listOf(month.cells).length;
      return 36 + Math.ceil(days / 7) * (width / 7) * 0.8;
    });
  }
  if (type !== 'image_grid') return undefined;
  const columns = numberOf(config.columns, 3);
  return Array.from({ length: Math.ceil(listOf(config.images).length / columns) }, () => width / columns);
}

const shapes: Readonly<Record<string, number>> = { '1:1': 1, '4:5': 5 / 4, '3:4': 4 / 3, '16:9': 9 / 16 };

/** The height of a single picture by its width: its own, unless its owner wants another. */
export function shapeOf({ ratio, own_ratio }: Json): number {
  const chosen = textOf(ratio);
  const isOwn = chosen === '' || chosen === 'original';
  return isOwn ? 1 / numberOf(own_ratio, 4 / 3) : (shapes[chosen] ?? 3 / 4);
}

function heightOf(block: ShownBlock): number {
  const { type, config } = block;
  const count = (key: string) => listOf(config[key]).length;
  switch (type) {
    case 'section':
    case 'section_title':
      return 64;
    case 'link':
      return linkHeight;
    case 'spacer':
      return numberOf(config.height, 32);
    case 'divider':
      return 32;
    case 'faq':
      return 40 + count('items') * 44;
    case 'price_list':
      return 40 + count('items') * 52;
    case 'image':
      return width * shapeOf(config) * numberOf(config.scale, 1);
    case 'image_slider':
      return width * 0.75 + 18;
    case 'image_row3':
      return width / 3 + 24;
    case 'product':
      return Math.ceil(count('images') / numberOf(config.columns, 2)) * 220;
    case 'image_split':
      return (width * numberOf(config.rows, 1)) / numberOf(config.cols, 3);
    case 'works_wall':
      return Math.ceil(count('works') / 4) * (width / 4);
    default:
      return (entriesOf(block) ?? [64]).reduce((sum, height) => sum + height, 24);
  }
}

/** What a page without a heading of its own is about. */
function subjectOf({ type }: ShownBlock): readonly [title: string, english: string] {
  if (type === 'price_list' || type === 'product') return ['价目', 'PRICES'];
  if (type === 'link' || type === 'copy_text') return ['联系', 'CONTACT'];
  return type.startsWith('image') || type === 'works_wall' ? ['作品', 'WORKS'] : ['关于', 'ABOUT'];
}

/** The blocks that stand beside the owner on the first page. */
function onCover(blocks: readonly ShownBlock[], layout: string): ShownBlock[] {
  const { takes, room } = covers[layout] ?? { takes: () => false, room: 0 };
  let left = room;
  const taken: ShownBlock[] = [];
  for (const block of blocks) {
    if (takes(block) && heightOf(block) <= left) {
      taken.push(block);
      left -= heightOf(block);
    } else if (layout === 'ticket') {
      // A ticket only begins there; in the other looks links leave their place for it.
      break;
    }
  }
  return taken;
}

/** Lays the blocks out on pages: each stands on one, and long ones go on over several. */
export function paginate(blocks: readonly ShownBlock[], layout: string): Json[] {
  const first = onCover(blocks, layout);
  const pageRoom = pageRooms[layout] ?? 560;
  const cover = { role: 'cover', title: '', title_en: '', cont: false };
  const pages: Page[] = [{ ...cover, items: first.map(({ id }) => ({ id: String(id) })) }];
  let left = 0;
  /** Nothing but a heading stands on the page: whatever comes next stays with it. */
  let isBare = false;
  let heading: readonly [string, string] | undefined;
  const open = (block: ShownBlock, cont: boolean) => {
    const [title, title_en] = heading ?? subjectOf(block);
    pages.push({ title, title_en, cont, items: [] });
    left = pageRoom;
    isBare = true;
  };
  const put = ({ id }: ShownBlock, height: number, part: Omit<PageItem, 'id'> = {}) => {
    pages.at(-1)?.items.push({ id: String(id), ...part });
    left -= height + 8;
  };

  for (const block of blocks.filter((one) => !first.includes(one))) {
    if (block.type === 'section' || block.type === 'section_title') {
      heading = [textOf(block.config.title), textOf(block.config.subtitle)];
      open(block, false);
      put(block, heightOf(block));
      continue;
    }
    if (block.type === 'page_break') {
      put(block, pageRoom);
      isBare = false;
      continue;
    }
    const parts = entriesOf(block) ?? [];
    const entries = parts.length > 0 ? parts : [heightOf(block)];
    for (let from = 0; from < entries.length; ) {
      let to = from;
      let height = 24;
      while (to < entries.length && (height + entries[to]! <= left || (isBare && to === from))) {
        height += entries[to++]!;
      }
      if (to > from) {
        // Without a beginning all of a block is shown, whatever its end.
        const isWhole = to - from === entries.length;
        put(block, height, isWhole ? {} : { from, ...(to < entries.length && { to }) });
        isBare = false;
      }
      if (to < entries.length) open(block, heading !== undefined || to > 0);
      from = to;
    }
  }
  return pages.map((page, index) => ({ index, ...page }));
}
