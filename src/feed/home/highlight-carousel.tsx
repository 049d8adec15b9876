/*
 * Shows large covers one at a time, turned by a timer and by swipes. Both move the index that
 * `useRotation` holds, and the cover, label, link and current dot follow from it. One button spans
 * the picture, so the drag tracker has to tell a tap from the end of a swipe.
 */
import { useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { openArtworkFromList } from '../../artwork/open-artwork.ts';
import { WorkImageView } from '../../artwork/pictures/work-image.tsx';
import { useRotation } from '../../state/use-rotation.ts';
import { useIsSeen } from '../../ui/layers/layers.tsx';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import { AxisDragListener, AxisDragTracker } from '../../ui/touch/drag-tracking.tsx';
import css from './highlight-carousel.module.css';
import type { HighlightSet } from './highlights.ts';
import type { HighlightsState } from './highlights-state.ts';

const everyMs = 6000;
const height = 300;
/** Pixels a millisecond: a slower finger has only touched it. */
const swipeSpeed = 0.2;

/** Large pictures that lead to what people search for. Its room is kept until they are there. */
export function HighlightCarousel({ state }: { state: HighlightsState }) {
  // Undefined sets keep the empty box, while an empty array removes it. `Pictures` therefore gets
  // at least one set and may index into them.
  const sets = state.sets.value;
  if (sets?.length === 0) return null;
  return (
    <div class={css.carousel} data-testid="home-carousel">
      {sets && <NearViewportGate>{(isNear) => <Pictures sets={sets} isNear={isNear} />}</NearViewportGate>}
    </div>
  );
}

function Pictures({ sets, isNear }: { sets: readonly HighlightSet[]; isNear: boolean }) {
  const app = useAppScope();
  // `useIsSeen` stands first because a hook must run on every render; behind `isNear &&` it would
  // be skipped at times.
  const isPlaying = useIsSeen() && isNear;
  const rotation = useRotation(sets, { everyMs, isPlaying, startsAnew: true });
  // Kept in state so that `open` asks the same tracker that the listener feeds, through all
  // renders.
  const [tracker] = useState(() => new AxisDragTracker('horizontal'));
  const count = sets.length;
  // If the sets become fewer, the index may point past the end: 4 becomes 2 with three sets.
  const index = Math.min(rotation.index.value, count - 1);
  const { label, link } = sets[index]!;
  const open = () => {
    // The end of a swipe may still arrive as a click, which must not open anything.
    if (tracker.justEnded) return;
    const covers = sets.map(({ cover }) => cover);
    if (link) app.openRoute(link);
    else openArtworkFromList(app, covers, index);
  };
  const swipe = (speed = 0) => {
    // A negative speed is a finger going left and brings the next picture: -0.5 moves by 1, 0.5 by
    // -1, and 0.1 moves nothing.
    if (Math.abs(speed) >= swipeSpeed) rotation.move(speed < 0 ? 1 : -1);
  };
  return (
    <AxisDragListener tracker={tracker} class={css.pictures} onUpdate={() => {}} onEnd={swipe}>
      <button type="button" class={css.open} onClick={open}>
        {sets.map(({ cover }, at) => {
          // The neighbours load before they are shown.
          const isNeighbour = [0, 1, count - 1].includes((at - index + count) % count);
          // The remainder closes the row to a ring. With five sets and index 0, the last gives (4
          // - 0 + 5) % 5 = 4, which is `count - 1`, so it is drawn; the places 2 and 3 are not.
          if (!isNeighbour) return null;
          return (
            <span key={cover.imageId} class={`${css.cover} ${at === index ? css.shown : ''}`}>
              <WorkImageView work={cover} purpose="card" width={400} height={height} placeholder={<i />} />
            </span>
          );
        })}
        <span class={css.text}>
          <span class={css.label}>{label}</span>
          <span class={css.headline}>
            找到下一场
            <br />
            <em>创作</em>的灵感
          </span>
          <span class={css.lead}>去看这组例图 →</span>
        </span>
      </button>
      {count > 1 && (
        <span class={css.dots} aria-hidden="true">
          {sets.map(({ cover }, at) => (
            <i key={cover.imageId} class={at === index ? css.current : ''} />
          ))}
        </span>
      )}
    </AxisDragListener>
  );
}
