/*
 * Draws the cut lines and slice numbers as SVG elements over the stage. Lines are kept as shares
 * of the picture and multiplied by `size` here, so they stay right when the canvas changes its
 * size. Arrow keys go through `slice.moveLine`, and the changed `slice.lines` signal redraws both
 * lines and numbers.
 */
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { ImageEditorState } from './image-editor-state.ts';
import { type SliceLines, slicePieces } from './slice-lines.ts';
import css from './stage-overlay.module.css';

/**
 * Hundredths of the picture's side for each key press.
 */
const steps: Record<string, number> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

/**
 * The least average distance between lines, in the units of `size`. At a height of 400, 100
 * horizontal lines are still drawn, but with 101 the whole overlay is left out.
 */
const leastGap = 4;

interface OverlayProps {
  readonly editor: ImageEditorState;
  readonly size: PictureSize;
}

/** The cut lines, and the number of each slice. */
export function SliceOverlay({ editor: { slice }, size: { width, height } }: OverlayProps) {
  const lines = slice.lines.value;
  // A very narrow picture could get hundreds of lines, which would be slow and useless.
  if (lines.h.length > height / leastGap || lines.v.length > width / leastGap) return null;
  return (
    <>
      {lines.h.map((_, index) => (
        <CutLine key={`h${index}`} slice={slice} orientation="h" index={index} size={{ width, height }} />
      ))}
      {lines.v.map((_, index) => (
        <CutLine key={`v${index}`} slice={slice} orientation="v" index={index} size={{ width, height }} />
      ))}
      {slicePieces(lines).map(([left, top, right, bottom], index) => (
        <g
          key={`piece${index}`}
          transform={`translate(${((left + right) / 2) * width} ${((top + bottom) / 2) * height})`}
        >
          <circle r={13} class={css.disc} />
          <text class={css.number}>{index + 1}</text>
        </g>
      ))}
    </>
  );
}

/**
 * `index` counts within one orientation, so `h` and `v` both start at 0.
 */
interface CutLineProps extends Pick<ImageEditorState, 'slice'> {
  readonly orientation: keyof SliceLines;
  readonly index: number;
  readonly size: PictureSize;
}

/** A touch on or near the line moves it instead of scrolling the page. The arrow keys move it too. */
function CutLine({ slice, orientation, index, size: { width, height } }: CutLineProps) {
  // A share from 0 to 1. The index comes from the same `lines` that the parent has just gone
  // through, so there is an entry for it.
  const place = slice.lines.value[orientation][index]!;
  const isAcross = orientation === 'h';
  // A horizontal line at 0.25 of a height of 800 runs at y = 200 over the full width.
  const ends = isAcross
    ? { x1: 0, y1: place * height, x2: width, y2: place * height }
    : { x1: place * width, y1: 0, x2: place * width, y2: height };
  // The same ends serve all three lines, so they lie exactly on each other, with the handle at
  // their middle. The slider's orientation is the direction of movement: a horizontal line moves
  // vertically.
  return (
    <g
      class={css.cut}
      role="slider"
      tabindex={0}
      aria-label={`第 ${index + 1} 条${isAcross ? '横' : '竖'}切线`}
      aria-orientation={isAcross ? 'vertical' : 'horizontal'}
      aria-valuenow={Math.round(place * 100)}
      data-testid={`pe-line-${orientation}-${index}`}
      onKeyDown={(event) => {
        const step = steps[event.key];
        // Leaves keys without a step to the browser. For the arrows, the default is prevented so
        // that the page doesn't scroll too.
        if (!step) return;
        event.preventDefault();
        slice.moveLine(orientation, index, place + step / 100);
      }}
    >
      <line {...ends} class={css.grip} />
      <line {...ends} class={css.underline} />
      <line {...ends} class={css.line} />
      <circle cx={(ends.x1 + ends.x2) / 2} cy={(ends.y1 + ends.y2) / 2} r={8} class={css.handle} />
    </g>
  );
}
