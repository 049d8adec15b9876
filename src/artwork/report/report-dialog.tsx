/*
 * Asks a signed-in user why they report a picture, a user or a card, and tells the caller whether
 * the report was accepted. The opening function settles the sign-in, shows the dialog and waits
 * for the one boolean that the dialog closes with. The component holds no data of its own: it
 * draws the signals of a `ReportState` and passes taps back to it. That state gets `onClose` as
 * its way to end the dialog, so a sent report and the cancel button leave by the same path.
 */
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { BlockButton, TextButton } from '../../ui/inputs/buttons.tsx';
import { RadioOptionTiles } from '../../ui/inputs/choices.tsx';
import { FormSectionLabel } from '../../ui/inputs/form-rows.tsx';
import { MultilineInputField } from '../../ui/inputs/text-inputs.tsx';
import { DialogFrame, showDialog } from '../../ui/layers/dialogs.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import css from './report-dialog.module.css';
import { ReportState } from './report-state.ts';
import type { ReportTarget } from './reports-api.ts';

const titles: Readonly<Record<ReportTarget, string>> = {
  image: '举报图片',
  user: '举报用户',
  creator_page: '举报这张卡片',
};

/** Lets a signed-in user report something; a guest is asked to sign in first. True once it was accepted. */
export async function openReportDialog(
  app: Pick<AppScope, 'requireSignedIn'>,
  target: ReportTarget,
  targetId: string,
): Promise<boolean> {
  // The sign-in comes before the dialog, so that nobody writes a text and is then stopped.
  if (!(await app.requireSignedIn('report'))) return false;
  const isReported = await showDialog<boolean>(
    (close) => <ReportDialog target={target} targetId={targetId} onClose={close} />,
    // A tap beside the dialog must not lose the text.
    { testId: 'report-dialog', dismissible: 'back' },
  );
  // A dialog that goes without calling `close` with `true` counts as not reported.
  return isReported === true;
}

interface ReportDialogProps {
  readonly target: ReportTarget;
  readonly targetId: string;
  readonly onClose: (isReported: boolean) => void;
}

function ReportDialog({ target, targetId, onClose }: ReportDialogProps) {
  const app = useAppScope();
  // The state receives `onClose` directly: it closes with `true` after the thanks, and with
  // `false` before another page opens.
  const state = useLoadedState(() => new ReportState(app, target, targetId, onClose));
  // Undefined until the reasons have loaded. Until then submitting is off, the input limit is 500,
  // and the load error has its own view with a retry.
  const reasons = state.reasons.value;
  const status = state.statusText.value;
  // Turns off cancel, submit, the options and the text field together, also while the thanks are
  // shown.
  const isBusy = state.busy.value;
  return (
    <DialogFrame
      title={titles[target]}
      actions={
        <>
          <TextButton label="取消" testId="report-cancel" onTap={isBusy ? undefined : () => onClose(false)} />
          <BlockButton
            label="提交举报"
            testId="report-submit"
            onTap={isBusy || !reasons ? undefined : () => void state.submit()}
          />
        </>
      }
    >
      <FormSectionLabel label="举报原因" first>
        {!reasons && <LoadErrorView message={state.errorText.value} onRetry={() => void state.load()} />}
        <RadioOptionTiles
          options={state.offeredReasons}
          value={state.reason.value}
          onSelect={isBusy ? undefined : (reason) => (state.reason.value = reason)}
          keyPrefix="report-reason"
        />
      </FormSectionLabel>
      <FormSectionLabel label="补充说明（选填）">
        <MultilineInputField
          value={state.description}
          hint="可以写清具体问题，便于我们核查"
          lines={4}
          maxLength={reasons?.descriptionMax ?? 500}
          disabled={isBusy}
          testId="report-description"
        />
      </FormSectionLabel>
      <p
        class={`${css.status} ${state.errorText.value ? css.error : ''}`}
        role="status"
        data-testid="report-status"
      >
        {reasons && status}
      </p>
    </DialogFrame>
  );
}
