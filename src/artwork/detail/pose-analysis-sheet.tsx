/*
 * Shows the written guidance for a work's pose in a bottom sheet and lets a user with the right
 * capability delete it. The opener reads the guidance once and passes it down, while the delete
 * button leaves confirmation, request and reload to a state object. When that object reports
 * success through `onDeleted`, the sheet closes; a failure comes back as error text and the sheet
 * stays open.
 */
import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { RemoteImage } from '../../ui/pictures/images.tsx';
import type { PoseGuidance } from '../shooting-notes.ts';
import type { Work } from '../work.ts';
import css from './pose-analysis-sheet.module.css';
import { PoseAnalysisSheetState } from './pose-analysis-state.ts';

/** How to bring somebody into the pose of a work. `reload` asks the service for the work anew. */
export async function showPoseAnalysisSheet(work: Work, reload: () => Promise<void>): Promise<void> {
  // Taken once: a reload during the deletion may leave the work without guidance, and the sheet
  // still needs its text until it has closed.
  const guidance = work.poseGuidance;
  // Without guidance the promise resolves at once and no sheet opens.
  if (!guidance) return;
  const props = { work, guidance, reload };
  await showStyledBottomSheet((close) => <PoseAnalysisSheet {...props} onDeleted={() => close()} />, {
    testId: 'pose-sheet',
  });
}

interface PoseAnalysisSheetProps {
  readonly work: Work;
  readonly guidance: PoseGuidance;
  readonly reload: () => Promise<void>;
  readonly onDeleted: () => void;
}

export function PoseAnalysisSheet({ work, guidance, reload, onDeleted }: PoseAnalysisSheetProps) {
  const app = useAppScope();
  const state = useScreenState(() => new PoseAnalysisSheetState(app, work, reload, onDeleted));
  const error = state.errorText.value;
  return (
    <div class={css.column}>
      <h2 id={useLayerTitleId()}>动作分析</h2>
      <Photo work={work} />
      <span class={css.badge}>AI 生成</span>
      {guidance.summary && <p class={css.summary}>{guidance.summary}</p>}
      {guidance.guidanceStart && (
        <p class={css.start} data-testid="pose-start">
          {guidance.guidanceStart}
        </p>
      )}
      <ol class={css.steps}>
        {guidance.steps.map((step, index) => (
          <li key={index} class={css.step}>
            {step}
          </li>
        ))}
      </ol>
      {guidance.photographerNote && (
        <p class={css.note} data-testid="pose-note">
          摄影提示：{guidance.photographerNote}
        </p>
      )}
      {guidance.warning && (
        <p class={css.warning} data-testid="pose-warning">
          {guidance.warning}
        </p>
      )}
      {error && (
        <p class={css.warning} role="alert">
          {error}
        </p>
      )}
      {work.can('can_pose_regenerate') && (
        <div class={css.delete}>
          <ActionPillButton
            label="删除动作分析"
            danger
            busy={state.busy.value}
            testId="pose-delete"
            onTap={() => void state.deleteAnalysis()}
          />
        </div>
      )}
    </div>
  );
}

function Photo({ work }: { work: Work }) {
  const { api } = useAppScope();
  // `||` passes over an empty address as well as a missing one, so the thumbnail serves until
  // there is a full picture.
  const url = api.hosts.parseTrustedUrl(work.imageUrl.value || work.thumbUrl.value);
  // An unknown ratio gives a square frame.
  const ratio = work.aspectRatio.value ?? 1;
  // Without a usable address the whole frame is left out, so no empty box stands above the text.
  if (!url) return null;
  return (
    <div class={css.photo} style={{ '--ratio': ratio }}>
      <RemoteImage url={url} width="100%" height="100%" fit="contain" placeholder="" testId="pose-original" />
    </div>
  );
}
