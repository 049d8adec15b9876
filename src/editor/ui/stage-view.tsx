import { effect } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { Spinner } from '../../ui/look/spinner.tsx';
import type { ImageEditorState } from './image-editor-state.ts';
import { paintOverlay, paintPicture } from './paint-stage.ts';
import { SliceGrips } from './slice-grips.tsx';
import css from './stage-view.module.css';
import { useCanvasTouches } from './use-canvas-touches.ts';

interface StageProps {
  readonly editor: ImageEditorState;
}

/** The canvas as large as the screen allows, with what the panel shows on it. */
export function StageView({ editor }: StageProps) {
  const stage = useRef<HTMLDivElement>(null);
  const { panel, gestures, collage, picture } = editor;
  const content = panel.value === 'collage' ? collage.layout.value : picture.value;
  const [width, height] = content ? [content.width, content.height] : [0, 0];
  useLayoutEffect(() => {
    // It also calls back at the start, before anything is painted.
    const size = new ResizeObserver(() =>
      gestures.layOut(canvasSize({ width, height }, stage.current!.clientWidth - 2 * edge)),
    );
    size.observe(stage.current!);
    return () => size.disconnect();
  }, [gestures, width, height]);
  return (
    <div ref={stage} class={css.stage} data-testid="pe-stage">
      {content && <Canvas editor={editor} />}
      {editor.isLoading.value && (
        <span class={css.loading} role="status" data-testid="pe-loading">
          <Spinner size={16} stroke={2} />
          正在读取图片…
        </span>
      )}
    </div>
  );
}

/** Between the canvas and the edge of the screen. */
const edge = 16;

function canvasSize({ width, height }: PictureSize, room: number): PictureSize {
  if (width === 0) return { width: 0, height: 0 };
  const highest = Math.max(220, Math.min(0.56 * innerHeight, 760));
  const scale = Math.min(Math.max(200, room) / width, highest / height);
  return { width: Math.max(1, Math.floor(width * scale)), height: Math.max(1, Math.floor(height * scale)) };
}

function Canvas({ editor }: StageProps) {
  const room = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLDivElement>(null);
  const { width, height } = editor.gestures.size.value;
  const panel = editor.panel.value;
  useCanvasTouches(room, canvas, editor.gestures);
  return (
    <div ref={room} class={`${css.room} ${panel === 'slice' ? css.scrolls : ''}`}>
      <div
        ref={canvas}
        class={css.canvas}
        style={{ width: `${width}px`, height: `${height}px` }}
        data-testid="pe-canvas"
      >
        <Layer editor={editor} paint={paintPicture} />
        {/* What follows the finger lies apart, so that the picture need not be painted with it. */}
        <Layer editor={editor} paint={paintOverlay} />
        {panel === 'slice' && <SliceGrips slice={editor.slice} />}
      </div>
    </div>
  );
}

/** Painted anew, once a frame at most, when something changes that was read for it. */
function Layer({ editor, paint }: StageProps & { readonly paint: typeof paintPicture }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    let frame = 0;
    let stop = () => {};
    const repaint = () => {
      stop();
      let isFirst = true;
      stop = effect(() => {
        const size = editor.gestures.size.value;
        if (isFirst) paintOn(canvas.current!, size, (pen) => paint(pen, editor, size));
        else frame ||= requestAnimationFrame(repaintInFrame);
        isFirst = false;
      });
    };
    const repaintInFrame = () => {
      frame = 0;
      repaint();
    };
    repaint();
    return () => {
      stop();
      cancelAnimationFrame(frame);
    };
  }, [editor, paint]);
  return <canvas ref={canvas} class={css.layer} />;
}

function paintOn(
  canvas: HTMLCanvasElement,
  { width, height }: PictureSize,
  paint: (pen: CanvasRenderingContext2D) => void,
): void {
  const [wide, high] = [Math.ceil(width * devicePixelRatio), Math.ceil(height * devicePixelRatio)];
  if (canvas.width !== wide || canvas.height !== high) Object.assign(canvas, { width: wide, height: high });
  const pen = canvas.getContext('2d')!;
  pen.setTransform(1, 0, 0, 1, 0, 0);
  pen.clearRect(0, 0, wide, high);
  pen.scale(devicePixelRatio, devicePixelRatio);
  paint(pen);
}
