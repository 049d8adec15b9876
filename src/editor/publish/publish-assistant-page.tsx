import { useEffect } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { useBack, useIsSeen } from '../../ui/layers/layers.tsx';
import { LoadErrorView, MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { ExportStatus, FormatPicker, SaveAllButton } from '../export/export-bar.tsx';
import { ImageEditor } from '../ui/image-editor.tsx';
import { DevicePicks } from './device-picks.tsx';
import { PublishAssistantState } from './publish-assistant-state.ts';

/** From a set of pictures to a post. */
export function PublishAssistantPage() {
  const app = useAppScope();
  const state = useLoadedState(() => new PublishAssistantState(app));
  useBack(() => {
    if (!state.session.peek()?.hasEdits.peek()) return false;
    void confirmDropEdits().then((drops) => drops && app.openRoute('/mini-apps', { replace: true }));
    return true;
  });
  const isSeen = useIsSeen();
  const session = state.session.value;
  useEffect(() => session?.setSeen(isSeen), [session, isSeen]);
  const isReady = state.config.value !== undefined;
  return (
    <MiniAppPageBody testId="pc-page" bottom={isReady && <BottomBar state={state} />}>
      <PageTitleRow title="社交平台发布辅助" />
      {isReady ? (
        <Step state={state} />
      ) : (
        <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
      )}
    </MiniAppPageBody>
  );
}

const confirmDropEdits = (): Promise<boolean> =>
  showConfirmDialog({
    message: '离开后，这里修的图就没有了；已经保存到相册的不受影响。要离开吗？',
    confirmLabel: '离开',
    cancelLabel: '继续修图',
    danger: true,
    confirmTestId: 'pc-leave',
  });

function Step({ state }: { state: PublishAssistantState }) {
  const session = state.session.value;
  if (state.step.value === 2 && session) return <ImageEditor session={session} />;
  return <DevicePicks state={state} />;
}

function BottomBar({ state }: { state: PublishAssistantState }) {
  const { exporter } = state;
  const [count, session] = [state.chosenCount.value, state.session.value];
  if (state.step.value === 1) {
    return (
      <ChipWrap>
        <span>{count > 0 ? `已选 ${count} 张` : '先选图'}</span>
        <ActionPillButton
          label="下一步"
          primary
          testId="pc-next"
          onTap={count > 0 ? () => state.goToStep(2) : undefined}
        />
      </ChipWrap>
    );
  }
  if (!session) return null;
  return (
    <>
      <ExportStatus exporter={exporter} />
      <ChipWrap>
        <ActionPillButton label="上一步" compact testId="pe-prev" onTap={() => state.goToStep(1)} />
        <FormatPicker exporter={exporter} session={session} />
        <SaveAllButton exporter={exporter} session={session} />
      </ChipWrap>
    </>
  );
}
