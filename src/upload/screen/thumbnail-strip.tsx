import { useComputed } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import { isItemInFlight, type UploadQueueItem } from '../queue/upload-item.ts';
import type { BatchUploadState } from './batch-upload-state.ts';
import css from './thumbnail-strip.module.css';

/** Between the selected tile and the edge of the screen. */
const margin = 16;

/** All pictures of the batch in a row, and the way to more. The selected one stays in sight. */
export function ThumbnailStrip({ screen }: { readonly screen: BatchUploadState }) {
  const strip = useRef<HTMLDivElement>(null);
  const index = screen.selected.index.value;
  useEffect(() => {
    const row = strip.current!;
    const { offsetLeft, offsetWidth } = row.children[index] as HTMLElement;
    // Along the row alone, and no further than it must: the page stays where it is, and the tile under the finger.
    const first = offsetLeft + offsetWidth + margin - row.clientWidth;
    row.scrollLeft = Math.min(Math.max(row.scrollLeft, first), offsetLeft - margin);
  }, [index]);
  return (
    <div ref={strip} class={css.strip}>
      {screen.queue.items.value.map((item, index) => (
        <UploadThumbTile key={item.id} screen={screen} item={item} index={index} />
      ))}
      <Pressable
        class={css.more!}
        label="添加图片"
        testId="upload-add-more"
        onTap={() => void screen.adding.addMore()}
      >
        <PathIcon commands={icons.add} size={24} />
      </Pressable>
    </div>
  );
}

interface ThumbTileProps {
  readonly screen: BatchUploadState;
  readonly item: UploadQueueItem;
  readonly index: number;
}

function UploadThumbTile({ screen, item, index }: ThumbTileProps) {
  const isSelected = useComputed(() => screen.selected.item.value === item).value;
  const { stage, rotationDegrees } = item.now;
  const picture = item.preview.value ?? item.thumbnail.value;
  useEffect(() => void screen.queue.thumbnailOf(item), [item, screen]);
  return (
    <Pressable
      class={`${css.tile} ${isSelected ? css.selected : ''}`}
      label={`第 ${index + 1} 张`}
      isOn={isSelected}
      testId={`upload-thumb-${index}`}
      onTap={() => screen.select(item)}
    >
      {picture ? (
        <LocalPicture picture={picture} rotation={rotationDegrees} />
      ) : (
        <PathIcon commands={icons.image} size={24} />
      )}
      {isItemInFlight(item.now) && <ItemProgress item={item} />}
      {stage === 'done' && (
        <span class={`${css.mark} ${css.done}`}>
          <PathIcon commands={icons.check} size={12} strokeWidth={3} />
        </span>
      )}
      {stage === 'failed' && <span class={`${css.mark} ${css.failed}`}>!</span>}
    </Pressable>
  );
}

/** How far its step is, along the lower edge. On its own, since it changes many times a second. */
export function ItemProgress({ item }: { readonly item: UploadQueueItem }) {
  const share = item.progress.value;
  const isKnown = share > 0 && share < 1;
  return (
    <span class={css.track}>
      <span
        class={`${css.bar} ${isKnown ? '' : css.running}`}
        style={isKnown ? { scale: `${share} 1` } : undefined}
      />
    </span>
  );
}
