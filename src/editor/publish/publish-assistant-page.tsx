/*
 * Frames the publishing assistant: it loads the state once for the page, shows an error view with
 * a retry until the configuration is there, and then draws the step that the state names. It also
 * ties the state to the page around it, with a question before unsaved work is left and word to
 * the editor session about whether the page is seen.
 */
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { useBack, useIsSeen, useUnsavedWork } from '../../ui/layers/layers.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { ImageEditor } from '../ui/image-editor.tsx';
import { BottomBar } from './bottom-bar.tsx';
import { CaptionStep } from './captions/caption-step.tsx';
import { PictureChoiceView } from './choice/picture-choice-view.tsx';
import { PublishAssistantState } from './publish-assistant-state.ts';
import { StepChips } from './step-chips.tsx';

/** The publishing assistant, from the choice of pictures to the finished post. */
export function PublishAssistantPage() {
  const app = useAppScope();
  const state = useLoadedState(() => new PublishAssistantState(app));
  useUnsavedWork(state.hasUnsavedWork);
  useBack(() => {
    if (!state.hasUnsavedWork()) return false;
    void confirmLeaving(state.loss.peek()).then(
      (drops) => drops && app.openRoute('/mini-apps', { replace: true }),
    );
    // The answer is given at once, while the dialog is still open. Leaving happens later in the
    // callback above, and only after a yes.
    return true;
  });
  const isSeen = useIsSeen();
  const session = state.session.value;
  // The session is a dependency too, because a new post brings a new session, which must also
  // learn whether the page is seen.
  useEffect(() => session?.setSeen(isSeen), [session, isSeen]);

  const scroller = useRef<HTMLDivElement>(null);
  const step = state.step.value;
  // The next step has its button in the same place: the second half of a double tap is ignored.
  useChangeUnderFinger(step);
  // Steps 2 and 3 begin almost empty, which scrolls the page to the top by itself.
  useLayoutEffect(() => {
    if (step === 1) scroller.current!.scrollTop = 0;
  }, [step]);
  const isReady = state.config.value !== undefined;
  return (
    <MiniAppPageBody testId="pc-page" scrollerRef={scroller} bottom={isReady && <BottomBar state={state} />}>
      <PageTitleRow title="社交平台发布辅助" />
      {isReady ? (
        <>
          <StepChips state={state} />
          <Step state={state} />
        </>
      ) : (
        <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
      )}
    </MiniAppPageBody>
  );
}

/**
 * The loss is a clause with its own full stop, such as “填写的文字就没有了。”, so the question can follow it
 * directly.
 */
const confirmLeaving = (loss: string): Promise<boolean> =>
  showConfirmDialog({
    message: `离开后，这里的${loss}要离开吗？`,
    confirmLabel: '离开',
    cancelLabel: '留下',
    danger: true,
    confirmTestId: 'pc-leave',
  });

function Step({ state }: { state: PublishAssistantState }) {
  const [step, session] = [state.step.value, state.session.value];
  if (step === 1) return <PictureChoiceView choice={state.choice} canEdit={session !== undefined} />;
  // Step 2 needs a session. Without one, any step but the first shows the captions.
  return step === 2 && session ? <ImageEditor session={session} /> : <CaptionStep state={state} />;
}
