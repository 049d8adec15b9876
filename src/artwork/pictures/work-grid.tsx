import { computed, type ReadonlySignal, useComputed } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { MasonryImageGrid } from '../../ui/pictures/masonry-image-grid.tsx';
import { WorkTileBadges } from '../../ui/pictures/work-tile-badges.tsx';
import type { Work } from '../work.ts';
import css from './work-grid.module.css';
import { WorkImageView } from './work-image.tsx';

interface ImageCardGridProps {
  readonly works: readonly Work[];
  readonly onOpen: (index: number) => void;
  /** Without `onLike` the tiles have no hearts. */
  readonly onLike?: (work: Work) => void;
  /** What the screen adds to a tile, such as a rank. */
  readonly overlay?: (work: Work, index: number) => ComponentChildren;
  /** The ids of the works picked; while there is a value, every tile shows a mark. */
  readonly selectedIds?: ReadonlySignal<ReadonlySet<string> | undefined>;
  readonly testId?: string;
}

/** Works in columns, each tile following its own work. */
export function ImageCardGrid({ works, onOpen, testId = 'card-grid', ...marks }: ImageCardGridProps) {
  const { selectedIds } = marks;
  return (
    <MasonryImageGrid
      items={works}
      idOf={(work) => work.imageId}
      ratioOf={(work) => (work.takenDown.value ? 0.75 : work.aspectRatio.value)}
      labelOf={(work) => (work.takenDown.value ? '已下架' : work.description)}
      isPickedOf={selectedIds && ((work) => computed(() => selectedIds.value?.has(work.imageId)))}
      columns={2}
      testId={testId}
      onTap={(_, index) => onOpen(index)}
      picture={(work, { width, height }) => <TilePicture work={work} width={width} height={height} />}
      overlay={(work, index) => <TileMarks work={work} index={index} {...marks} />}
    />
  );
}

function TilePicture({ work, width, height }: { work: Work; width: number; height: number }) {
  if (!work.takenDown.value)
    return <WorkImageView work={work} purpose="card" width={width} height={height} />;
  return (
    <span class={css.takenDown} data-testid={`takedown-${work.imageId}`}>
      <span class={css.pill}>已下架</span>
    </span>
  );
}

type TileMarksProps = Pick<ImageCardGridProps, 'onLike' | 'overlay' | 'selectedIds'> & {
  readonly work: Work;
  readonly index: number;
};

function TileMarks({ work, index, onLike, overlay, selectedIds }: TileMarksProps) {
  // Computed for each tile, so that a pick redraws only that one.
  const isPicked = useComputed(() => selectedIds?.value?.has(work.imageId)).value;
  const pickMark = isPicked !== undefined && <PickMark id={work.imageId} isPicked={isPicked} />;
  // Works that were taken down show their mark too: all that are picked may be deleted for good.
  if (work.takenDown.value) return pickMark;
  return (
    <>
      <WorkTileBadges
        imageId={work.imageId}
        hasLighting={work.hasLighting.value}
        isReviewPending={work.reviewPending.value}
        isLiked={work.liked.value}
        onLike={onLike && work.can('can_like') ? () => onLike(work) : undefined}
      />
      {overlay?.(work, index)}
      {pickMark}
    </>
  );
}

const PickMark = ({ id, isPicked }: { id: string; isPicked: boolean }) => (
  <span class={`${css.pick} ${isPicked ? css.picked : ''}`} data-testid={`pick-${id}`} aria-hidden="true">
    {isPicked && <PathIcon commands={icons.check} size={16} strokeWidth={3} />}
  </span>
);
