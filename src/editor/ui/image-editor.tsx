/*
 * Lays out the editor page: the strip of pictures, the choice of panel, the stage, the controls of
 * the chosen panel and a message line. One `ImageEditorState`, built from the session and the
 * window size, is handed to the strip, the stage and the panel, which read its signals and call
 * its methods. Effects load failed pictures again when the network returns and bring a refusal
 * into view.
 */
import { useEffect, useRef } from 'preact/hooks';
import { onNetworkBack } from '../../platform/phone-events.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { SegmentedChoice } from '../../ui/inputs/choices.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import { ignoreTaps, useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import type { EditorSession } from '../session/editor-session.ts';
import { CollagePanel } from './collage-panel.tsx';
import css from './image-editor.module.css';
import { type EditorPanel, ImageEditorState } from './image-editor-state.ts';
import { ImageStrip } from './image-strip.tsx';
import { MaskPanel } from './mask-panel.tsx';
import { SlicePanel } from './slice-panel.tsx';
import { stageEdge, stageRoom } from './stage-room.ts';
import { StageView } from './stage-view.tsx';

const panels: readonly (readonly [EditorPanel, string])[] = [
  ['collage', '拼图'],
  ['slice', '切图'],
  ['mask', '打码'],
];

/**
 * Indexed with the current panel, so a new member of `EditorPanel` needs a component here as well
 * as an entry in `panels`, which the compiler doesn't demand.
 */
const panelViews = { collage: CollagePanel, slice: SlicePanel, mask: MaskPanel };

/** The second step of the publishing assistant. */
export function ImageEditor({ session }: { session: EditorSession }) {
  const editor = useScreenState(() => {
    // The edge is taken off twice, once for each side of the screen.
    const room = stageRoom(innerWidth - 2 * stageEdge, innerHeight, devicePixelRatio);
    return new ImageEditorState(session, room);
  });
  // What `follow` returns becomes the cleanup of the effect, so it runs when the page goes away or
  // gets another session.
  useEffect(() => session.previews.follow(), [session]);
  useEffect(() => onNetworkBack(() => editor.retry()), [editor]);
  const panel = editor.panel.value;
  const step = useDrawingSteps(3);
  const Panel = panelViews[panel];
  // After a double tap on "remove" or the like, the second tap would edit the next picture too.
  useChangeUnderFinger(session.images.value.length);
  const message = useRef<HTMLParagraphElement>(null);
  // Both are read while rendering, so a change of either draws the page again. If the same text is
  // refused twice, `refusal` stays equal but `refusals` goes from 1 to 2, and that makes the
  // effect run again.
  const [refusal, refusals] = [editor.errorText.value, editor.refusals.value];
  useEffect(() => {
    if (!refusal) return;
    // The message is below the button, and may be off the screen.
    message.current!.scrollIntoView({ block: 'nearest' });
    ignoreTaps();
  }, [refusal, refusals]);
  return (
    // Nothing may change while slices or a collage are being made.
    <div inert={editor.busy.value}>
      <CardBox testId="pe-out">
        <div class={css.head}>
          <h2 class={css.title}>发布图</h2>
          <span class={css.count} data-testid="pe-count">
            {session.images.value.length} 张
          </span>
        </div>
        <p class={css.hint}>
          顺序就是发布顺序。点一张图选中，切图和打码对选中的图生效；拼好的图会放在第一张。
        </p>
        <div class={css.strip}>{step > 0 && <ImageStrip editor={editor} />}</div>
      </CardBox>
      <div class={css.tools}>
        <SegmentedChoice
          options={panels}
          value={panel}
          label="工具"
          keyPrefix="pe-tool"
          fillWidth
          onSelect={(next) => editor.selectPanel(next)}
        />
      </div>
      {step > 1 && <StageView editor={editor} />}
      {step > 2 && (
        <CardBox testId={`pe-panel-${panel}`}>
          <Panel editor={editor} />
        </CardBox>
      )}
      <p ref={message} class={css.error} role="alert" data-testid="pe-error">
        {editor.message.value}
      </p>
    </div>
  );
}
