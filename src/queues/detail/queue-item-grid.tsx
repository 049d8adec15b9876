/*
 * Lays a queue's pictures out in masonry columns. The measured width gives the number of columns,
 * and the aspect ratios decide which column takes which picture. What is passed around is the
 * picture's index in the given list, so numbers and taps do not depend on the column a tile lands
 * in.
 */
import { useRef } from 'preact/hooks';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { parseHexColorOrInk } from '../../ui/look/colours.ts';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { assignMasonryColumns, columnsIn, tileRatio } from '../../ui/pictures/masonry-columns.ts';
import { useWidth } from '../../ui/pictures/masonry-image-grid.tsx';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import { HiddenPicture } from '../hidden-picture.tsx';
import type { QueueItem } from '../reference-queue.ts';
import css from './queue-item-grid.module.css';

const mostTags = 6;

interface QueueItemGridProps {
  readonly items: readonly QueueItem[];
  /** Given the item's place in the list. */
  readonly onTap: (index: number) => void;
}

/**
 * Used both for sharing out the columns and for the tile's own box, so that the heights reckoned
 * with are those drawn.
 */
const ratioOf = ({ aspectRatio }: QueueItem) => tileRatio(aspectRatio);

/** The pictures of a queue in columns, numbered, with their tags below them. */
export function QueueItemGrid({ items, onTap }: QueueItemGridProps) {
  const grid = useRef<HTMLDivElement>(null);
  const columns = columnsIn(useWidth(grid), 2);
  // Each column is a list of indexes into items. With columns [0, 2] and [1], the first shows
  // numbers 1 and 3, and a tap on number 3 reports index 2.
  return (
    <div ref={grid} class={css.columns}>
      {assignMasonryColumns(items.map(ratioOf), columns).map((indexes, column) => (
        <div key={column} class={css.column}>
          {indexes.map((index) => (
            <QueueItemTile key={index} item={items[index]!} number={index + 1} onTap={() => onTap(index)} />
          ))}
        </div>
      ))}
    </div>
  );
}

function QueueItemTile({ item, number, onTap }: { item: QueueItem; number: number; onTap: () => void }) {
  // Further tags are left out without a hint. With no tags the whole tag row is dropped.
  const tags = item.tags.slice(0, mostTags);
  // The box has its aspect ratio before the image is mounted, so the layout holds while the gate
  // keeps distant images back. A hidden picture never mounts its image.
  return (
    <Pressable class={css.tile!} testId={`rq-item-${item.id}`} onTap={onTap}>
      <span class={css.picture} style={{ aspectRatio: ratioOf(item) }}>
        {item.isHidden ? (
          <HiddenPicture />
        ) : (
          <NearViewportGate>
            {(isNear) => isNear && <MediaImageView link={item.thumbUrl} width="100%" height="100%" />}
          </NearViewportGate>
        )}
        <span class={css.number}>{number}</span>
        {item.hasLighting && <span class={css.lighting}>灯位图</span>}
      </span>
      {tags.length > 0 && (
        <span class={css.tags}>
          {tags.map(({ name, colour }, index) => (
            <span key={index} class={css.tag} style={{ background: parseHexColorOrInk(colour) }}>
              {name}
            </span>
          ))}
        </span>
      )}
    </Pressable>
  );
}
