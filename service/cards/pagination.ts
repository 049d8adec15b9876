import type { Json } from '../core/area.ts';
import { textOf } from '../core/values.ts';
import { type BlockLook, headingHeight, linkHeight, sizeOf, totalOf } from './block-sizes.ts';
import type { ShownBlock } from './shown-blocks.ts';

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

/** The room that a look leaves on a page of 402 × 874 pixels. */
interface PageLook extends BlockLook {
  /** The height for the heading and the blocks. */
  readonly room: number;
  /** The height of a line in the heading, and how many characters fit into it. */
  readonly title: readonly [height: number, characters: number];
}

const print = [34, 16] as const;
const polaroid: PageLook = { width: 332, room: 816, title: [34, 5], box: [28, 32], print };
const looks: Readonly<Record<string, PageLook>> = {
  ticket: { width: 330, room: 648, title: [36, 4], box: [30, 34] },
  journal: { width: 294, room: 758, title: [34, 4], box: [28, 32], print },
  magazine: { width: 354, room: 752, title: [59, 3], box: [12, 0], gridColumns: 3 },
  polaroid,
};

interface Cover {
  /** Which blocks may stand on it beside the owner. */
  readonly takes: (block: ShownBlock) => boolean;
  readonly room: number;
}

/** The looks whose first page shows some of the blocks too. */
const covers: Readonly<Record<string, Cover>> = {
  ticket: { takes: ({ type }) => !['section', 'section_title', 'page_break'].includes(type), room: 260 },
  journal: { takes: ({ type }) => type === 'link', room: 4 * linkHeight },
  polaroid: { takes: ({ type }) => type === 'link', room: 4 * linkHeight },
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
    const height = totalOf(sizeOf(block, look));
    if (takes(block) && height <= left) {
      taken.push(block);
      left -= height;
    } else if (layout === 'ticket') {
      // A ticket takes the card's first blocks in order. The other looks pick links from the whole card.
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
        // Nothing stands under the former heading: both share the page, which gets the title of the new one.
        [page.title, page.title_en] = heading;
        put(block, headingHeight(...heading, look));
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
    const size = sizeOf(block, look);
    const { around, entries } = size;
    // A block without entries needs a place too.
    const count = Math.max(entries.length, 1);
    const total = totalOf(size);
    const isTorn = total > left && !isBare && left > 0;
    // A block that fits onto the next page moves there whole, unless half of this page would stay empty.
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
        // The app shows the whole block when `from` is missing, so each part has it.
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
