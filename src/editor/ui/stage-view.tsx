/*
 * Measures the space on the page, hands it to the editor and draws the canvas at the size the
 * editor settles on. Data runs one way: the observer calls `setRoom`, and the sizes, the offset,
 * the picture and the messages come back through the editor's signals, which are read while
 * rendering. The frame takes the touches, and the canvas inside it holds the picture or the
 * collage cells with the overlay on top.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { Spinner } from '../../ui/look/spinner.tsx';
import { CollageCells } from './collage-cells.tsx';
import type { ImageEditorState } from './image-editor-state.ts';
import { StageOverlay } from './stage-overlay.tsx';
import { stageEdge, stageRoom } from './stage-room.ts';
import css from './stage-view.module.css';
import { useCanvasTouches } from './use-canvas-touches.ts';

interface StageProps {
  readonly editor: ImageEditorState;
}

/** The canvas, as large as the screen allows, with the overlay of the open panel. */
export function StageView({ editor }: StageProps) {
  const stage = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // The stage element is rendered in every state, with or without a canvas, so the ref is set
    // when this effect runs.
    const element = stage.current!;
    // The observer also reports the first size, before anything is painted.
    const size = new ResizeObserver(() =>
      editor.setRoom(stageRoom(element.clientWidth - 2 * stageEdge, innerHeight, devicePixelRatio)),
    );
    size.observe(element);
    // Without this the observer would go on reporting sizes to an editor that is no longer shown
    // here.
    return () => size.disconnect();
  }, [editor]);
  // While there is no size, no canvas is mounted, and a message from the editor brings up the
  // problem text. The loading line depends on neither, so it can also stand beside a canvas that
  // is already there.
  const canvas = editor.canvas.size.value;
  return (
    <div ref={stage} class={css.stage} data-testid="pe-stage">
      {canvas && <Canvas editor={editor} size={canvas} />}
      {!canvas && editor.message.value && <span class={css.problem}>这张图读不了</span>}
      {editor.isLoading.value && (
        <span class={css.loading} role="status" data-testid="pe-loading">
          <Spinner size={16} stroke={2} late />
          正在读取图片…
        </span>
      )}
    </div>
  );
}

const boxOf = ({ width, height }: PictureSize) => ({ width: `${width}px`, height: `${height}px` });

function Canvas({ editor, size }: StageProps & { readonly size: PictureSize }) {
  const frame = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLDivElement>(null);
  // The hook reads both refs in a layout effect, so the frame and the canvas must be rendered
  // unconditionally below.
  useCanvasTouches(frame, canvas, editor.gestures);
  const panel = editor.panel.value;
  // In a collage the cells take the place of the single picture, so the image is left out.
  const picture = panel === 'collage' ? undefined : editor.picture.value;
  // The offset becomes a `translate`, which moves the canvas without changing the layout of the
  // frame around it.
  const { x, y } = editor.canvas.place.value;
  return (
    <div ref={frame} class={css.frame} style={boxOf(editor.canvas.frame.value ?? size)}>
      <div
        ref={canvas}
        class={`${css.canvas} ${panel === 'slice' ? '' : css.draws}`}
        style={{ ...boxOf(size), translate: `${x}px ${y}px` }}
        data-testid="pe-canvas"
      >
        {panel === 'collage' && <CollageCells editor={editor} />}
        {picture && (
          // With the same key the old image stays until the new one is loaded. For another picture it must
          // not.
          <img
            key={editor.selected.value?.id}
            src={picture.url}
            alt=""
            draggable={false}
            class={css.picture}
          />
        )}
        <StageOverlay editor={editor} size={size} />
      </div>
    </div>
  );
}
