/*
 * Draws the editor page for the shoot plan of one queue. One state object is handed to the form,
 * the buttons and the sections below, so they all read the same signals, and taps go back to it as
 * method calls. As long as `reply` is empty, the load error view takes the page, with the state's
 * own message and retry; once a plan is there, `Plan` lays out the whole editor.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { DraftRestoreBar } from '../../ui/inputs/form-rows.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { ErrorSlot, NoticeBanner } from '../../ui/layers/messages.tsx';
import { ArrivingContent } from '../../ui/pages/arriving-content.tsx';
import { PillTag } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, SectionHeading } from '../../ui/pages/page-frames.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import { ShootPlanReferenceCard } from '../plan-reference-card.tsx';
import { LongImageButton, PrintPlanButton, SharePlanButton } from '../plan-share/plan-buttons.tsx';
import type { PlanItem, ShootPlan } from '../shoot-plan.ts';
import { ConditionsSection } from './conditions-section.tsx';
import { PlanFormCard } from './plan-form-card.tsx';
import css from './shoot-plan-editor.module.css';
import { ShootPlanEditorState } from './shoot-plan-editor-state.ts';

/** The plan for a shoot after the pictures of one queue. */
export function ShootPlanEditor({ queueId }: { queueId: number }) {
  const app = useAppScope();
  // The hook gets a function instead of a finished state, so drawing the component again doesn't
  // by itself construct another state here.
  const state = useFollowingState(() => new ShootPlanEditorState(app, queueId));
  const reply = state.reply.value;
  return (
    <MiniAppPageBody testId="sp-page">
      {reply ? (
        <Plan plan={reply} state={state} />
      ) : (
        <LoadErrorView message={state.loadError.value} onRetry={state.retry.value} />
      )}
    </MiniAppPageBody>
  );
}

/**
 * `plan` has been checked by the caller, so nothing here has to handle a missing reply. The long
 * image, print and share buttons take the state as their plan, not the reply, because what they
 * open needs the form's present content and a way to save the rest first.
 */
function Plan({ plan, state }: { plan: ShootPlan; state: ShootPlanEditorState }) {
  return (
    <>
      <PillTag text="拍摄策划单" fill="var(--soft-pink)" colour="var(--ink)" height={22} />
      <h1 class={css.title} id={usePageTitleId()}>
        {plan.queueName}
      </h1>
      <ArrivingContent>
        {state.offersDraft && (
          <DraftRestoreBar onRestore={() => state.restoreDraft()} onDiscard={() => state.discardDraft()} />
        )}
      </ArrivingContent>
      <div class={css.actions}>
        <SaveButton state={state} />
        <LongImageButton plan={state} />
        <PrintPlanButton plan={state} />
        <SharePlanButton plan={state} />
      </div>
      <Status state={state} />
      <PlanFormCard state={state} />
      <ConditionsSection state={state} />
      <References items={plan.items} state={state} />
    </>
  );
}

/**
 * The button has a tap handler only while something is unsaved and the state isn't busy. With
 * `hasUnsaved` true and `busy` true it shows the busy label and does nothing, so a second tap
 * can't start another save.
 */
function SaveButton({ state }: { state: ShootPlanEditorState }) {
  const isBusy = state.busy.value;
  return (
    <ActionPillButton
      label={isBusy ? '正在保存…' : '保存'}
      primary
      compact
      fillWidth
      testId="sp-save"
      onTap={state.hasUnsaved.value && !isBusy ? () => void state.save() : undefined}
    />
  );
}

/** Whether the last save has worked. */
function Status({ state }: { state: ShootPlanEditorState }) {
  // The error and the busy flag decide several parts below. The notice of success needs no error,
  // no running work and a finished save, so it can't stand beside an error. The button for the
  // newest content stays visible while busy but loses its handler.
  const message = state.errorText.value;
  const isBusy = state.busy.value;
  return (
    <div class={css.status}>
      <ErrorSlot message={message} busy={isBusy} testId="sp-error" />
      {state.isOutdated.value && (
        <ActionPillButton
          label="载入最新内容"
          compact
          testId="sp-newest"
          onTap={isBusy ? undefined : () => void state.showNewest()}
        />
      )}
      {!message && !isBusy && state.wasSaved.value && <NoticeBanner message="已保存。" testId="sp-saved" />}
    </div>
  );
}

/**
 * The position in the list serves as the key, since an item's own `index` falls back to 0 when the
 * service sends none and could then occur twice. An empty list still gets its heading, with a
 * count of 0, and the notice below it.
 */
function References({ items, state }: { items: readonly PlanItem[]; state: ShootPlanEditorState }) {
  return (
    <>
      <SectionHeading title={`例图 ${items.length} 张`} />
      {items.length === 0 && <NoticeBanner message="队列里还没有图片，先回队列添加例图。" />}
      <RowBlocks rows={items.map((item, place) => ({ item, place }))} rowHeight={34}>
        {({ item, place }) => <ShootPlanReferenceCard key={place} item={item} colours={state.colours} />}
      </RowBlocks>
    </>
  );
}
