/*
 * Shows the service's notices in rotation and opens the current one in a dialog when tapped. The
 * rotation supplies an index; from it the bar draws the present title and, beside it, the one that
 * is leaving. It moves on by itself only while the bar can be seen and no dialog is open.
 */
import { useRef, useState } from 'preact/hooks';
import { useRotation } from '../../state/use-rotation.ts';
import { Pressable, TextButton } from '../../ui/inputs/buttons.tsx';
import { DialogFrame, showDialog } from '../../ui/layers/dialogs.tsx';
import { useIsSeen } from '../../ui/layers/layers.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import { type JsonObject, textOrEmpty } from '../../values/json.ts';
import css from './notice-bar.module.css';

const everyMs = 5000;

interface HomeNoticeBarProps {
  readonly notices: readonly JsonObject[];
}

/** The service's notices, one at a time. */
export const HomeNoticeBar = ({ notices }: HomeNoticeBarProps) => (
  <div class={css.place}>
    <NearViewportGate>{(isNear) => <Notices notices={notices} isNear={isNear} />}</NearViewportGate>
  </div>
);

function Notices({ notices, isNear }: HomeNoticeBarProps & { readonly isNear: boolean }) {
  const [isOpen, setOpen] = useState(false);
  const isPlaying = useIsSeen() && isNear && !isOpen;
  const rotation = useRotation(notices, { everyMs, isPlaying });
  const index = rotation.index.value;
  const leaving = useLeaving(index);
  // The empty object covers an index without a notice, so the title is drawn as empty text.
  const notice = notices[index] ?? {};
  const open = async () => {
    // Holds the rotation until the dialog has closed. The notice was picked when this was drawn,
    // so the dialog keeps to the one tapped.
    setOpen(true);
    await showNotice(notice);
    setOpen(false);
  };
  return (
    <div class={css.bar}>
      <span class={css.badge}>公告</span>
      <div class={css.window} data-testid={`home-notice-${index}`}>
        {leaving !== undefined && (
          <span key={leaving} class={`${css.title} ${css.leaving}`} aria-hidden="true">
            <span class={css.lines}>{textOrEmpty(notices[leaving]?.title)}</span>
          </span>
        )}
        <button
          key={index}
          type="button"
          class={`${css.title} ${leaving === undefined ? '' : css.coming}`}
          data-testid="home-notice"
          onClick={() => void open()}
        >
          <span class={css.lines}>{textOrEmpty(notice.title)}</span>
        </button>
      </div>
      {notices.length > 1 && (
        <Pressable
          class={css.next!}
          label="下一条公告"
          testId="home-notice-next"
          onTap={() => rotation.move(1)}
        >
          <PathIcon commands={icons.chevronRight} size={16} />
        </Pressable>
      )}
    </div>
  );
}

/** The index of the notice that was shown before; nothing for the first one. */
function useLeaving(index: number): number | undefined {
  const last = useRef<{ shown: number; before?: number }>({ shown: index });
  // Changed while drawing, so the old index is ready in the same pass as the new one. Going from 0
  // to 1 returns 0, and drawing 1 again still returns 0. The two indexes always differ, which
  // keeps the keys of the two titles distinct.
  if (last.current.shown !== index) last.current = { shown: index, before: last.current.shown };
  return last.current.before;
}

async function showNotice(notice: JsonObject): Promise<void> {
  // Missing fields become empty text, and an empty time leaves out its line.
  const [title, time, body] = [notice.title, notice.time_label, notice.body].map(textOrEmpty);
  await showDialog(
    (close) => (
      <DialogFrame title={title} actions={<TextButton label="知道了" onTap={() => close()} />}>
        {time && <p class={css.time}>发布于 {time}</p>}
        {body}
      </DialogFrame>
    ),
    { testId: 'home-notice-dialog' },
  );
}
