import { useComputed } from '@preact/signals';
import { useEffect, useMemo, useRef } from 'preact/hooks';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { useIsNear } from '../../ui/pictures/near-viewport-gate.tsx';
import css from './gallery-grid.module.css';
import type { GalleryPickerState } from './gallery-picker-state.ts';
import { showGalleryPreview } from './gallery-preview.tsx';
import { GalleryThumbnail, screenPixels } from './gallery-thumbnail.tsx';
import { SelectionBadge } from './selection-badge.tsx';

/** In a wide window it is a whole block. */
const columns = 3;
/** The tiles of a block are drawn together: few enough for one frame during a fast scroll. */
const tilesInBlock = 6;
/** The next page loads when less than this is left below the screen. */
const loadAheadPx = 1200;

interface GalleryProps {
  readonly state: GalleryPickerState;
}

export function GalleryGrid({ state }: GalleryProps) {
  const end = useRef<HTMLDivElement>(null);
  const isEndNear = useIsNear(end, { margin: loadAheadPx });
  const assets = state.assets.value;
  // Runs again after each page: after a short one the end may still be in sight.
  useEffect(() => {
    if (isEndNear) void state.loadNextPage();
  }, [state, isEndNear, assets]);
  const blocks = [];
  for (let first = 0; first < assets.length; first += tilesInBlock)
    blocks.push(
      <Block key={first} state={state} first={first} count={Math.min(tilesInBlock, assets.length - first)} />,
    );
  return (
    <ScrollArea testId="gallery-grid">
      {blocks}
      <div ref={end} />
    </ScrollArea>
  );
}

interface BlockProps extends GalleryProps {
  readonly first: number;
  readonly count: number;
}

/** Some rows of tiles. Far from the screen the block is empty, and only keeps their height. */
function Block({ state, first, count }: BlockProps) {
  const box = useRef<HTMLDivElement>(null);
  const isNear = useIsNear(box, { margin: 1000, isNearAtFirst: first === 0 });
  // One observer for the whole block: one for each tile would have the browser compute styles each time.
  const frame = useRef<HTMLDivElement>(null);
  const isSeen = useIsNear(frame, { margin: 100 });
  // Memoised, so that loading another page doesn't redraw the tiles that are there.
  const tiles = useMemo(
    () =>
      Array.from({ length: isNear ? count : 0 }, (_, place) => (
        <GalleryTile key={place} state={state} index={first + place} isSeen={isSeen} />
      )),
    [state, first, count, isNear, isSeen],
  );
  return (
    <div ref={box} class={css.room} style={{ '--rows': Math.ceil(count / columns) }}>
      <div ref={frame} class={css.block}>
        {tiles}
      </div>
    </div>
  );
}

interface TileProps extends GalleryProps {
  readonly index: number;
  readonly isSeen: boolean;
}

function GalleryTile({ state, index, isSeen }: TileProps) {
  const asset = useComputed(() => state.assets.value[index] ?? '').value;
  const number = useComputed(() => state.numberOf(asset)).value;
  const look = number > 0 ? css.chosen : state.isAtLimit.value ? css.barred : '';
  return (
    <div class={`${css.tile} ${look}`} data-testid={`gallery-tile-${asset}`}>
      <Pressable
        class={css.picture!}
        label={number > 0 ? `已选第 ${number} 张` : '图片'}
        testId={`gallery-open-${asset}`}
        onTap={() => showGalleryPreview(state, index)}
      >
        {isSeen && (
          <GalleryThumbnail
            thumbnails={state.thumbnails}
            path={asset}
            size={screenPixels((innerWidth - 4) / columns, 120, 360)}
          />
        )}
      </Pressable>
      <span class={css.badge}>
        <SelectionBadge number={number} testId={`gallery-check-${asset}`} onTap={() => state.toggle(asset)} />
      </span>
    </div>
  );
}
