/*
 * Draws the row of buttons below the publishing assistant, which differs by step and by whether an
 * editor session exists. The components keep no state of their own: they read signals while
 * drawing, so a change of step, selection or export draws them again, and taps go back to the
 * assistant's state. An action that isn't possible at the moment gets `undefined` as its `onTap`.
 */
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { ExportStatus, FormatPicker, SaveAllButton } from '../export/export-bar.tsx';
import type { EditorSession } from '../session/editor-session.ts';
import css from './bottom-bar.module.css';
import type { PublishAssistantState } from './publish-assistant-state.ts';

interface BarProps {
  readonly state: PublishAssistantState;
}

/** Leaving a step takes a moment: the tap is shown first. */
const onceShown = (action: () => void) => () => void setTimeout(action);

/** The buttons for the next step, and in the last one for saving the pictures. */
export function BottomBar({ state }: BarProps) {
  // The order of the checks matters: step 1 shows its bar even when a session exists, and without
  // a session every later step gets the bar for works. Only then does step 2 differ from the steps
  // after it.
  const [step, session] = [state.step.value, state.session.value];
  if (step === 1) return <PickBar state={state} />;
  if (!session) return <WorksBar state={state} />;
  return step === 2 ? (
    <EditBar state={state} session={session} />
  ) : (
    <PostBar state={state} session={session} />
  );
}

function PickBar({ state }: BarProps) {
  // At 0 the text asks for a picture and the next button has no action; from 1 on it shows the
  // number.
  const count = state.choice.count.value;
  return (
    <div class={css.bar}>
      <span class={css.count} data-testid="pc-count">
        {count > 0 ? `已选 ${count} 张` : '先选图'}
      </span>
      <ActionPillButton
        label="取消"
        compact
        testId="pc-cancel"
        onTap={state.hasPictures.value ? () => void state.endPost() : undefined}
      />
      <ActionPillButton
        label="下一步"
        primary
        compact
        testId="pc-next"
        onTap={count > 0 ? onceShown(() => state.continueFromPick()) : undefined}
      />
    </div>
  );
}

function EditBar({ state, session }: BarProps & { session: EditorSession }) {
  // Reading `isChanging` while drawing subscribes the bar, so both buttons lose their action when
  // a change begins and get it back when it ends.
  const ifReady = (action: () => void) => (session.isChanging.value ? undefined : action);
  return (
    <div class={css.bar}>
      <ActionPillButton label="上一步" compact testId="pe-prev" onTap={ifReady(() => state.goToStep(1))} />
      <ActionPillButton
        label={
          session.hasEdits.value || session.collage.isUnmade.value ? '下一步：写文案' : '不修图，直接写文案'
        }
        primary
        compact
        testId="pe-next"
        onTap={ifReady(onceShown(() => void state.enterCaptionStep()))}
      />
    </div>
  );
}

function PostBar({ state, session }: BarProps & { session: EditorSession }) {
  const exporter = state.exporter.value;
  return (
    <>
      <ExportStatus exporter={exporter} />
      <div class={css.bar}>
        <FormatPicker exporter={exporter} session={session} />
        <ActionPillButton
          label="复制文案"
          compact
          testId="pcp-copy"
          onTap={() => void state.copyGeneratedText()}
        />
        <SaveAllButton exporter={exporter} onSave={() => void state.saveAllImages()} />
      </div>
    </>
  );
}

/**
 * Serves the steps after the first when no editor was opened. Saving is offered only if at least
 * one work is chosen.
 */
function WorksBar({ state }: BarProps) {
  const { choice } = state;
  const exporter = state.exporter.value;
  return (
    <>
      <ExportStatus exporter={exporter} />
      <div class={css.bar}>
        <ActionPillButton label="上一步" compact testId="pc-back" onTap={() => state.goToStep(1)} />
        {choice.chosenWorks.value.length > 0 && (
          <ActionPillButton
            label="保存作品图到相册"
            primary
            compact
            busy={exporter.busy.value}
            testId="pc-save"
            onTap={() => void state.saveWorkImages()}
          />
        )}
      </div>
    </>
  );
}
