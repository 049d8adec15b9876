/*
 * Shows one picture at a time in a strip that scrolls sideways, with dots for the position.
 * ImageSlider reads the settings, and Slides joins the strip to useRotation, which holds the
 * index. A new index scrolls the strip through glideTo, and each scroll reports its page back
 * through rotation.begin. This doesn't run in circles, because glideTo does nothing when the strip
 * already shows that page.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks';
import { useRotation } from '../../state/use-rotation.ts';
import { useIsSeen } from '../../ui/layers/layers.tsx';
import { seeThrough } from '../../ui/look/colours.ts';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import { type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import type { CardBlockProps } from './block-parts.tsx';
import { CardPicture } from './card-picture.tsx';
import css from './image-slider.module.css';

/** Pictures of which one is seen at a time. A swipe shows the next, or a timer does. */
export function ImageSlider({ card, block }: CardBlockProps) {
  // Read once for a block, so that Slides gets the same array on each render. The hook stands
  // before the early return, since hooks must run in the same order every time.
  const images = useMemo(() => block.configList('images'), [block]);
  if (images.length === 0) return null;
  // Only 3 and 5 start the timer, as 3000 or 5000 ms. Other values leave the pictures to the
  // fingers.
  const seconds = jsonIntOrNull(block.config.autoplay);
  return (
    <NearViewportGate>
      {(isNear) => (
        <Slides
          images={images}
          everyMs={seconds === 3 || seconds === 5 ? seconds * 1000 : undefined}
          isNear={isNear}
          dotColour={block.config.show_dots === false ? undefined : card.theme.textColour}
        />
      )}
    </NearViewportGate>
  );
}

interface SlidesProps {
  readonly images: readonly JsonObject[];
  /** Without it only fingers move the pictures. */
  readonly everyMs: number | undefined;
  readonly isNear: boolean;
  readonly dotColour: string | undefined;
}

function Slides({ images, everyMs, isNear, dotColour }: SlidesProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const [isHeld, setHeld] = useState(false);
  // useIsSeen has to stay first: behind another condition, the hook would be skipped on some
  // renders.
  const isPlaying = useIsSeen() && isNear && !isHeld && everyMs !== undefined;
  const rotation = useRotation(images, { everyMs: everyMs ?? 0, isPlaying });
  const index = rotation.index.value;
  useLayoutEffect(() => glideTo(scroller.current!, index), [index]);
  // When the browser takes a touch over for its own scrolling, it sends touchcancel and no
  // touchend. Both must release, or the timer would stay stopped.
  const release = () => setHeld(false);
  return (
    <>
      <div
        ref={scroller}
        class={css.slides}
        data-testid="card-slider"
        onScroll={({ currentTarget }) => rotation.begin(images.length, pageOf(currentTarget))}
        onTouchStart={() => setHeld(true)}
        onTouchEnd={release}
        onTouchCancel={release}
      >
        {images.map(({ image_url }, at) => (
          <div key={at} class={css.slide}>
            <div class={css.picture}>
              <CardPicture link={textOrEmpty(image_url)} />
            </div>
          </div>
        ))}
      </div>
      {dotColour && images.length > 1 && (
        <div class={css.dots} aria-hidden="true">
          {images.map((_, at) => (
            <i key={at} style={{ background: seeThrough(dotColour, at === index ? 0.8 : 0.25) }} />
          ))}
        </div>
      )}
    </>
  );
}

/**
 * The nearest page: 600px scrolled at a width of 375 is 1.6, so page 2. A strip without width
 * counts as page 0, where the division would give NaN or Infinity.
 */
const pageOf = ({ scrollLeft, clientWidth }: HTMLElement): number =>
  clientWidth === 0 ? 0 : Math.round(scrollLeft / clientWidth);

/** Scrolls at once, so that the next swipe starts from the new picture, and animates the way there. */
function glideTo(scroller: HTMLElement, page: number): void {
  if (pageOf(scroller) === page) return;
  const from = scroller.scrollLeft;
  scroller.scrollLeft = page * scroller.clientWidth;
  // Read back from the strip, since the browser limits how far it scrolls. From page 0 to 2 at a
  // width of 375 this is 750: each picture starts 750px to the right, where it was seen before the
  // jump, and glides to its place.
  const way = scroller.scrollLeft - from;
  for (const slide of scroller.children) {
    slide.firstElementChild!.animate([{ translate: `${way}px` }, { translate: '0px' }], {
      duration: 380,
      easing: 'cubic-bezier(0, 0, 0.58, 1)',
    });
  }
}
