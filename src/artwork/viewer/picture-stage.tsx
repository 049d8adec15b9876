import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { followGrips } from '../../ui/touch/follow-grips.ts';
import type { DrawnRow, PictureRow } from './picture-row.ts';
import css from './picture-stage.module.css';
import type { PictureZoom } from './picture-zoom.ts';

/** Between two pictures, in pixels. */
const gap = 24;

interface PictureStageProps {
  readonly row: PictureRow;
  /** The position of the picture in view; those before the first one opened are negative. */
  readonly place: number;
  /** Draws the picture at a position: the one in view, and its neighbours for a swipe to uncover. */
  readonly children: (place: number) => ComponentChildren;
}

/** Where fingers zoom a picture, move it, and go on to the next. Fills its parent. */
export function PictureStage({ row, place, children }: PictureStageProps) {
  const stage = useRef<HTMLDivElement>(null);
  const latest = useRef(place);
  latest.current = place;
  useLayoutEffect(() => {
    const element = stage.current!;
    const layOut = () => row.zoom.layOut(sizeOf(element), pictureIn(element));
    const size = new ResizeObserver(layOut);
    size.observe(element);
    // A picture's proportions are known once it has loaded.
    element.addEventListener('load', layOut, true);
    const endGrips = followGrips(element, {
      begin: (grip, time) => row.begin(grip, time, drawnRow(element, latest.current)),
      drag: (from, to, time) => row.drag(from, to, time),
      end: (time) => row.end(time),
      zoomBy: (factor, centre) => row.zoom.zoomBy(factor, centre),
    });
    return () => {
      size.disconnect();
      element.removeEventListener('load', layOut, true);
      endGrips();
    };
  }, [row]);
  useLayoutEffect(() => row.zoom.layOut(sizeOf(stage.current!), pictureIn(stage.current!)), [row, place]);
  return (
    <div ref={stage} class={css.stage} data-testid="picture-stage">
      <Row row={row} place={place}>
        {[place - 1, place, place + 1].map((one) => (
          <div
            key={one}
            class={css.page}
            style={{ left: `calc(${one} * (100% + ${gap}px))` }}
            inert={one !== place}
            data-current={one === place || undefined}
          >
            {children(one)}
          </div>
        ))}
      </Row>
    </div>
  );
}

interface RowProps extends Pick<PictureStageProps, 'row' | 'place'> {
  readonly children: ComponentChildren;
}

/** A component of its own, so that the pages in it aren't redrawn at each move of a finger. */
function Row({ row, place, children }: RowProps) {
  const { offset, isHeld } = row.swipe;
  return (
    <div
      class={`${css.row} ${isHeld.value ? css.held : ''}`}
      style={{ translate: `calc(${-place} * (100% + ${gap}px) + ${offset.value}px)` }}
    >
      {children}
    </div>
  );
}

/** Draws its children enlarged and moved by `zoom`; without one at the size that fits. */
export function Zoomed({ zoom, children }: { zoom: PictureZoom | undefined; children: ComponentChildren }) {
  const { scale, x, y } = zoom?.placement.value ?? { scale: 1, x: 0, y: 0 };
  return (
    <div
      class={`${css.zoomed} ${zoom?.isSliding.value ? css.sliding : ''}`}
      data-testid="zoomed"
      style={{ transform: scale === 1 ? undefined : `translate(${x}px, ${y}px) scale(${scale})` }}
    >
      {children}
    </div>
  );
}

const sizeOf = ({ clientWidth: width, clientHeight: height }: HTMLElement) => ({ width, height });

/** The picture in view, in its own pixels. */
function pictureIn(stage: HTMLElement) {
  const picture = [...stage.querySelectorAll<HTMLImageElement>('[data-current] img')].at(-1);
  if (!picture?.naturalWidth) return undefined;
  const { naturalWidth: width, naturalHeight: height } = picture;
  const isLying = Math.abs(Number.parseFloat(picture.style.rotate)) === 90;
  return isLying ? { width: height, height: width } : { width, height };
}

/** Where the row and the picture in view are drawn, even while they slide. */
function drawnRow(stage: HTMLElement, place: number): DrawnRow {
  const { left, width } = stage.getBoundingClientRect();
  const row = stage.firstElementChild!.getBoundingClientRect();
  const zoomed = stage.querySelector(`[data-current] .${css.zoomed}`);
  const { a: scale, e: x, f: y } = new DOMMatrix(zoomed ? getComputedStyle(zoomed).transform : '');
  return { offset: Math.round(row.left - left + place * (width + gap)), placement: { scale, x, y } };
}
