import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { Point } from '../../ui/touch/follow-grips.ts';
import { isStackLayout } from '../collage/collage-layout.ts';
import { scaledCell } from '../collage/paint-collage.ts';
import type { MaskMark } from '../pixels/mask-mark.ts';
import type { ImageEditorState } from './image-editor-state.ts';
import { SliceOverlay } from './slice-overlay.tsx';
import css from './stage-overlay.module.css';

interface OverlayProps {
  readonly editor: ImageEditorState;
  /** The size of the canvas below. */
  readonly size: PictureSize;
}

const overlays = { collage: CollageOverlay, slice: SliceOverlay, mask: MaskOverlay };

/** Lines and marks that follow the finger. In a layer of their own, so that the picture isn't redrawn. */
export function StageOverlay({ editor, size }: OverlayProps) {
  const Overlay = overlays[editor.panel.value];
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: what is of use to readers in it has a name of its own.
    <svg class={css.overlay} viewBox={`0 0 ${size.width} ${size.height}`}>
      <Overlay editor={editor} size={size} />
    </svg>
  );
}

function CollageOverlay({ editor: { collage, gestures } }: OverlayProps) {
  const cellAt = (index: number) => {
    const cell = collage.layout.value?.cells[index];
    return cell && scaledCell(cell, gestures.collageScale);
  };
  const isStack = isStackLayout(collage.template.value);
  const selected = isStack ? undefined : cellAt(collage.arrangement.value.selectedCell);
  const gesture = gestures.active.value;
  const swap = gesture?.mode === 'swap' && gesture.moved ? gesture : undefined;
  const target = swap ? gestures.cellAt(swap.current) : -1;
  const [from, to] = [swap && cellAt(swap.cell), target === swap?.cell ? undefined : cellAt(target)];
  return (
    <>
      {selected && (
        <rect
          class={css.selected}
          x={selected.left + 1.5}
          y={selected.top + 1.5}
          width={Math.max(0, selected.width - 3)}
          height={Math.max(0, selected.height - 3)}
        />
      )}
      {from && <rect class={css.moving} x={from.left} y={from.top} width={from.width} height={from.height} />}
      {to && (
        <path
          class={css.target}
          d={edgesOf({ x: to.left + 1.5, y: to.top + 1.5 }, to.width - 3, to.height - 3)}
        />
      )}
    </>
  );
}

/** A rectangle of four separate lines, so that the dashes begin at each corner. */
const edgesOf = ({ x, y }: Point, width: number, height: number): string =>
  `M${x} ${y}h${width}M${x + width} ${y}v${height}M${x + width} ${y + height}h${-width}M${x} ${y + height}v${-height}`;

function MaskOverlay({ editor: { stage, gestures }, size }: OverlayProps) {
  const gesture = gestures.active.value;
  return (
    <>
      {stage.pendingMarks.value.map((mark, index) => (
        <PendingMark key={String(index)} mark={mark} size={size} />
      ))}
      {gesture?.mode === 'brush' && <Brush path={gesture.points} width={gestures.brushWidth} />}
      {gesture?.mode === 'rect' && <MarkBeingDrawn {...gesture} />}
    </>
  );
}

function MarkBeingDrawn({ start, current }: { readonly start: Point; readonly current: Point }) {
  const corner = { x: Math.min(start.x, current.x), y: Math.min(start.y, current.y) };
  const [width, height] = [Math.abs(start.x - current.x), Math.abs(start.y - current.y)];
  return (
    <>
      <rect class={css.marked} {...corner} width={width} height={height} />
      <path class={css.edge} d={edgesOf(corner, width, height)} />
    </>
  );
}

/** A mark that is set, but not drawn into the picture yet. */
function PendingMark({ mark, size: { width, height } }: Pick<OverlayProps, 'size'> & { mark: MaskMark }) {
  const { rect, points } = mark;
  if (points) {
    const path = points.map(([x, y]) => ({ x: x * width, y: y * height }));
    return <Brush path={path} width={mark.width * Math.max(width, height)} />;
  }
  const [left, top, right, bottom] = rect;
  return (
    <rect
      class={css.pending}
      x={left * width}
      y={top * height}
      width={(right - left) * width}
      height={(bottom - top) * height}
    />
  );
}

/** The last point is doubled, so that a path of one point shows as a dot. */
const Brush = ({ path, width }: { readonly path: readonly Point[]; readonly width: number }) => (
  <polyline
    class={css.brush}
    stroke-width={width}
    points={[...path, path.at(-1)!].map(({ x, y }) => `${x},${y}`).join(' ')}
  />
);
