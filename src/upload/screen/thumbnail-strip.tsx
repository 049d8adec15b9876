import { computed, type ReadonlySignal, useComputed, useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import { isItemInFlight, type UploadQueueItem } from '../queue/upload-item.ts';
import type { BatchUploadState } from './batch-upload-state.ts';
import css from './thumbnail-strip.module.css';

/** So many pictures are drawn in one frame: each one blocks the browser for a moment. */
const picturesAtOnce = 5;
/** As many tiles as fit on a phone's screen. The others are drawn along with their pictures. */
const tilesAtFirst = 8;
/** The distance of the selected tile from the edge of the screen. */
const margin = 16;

/** All pictures of the batch in a row, with a button for more. The selected one stays in sight. */
export function ThumbnailStrip({ screen }: { readonly screen: BatchUploadState }) {
  const strip = useRef<HTMLDivElement>(null);
  const items = screen.queue.items.value;
  const step = useDrawingSteps(Math.ceil(items.length / picturesAtOnce));
  const drawn = useSignal(0);
  useLayoutEffect(() => {
    drawn.value = step * picturesAtOnce;
  }, [step, drawn]);
  // Memoised: of fifty tiles only those that change are redrawn.
  const tiles = useMemo(
    () =>
      items.map((item, index) => (
        <UploadThumbTile key={item.id} screen={screen} item={item} index={index} drawn={drawn} />
      )),
    [items, screen, drawn],
  );
  const index = screen.selected.index.value;
  const shown = Math.max(tilesAtFirst + step * picturesAtOnce, index + 1);
  const coming = tiles.length - shown;
  useEffect(() => {
    const row = strip.current!;
    const { offsetLeft, offsetWidth } = row.children[index] as HTMLElement;
    // Scrolls only the row, and no further than needed: `scrollIntoView` might move the page as well.
    const first = offsetLeft + offsetWidth + margin - row.clientWidth;
    row.scrollLeft = Math.min(Math.max(row.scrollLeft, first), offsetLeft - margin);
  }, [index]);
  return (
    <div ref={strip} class={css.strip}>
      {tiles.slice(0, shown)}
      {coming > 0 && <span class={css.coming} style={{ '--tiles': coming }} />}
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
  /** How many tiles show their pictures by now. */
  readonly drawn: ReadonlySignal<number>;
}

function UploadThumbTile({ screen, item, index, drawn }: ThumbTileProps) {
  const showsPicture = useMemo(() => computed(() => index < drawn.value), [index, drawn]).value;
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
      {showsPicture &&
        (picture ? (
          <LocalPicture picture={picture} rotation={rotationDegrees} />
        ) : (
          <PathIcon commands={icons.image} size={24} />
        ))}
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

/** The progress bar at the lower edge. A view of its own, as it changes many times a second. */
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
