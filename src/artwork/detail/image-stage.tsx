/*
 * Draws the work on display and hands pointer events to `state.stage`. A press is filtered and
 * captured here; moves and release follow with id, position and time. The stage answers through
 * its offset signal, which becomes the layer's translate and transition time. When it steps on to
 * a neighbour, the picture in the layer is replaced. Until a picture has been shown, a message
 * stands in its place.
 */
import type { TargetedPointerEvent } from 'preact';
import { useRef, useState } from 'preact/hooks';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import type { PictureProps } from '../../ui/pictures/images.tsx';
import { usePictureFailure } from '../../ui/pictures/told-failure.tsx';
import { isPageZoomed } from '../../ui/touch/page-zoom.ts';
import { pictureOfList, SteadyPicture } from '../pictures/steady-picture.tsx';
import { pictureFor } from '../pictures/work-image.tsx';
import type { Work } from '../work.ts';
import type { ArtworkDetailState } from './artwork-detail-state.ts';
import css from './image-stage.module.css';
import type { StagePointer } from './stage-swipe.ts';
import type { WorkLoader } from './work-loader.ts';

/** The work itself, as large as it fits. A finger that moves aside leads on to its neighbours. */
export function ImageStage({ state }: { state: ArtworkDetailState }) {
  const work = state.currentImage.value;
  const place = `${css.stage} ${state.sheet.isExpanded.value ? css.small : ''}`;
  if (work.takenDown.value) {
    return (
      <div class={place}>
        <p class={css.takenDown}>已下架</p>
      </div>
    );
  }
  // It has no key, so from one picture to the next the same area and layer remain, and a captured
  // pointer or a running slide can carry on.
  return <SwipeArea state={state} work={work} class={place} />;
}

type StageEvent = TargetedPointerEvent<HTMLElement>;

const pointerOf = (event: StageEvent): StagePointer => ({
  id: event.pointerId,
  x: event.clientX,
  y: event.clientY,
  time: event.timeStamp,
});

function SwipeArea({ state, work, class: place }: { state: ArtworkDetailState; work: Work; class: string }) {
  const layer = useRef<HTMLDivElement>(null);
  const { stage } = state;
  const { px, ms } = stage.offset.value;
  const isZoomed = isPageZoomed.value;
  // On a zoomed page presses are left to the browser, so that a finger can move the page about.
  const press = (event: StageEvent) => {
    // Capturing the pointer would keep the click from a button under it.
    const isElsewhere = isZoomed || (event.target as Element).closest('button');
    // `buttons` is a bit mask: 1 is the main mouse button alone, so a right press (2) or both
    // together (3) starts nothing. Touch and pen skip this test.
    if (isElsewhere || (event.pointerType === 'mouse' && event.buttons !== 1)) return;
    const area = event.currentTarget;
    // Without capture its events would end when the picture under it is replaced, or when it leaves the
    // stage.
    area.setPointerCapture(event.pointerId);
    // `px` is where the layer is heading; during a slide it is drawn somewhere else. The computed
    // style gives the place at this moment, such as -120 from "-120px". For "none" parsing gives
    // NaN, which becomes 0.
    const drawnAt = Number.parseFloat(getComputedStyle(layer.current!).translate) || 0;
    stage.press(pointerOf(event), event.isPrimary, area.clientWidth, drawnAt);
  };
  // Moves are passed on unfiltered, also those of a mouse that hovers with no button down. A
  // cancelled pointer ends like a lifted one, but with `true` to tell the two apart.
  return (
    <div
      class={`${place} ${isZoomed ? '' : css.ownTouches}`}
      data-testid="detail-stage"
      onPointerDown={press}
      onPointerMove={(event) => stage.move(pointerOf(event))}
      onPointerUp={(event) => stage.lift(pointerOf(event))}
      onPointerCancel={(event) => stage.lift(pointerOf(event), true)}
    >
      <div
        ref={layer}
        class={css.layer}
        style={{ translate: `${px}px`, transitionDuration: `${ms}ms` }}
        data-testid="detail-stage-layer"
      >
        <Picture key={work.imageId} state={state} work={work} />
      </div>
    </div>
  );
}

/**
 * Keyed by the work's id where it is used: each work starts with fresh state, and neither "shown"
 * nor a failure carries over from its neighbour.
 */
function Picture({ state, work }: { state: ArtworkDetailState; work: Work }) {
  const [isShown, setShown] = useState(false);
  const { onFailure, ...failure } = usePictureFailure();
  // This return must stay below the hooks, which have to run in the same order on each drawing.
  // The address is a signal: once it arrives, the picture takes over.
  if (work.thumbUrl.value === '') return <UnknownPicture loader={state.loader} work={work} />;
  return (
    <>
      <TurnedPicture state={state} work={work} onShown={() => setShown(true)} onFailure={onFailure} />
      {!isShown && <NoPicture {...failure} />}
    </>
  );
}

const NoPicture = (props: { message: string; onRetry: (() => void) | undefined }) => (
  <div class={css.unknown}>
    <LoadErrorView {...props} />
  </div>
);

/**
 * For a work without a picture address. Its details bring one, unless the service is still making the
 * picture.
 */
function UnknownPicture({ loader, work }: { loader: WorkLoader; work: Work }) {
  // Not loaded yet: the loader's own failure and retry are shown.
  if (!loader.isLoaded(work)) {
    return <NoPicture message={loader.failureOf(work)} onRetry={loader.retryOf(work)} />;
  }
  // The details came without an address, so asking for them again is the way on.
  return <NoPicture message="图片加载失败。" onRetry={() => void loader.reload(work)} />;
}

interface TurnedPictureProps {
  readonly state: ArtworkDetailState;
  readonly work: Work;
  readonly onShown: () => void;
  readonly onFailure: PictureProps['onFailure'];
}

function TurnedPicture({ state, work, onShown, onFailure }: TurnedPictureProps) {
  // Kept from the first drawing, so the link stays the same even if the work's addresses change
  // later.
  const [listed] = useState(() => pictureOfList(work));
  const wanted = pictureFor(work, 'detail', screen.width, screen.height);
  const turns = state.quarterTurns.value;
  // CSS applies the right-hand function first: the picture is rotated, then mirrored. With one
  // turn its top points right, and mirrored it points left. If both links are the same, the set
  // leaves one.
  return (
    <div
      class={`${css.picture} ${turns % 2 ? css.onItsSide : ''}`}
      style={{ transform: `${state.mirrored.value ? 'scaleX(-1) ' : ''}rotate(${turns * 90}deg)` }}
      data-testid={`stage-${work.imageId}`}
    >
      <SteadyPicture links={[...new Set([listed, wanted])]} onShown={onShown} onFailure={onFailure} />
    </div>
  );
}
