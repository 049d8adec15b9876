import type { ReadonlySignal } from '@preact/signals';
import type { ComponentChildren, RefObject, VNode } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { scrollerOf } from '../touch/scroller-of.ts';
import {
  blocksOf,
  columnsIn,
  placeTiles,
  type TileBlock,
  type TilePlace,
  tileRatio,
} from './masonry-columns.ts';
import css from './masonry-image-grid.module.css';
import { useIsNear } from './near-viewport-gate.tsx';

/** In pixels: tiles are drawn long before their pictures are loaded. */
const blockMargin = 3000;

interface MasonryImageGridProps<Item> {
  readonly items: readonly Item[];
  readonly idOf: (item: Item) => string;
  /** Width by height. */
  readonly ratioOf: (item: Item) => number | undefined;
  /** For screen readers. */
  readonly labelOf?: (item: Item) => string;
  /** For grids in which a tap picks a tile: whether it is picked now; `undefined` while a tap opens it instead. */
  readonly isPickedOf?: (item: Item) => ReadonlySignal<boolean | undefined>;
  /** In a wide window there are more. */
  readonly columns: number;
  readonly onTap: (item: Item, index: number) => void;
  /** Fills the tile. It is rendered only once for each item: whatever changes in it has to follow signals. */
  readonly picture: (item: Item, size: TilePlace) => ComponentChildren;
  /** Lies over the tile, and may hold buttons of its own. */
  readonly overlay?: (item: Item, index: number) => ComponentChildren;
  readonly testId?: string;
}

/**
 * Pictures in columns, each with its own ratio. It stands inside a page that scrolls. Tiles are drawn in
 * blocks, so that a list of thousands costs no more than what is seen of it.
 */
export function MasonryImageGrid<Item>(props: MasonryImageGridProps<Item>) {
  const { items, columns, ratioOf, testId } = props;
  const grid = useRef<HTMLDivElement>(null);
  const width = useWidth(grid);
  const latest = useRef(props);
  latest.current = props;
  const ratios = items.map((item) => tileRatio(ratioOf(item)));
  const places = width > 0 ? placeTiles(ratios, columnsIn(width, columns), width) : [];
  const drawn = useRef<readonly DrawnBlock<Item>[]>([]);
  drawn.current = blocksOf(places).map((block, index) => {
    const held = items.slice(block.first, block.first + block.places.length);
    const before = drawn.current[index];
    if (before && isSameBlock(before, block, held)) return before;
    return {
      block,
      items: held,
      view: <Block key={block.first} block={block} items={held} latest={latest} />,
    };
  });
  useSteadyView(grid, items, places);
  const height = places.reduce((lowest, place) => Math.max(lowest, place.top + place.height), 0);
  return (
    <div ref={grid} class={css.grid} style={{ height: `${height}px` }} data-testid={testId}>
      {drawn.current.map(({ view }) => view)}
    </div>
  );
}

interface DrawnBlock<Item> {
  readonly block: TileBlock;
  readonly items: readonly Item[];
  /** Given the same element again, Preact does not render it: a further page renders only its own tiles. */
  readonly view: VNode;
}

const isSamePlace = (a: TilePlace, b: TilePlace) =>
  a.left === b.left && a.top === b.top && a.width === b.width && a.height === b.height;

const isSameBlock = <Item,>(drawn: DrawnBlock<Item>, block: TileBlock, items: readonly Item[]) =>
  drawn.items.length === items.length &&
  items.every((item, index) => item === drawn.items[index]) &&
  block.places.every((place, index) => isSamePlace(place, drawn.block.places[index]!));

interface BlockProps<Item> {
  readonly block: TileBlock;
  readonly items: readonly Item[];
  readonly latest: RefObject<MasonryImageGridProps<Item>>;
}

/** Far from the screen a block is empty, so that the page's memory does not grow with the list. */
function Block<Item>({ block, items, latest }: BlockProps<Item>) {
  const box = useRef<HTMLDivElement>(null);
  const isNear = useIsNear(box, { margin: blockMargin, isNearAtFirst: true });
  return (
    <div ref={box} class={css.block} style={{ top: `${block.top}px`, height: `${block.height}px` }}>
      {isNear &&
        items.map((item, index) => {
          const place = block.first + index;
          const { top } = block.places[index]!;
          const room = { ...block.places[index]!, top: top - block.top };
          return <Tile key={place} item={item} place={place} room={room} latest={latest} />;
        })}
    </div>
  );
}

interface TileProps<Item> {
  readonly item: Item;
  readonly place: number;
  /** Within its block. */
  readonly room: TilePlace;
  readonly latest: RefObject<MasonryImageGridProps<Item>>;
}

/** The picture and its marks are drawn once the tile is near the screen. */
function Tile<Item>({ item, place, room, latest }: TileProps<Item>) {
  const tile = useRef<HTMLDivElement>(null);
  const isNear = useIsNear(tile);
  const { idOf, isPickedOf, labelOf, overlay, picture } = latest.current!;
  const { left, top, width, height } = room;
  return (
    <div
      ref={tile}
      class={css.tile}
      style={{ left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` }}
    >
      <button
        type="button"
        class={css.open}
        aria-label={labelOf?.(item) || '查看例图'}
        aria-pressed={isPickedOf?.(item)}
        data-testid={`masonry-${idOf(item)}`}
        onClick={() => latest.current!.onTap(item, place)}
      >
        {isNear && picture(item, room)}
      </button>
      {isNear && overlay?.(item, place)}
    </div>
  );
}

/** The width of a grid, in pixels; 0 until it is there. */
export function useWidth(element: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const grid = element.current!;
    // A covered or closed page has no width: its tiles stay where they were.
    const measure = () => grid.clientWidth > 0 && setWidth(grid.clientWidth);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(grid);
    return () => observer.disconnect();
  }, [element]);
  return width;
}

/** What is looked at stays in its place when tiles above it go or the grid gets another width. */
function useSteadyView(
  element: RefObject<HTMLElement | null>,
  items: readonly unknown[],
  places: readonly TilePlace[],
): void {
  const before = useRef({ items, places });
  const former = before.current;
  const isSameWidth = former.places[0]?.width === places[0]?.width;
  const isSteady =
    former.places.length === 0 || (isSameWidth && former.items.every((item, i) => item === items[i]));
  // Measured before the new grid is drawn: when that is shorter, the browser scrolls up by itself.
  const top = isSteady ? 0 : scrolledInto(element.current!);
  useLayoutEffect(() => {
    before.current = { items, places };
    const seen = former.places.findIndex(
      (place, index) => place.top + place.height > top && items.includes(former.items[index]!),
    );
    // While the top of the grid is in sight, nothing above it moves. And some visible tile has to be left.
    if (top <= 0 || seen < 0) return;
    const then = former.places[seen]!;
    const now = places[items.indexOf(former.items[seen]!)];
    if (!now) return;
    // When the screen's edge cuts a tile off, the same part of it stays in sight.
    const cut = top - then.top;
    const wanted = now.top + (cut > 0 ? (cut * now.height) / then.height : cut);
    scrollerOf(element.current!).scrollTop += wanted - scrolledInto(element.current!);
  }, [element, items, places]);
}

/** How much of the grid lies above what is seen. */
const scrolledInto = (grid: HTMLElement) =>
  scrollerOf(grid).getBoundingClientRect().top - grid.getBoundingClientRect().top;
