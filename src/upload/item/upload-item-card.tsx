/*
 * Lays out the selected picture's card and decides which parts exist at each stage. The picture
 * comes first; when it has settled, the tag section is drawn over several steps, and the other
 * sections follow after the last of them. Once the picture is uploading, processing or done, the
 * editing parts go and only the picture, its status and the error slot are left. The small
 * components at the end read the item's state and pass taps to the queue, the screen or its
 * actions.
 */
import { useComputed } from '@preact/signals';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { ActionPillButton, TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { SwitchRow } from '../../ui/inputs/switches.tsx';
import { ErrorSlot } from '../../ui/layers/messages.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import { ignoreTaps } from '../../ui/touch/ignore-taps.ts';
import { PoseSection } from '../pose/pose-section.tsx';
import { isItemInFlight, isRefusedItem } from '../queue/upload-item.ts';
import { ItemProgress } from '../screen/thumbnail-strip.tsx';
import { ItemLightingSection } from './item-lighting-section.tsx';
import { ItemPlaceSection } from './item-place-section.tsx';
import { ItemStagePanel } from './item-stage-panel.tsx';
import { itemStatusText } from './item-status.ts';
import { ItemTagSection } from './item-tag-section.tsx';
import type { ItemViewProps } from './item-view-props.ts';
import { ShootingParamsRow } from './shooting-params-row.tsx';
import css from './upload-item-card.module.css';

/** The first tag families are drawn in this many frames. Everything after them is below the screen. */
const tagSteps = 5;

/** The selected picture: its status, and everything the user can still change. */
export function UploadItemCard({ screen, item }: ItemViewProps) {
  // Filled by the time the layout effect runs, since the outer `div` is drawn in each case; the
  // `!` below relies on that.
  const card = useRef<HTMLDivElement>(null);
  // This card replaces that of the former picture: the second half of a double tap was not meant for it.
  useLayoutEffect(() => void ignoreTaps(card.current!), []);
  // The picture is drawn first, as the sections below take the phone a moment.
  const [isSettled, setSettled] = useState(false);
  // Either image will do: the thumbnail counts as long as there is no preview.
  const hasPicture = useComputed(() => (item.preview.value ?? item.thumbnail.value) !== undefined).value;
  // Only `ItemStagePanel` reports that the picture has settled, and it is drawn only with the
  // tools enabled. Without this condition, a picture with the tools off would stay unsettled for
  // good.
  const showsPicture = screen.setup.tools.value.isEnabled && hasPicture;
  // One step more than the tags need. Steps 1 to 5 draw the tag section with the `coming` class;
  // step 6 takes that class away and adds the sections below.
  const step = useDrawingSteps(tagSteps + 1, showsPicture && !isSettled);
  // This also decides who shows the notice: `ItemTagSection` has its own error slot with the same
  // test id, so the card draws one only when that section is absent.
  const isChangeable = useComputed(() => ['staging', 'ready', 'failed'].includes(item.now.stage)).value;
  return (
    <div ref={card} class={css.card} data-testid={`upload-item-${item.id}`}>
      {screen.setup.tools.value.isEnabled && (
        <ItemStagePanel screen={screen} item={item} onSettled={() => setSettled(true)} />
      )}
      <ItemStatus screen={screen} item={item} />
      {!isChangeable && <ErrorSlot message={screen.notice.value} busy={false} testId="upload-notice" />}
      {isChangeable && (
        <>
          <PictureActions screen={screen} item={item} />
          <div class={step > tagSteps ? '' : css.coming}>
            {step > 0 && <ItemTagSection screen={screen} item={item} />}
          </div>
          {step > tagSteps && (
            <>
              <ItemPlaceSection screen={screen} item={item} />
              <ItemLightingSection screen={screen} item={item} />
              <AiArtworkRow screen={screen} item={item} />
              <PoseSection screen={screen} item={item} />
              <ShootingParamsRow screen={screen} item={item} />
            </>
          )}
        </>
      )}
    </div>
  );
}

/**
 * A ready picture that isn't stuck has empty text and so no status row. A failed one can be
 * retried unless `isRefusedItem` says otherwise.
 */
function ItemStatus({ screen, item }: ItemViewProps) {
  const { now } = item;
  const hasFailed = now.stage === 'failed';
  const text = itemStatusText(now, item.progress.value, screen.queue.isStuck);
  return (
    <>
      {text && (
        <div class={css.status}>
          <span class={hasFailed ? css.failure : css.step} data-testid="upload-status">
            {text}
          </span>
          {hasFailed && !isRefusedItem(now) && (
            <TextLinkButton label="重试" testId="upload-retry" onTap={() => void screen.retry(item)} />
          )}
        </div>
      )}
      {isItemInFlight(now) && (
        <div class={css.progress}>
          <ItemProgress item={item} />
        </div>
      )}
    </>
  );
}

function PictureActions({ screen, item }: ItemViewProps) {
  const { actions, queue } = screen;
  // Gives a handler for the turn, or `undefined` when the picture can't be edited. The check is
  // made while rendering, not at the tap.
  const turn = (degrees: 90 | -90) =>
    actions.isItemEditable(item) ? () => queue.rotateItem(item, degrees) : undefined;
  // A picture in flight has to stay in the queue, and so does one during a running action. The
  // same flag sets the warning colour, so the button doesn't look active when it has no handler.
  const canRemove = !isItemInFlight(item.now) && !actions.busy.value;
  return (
    <div class={css.actions}>
      <ActionPillButton compact label="左转 90°" testId="upload-rotate-left" onTap={turn(-90)} />
      <ActionPillButton compact label="右转 90°" testId="upload-rotate-right" onTap={turn(90)} />
      <ActionPillButton
        compact
        danger={canRemove}
        icon={icons.trash}
        label="移出队列"
        testId="upload-remove"
        onTap={canRemove ? () => queue.removeItem(item) : undefined}
      />
    </div>
  );
}

/**
 * This switch goes through the screen's actions and not straight to `editItem`. The call is
 * asynchronous and nothing here waits for it.
 */
function AiArtworkRow({ screen, item }: ItemViewProps) {
  return (
    <SwitchRow
      label="这是 AI 生成的作品"
      value={item.now.isAiArtwork}
      testId="upload-ai"
      onChange={(isAi) => void screen.actions.setItemAiArtwork(item, isAi)}
    />
  );
}
