/*
 * Opens a bottom sheet in which the user reorders, pins and hides tools, and sends nothing until a
 * footer button is tapped. The rows come from an `ArrangeState` that is filled from the layout as
 * it stood at opening and records every edit as a step. Both buttons go through `finish`: it wraps
 * the request of the nav state in `page.arrange`, and the sheet closes only when that gives true.
 * After a failure it stays open with its steps, so the same edits can be sent again.
 */
import { useScreenState } from '../../state/use-screen-state.ts';
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { ToggleChip } from '../../ui/inputs/choices.tsx';
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { ErrorSlot } from '../../ui/layers/messages.tsx';
import { SheetBody, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { PathIcon } from '../../ui/look/icons.tsx';
import { ReorderList } from '../../ui/touch/reorder-list.tsx';
import css from './arrange-sheet.module.css';
import { type ArrangeRow, ArrangeState } from './arrange-state.ts';
import type { MiniAppsLayout } from './mini-apps-layout.ts';
import type { MorePageState } from './more-page-state.ts';
import type { NavLayoutState } from './nav-layout-state.ts';

/** Lets the user rearrange the page, and saves what was changed. */
export async function openArrangeSheet(page: MorePageState, nav: NavLayoutState): Promise<void> {
  // Read once, without following the signal: a layout that arrives later does not shift the rows
  // under the user's finger. With no layout yet there is nothing to arrange, and no sheet opens.
  const layout = nav.layout.peek();
  if (!layout) return;
  await showStyledBottomSheet((close) => (
    <ArrangeSheet layout={layout} page={page} nav={nav} onDone={() => close()} />
  ));
}

interface ArrangeSheetProps {
  readonly layout: MiniAppsLayout;
  readonly page: MorePageState;
  readonly nav: NavLayoutState;
  readonly onDone: () => void;
}

function ArrangeSheet({ layout, page, nav, onDone }: ArrangeSheetProps) {
  const state = useScreenState(() => new ArrangeState(layout));
  // While this is true the list is inert and the reset button has no handler. `state.steps` is the
  // live array, so a step added after the request was built would be missing from it.
  const isBusy = state.busy.value;
  const finish = async (save: () => Promise<boolean>, message: string) => {
    // `arrange` turns an `ApiError` into false and gives its text to the callback, which puts it
    // into this sheet instead of a snack message. A refused sign-in gives false as well, without a
    // text.
    const change = () => page.arrange(save, message, (text) => state.showError(text));
    if (await state.finish(change)) onDone();
  };
  // Sends only the wish to reset; the steps recorded in this sheet are not part of it.
  const reset = () => void finish(() => nav.resetPage(), '已恢复默认');
  // The steps are replayed on the layout fetched at that moment, not on the one shown here.
  // Without any step the regrouped lists are still sent.
  const save = () => void finish(() => nav.arrangePage(state.steps), '已保存');
  const footer = (
    <>
      <ErrorSlot message={state.errorText.value} busy={isBusy} testId="more-editor-error" />
      <div class={css.buttons}>
        <OutlinedButton label="恢复默认" testId="more-reset" onTap={isBusy ? undefined : reset} />
        <FilledButton label="完成" busy={isBusy} testId="more-done" onTap={save} />
      </div>
    </>
  );
  return (
    <SheetBody footer={footer}>
      <h2 class={css.title} id={useLayerTitleId()}>
        整理“{layout.moreLabel}”
      </h2>
      <div inert={isBusy}>
        <ReorderList
          items={state.rows.value}
          renderItem={(row) => <Row row={row} state={state} />}
          onMove={(from, to) => state.move(from, to)}
          testId="more-editor-list"
        />
      </div>
    </SheetBody>
  );
}

function Row({ row, state }: { row: ArrangeRow; state: ArrangeState }) {
  // Hiding an entry also takes its pin away, so showing it again brings it back unpinned. An id
  // that a layout lists as both pinned and hidden counts as hidden, here as in `regroup`.
  const { id, label, icon, isPinned, isHidden } = row;
  return (
    <div class={`${css.row} ${isHidden ? css.hidden : ''}`} data-testid={`more-row-${id}`}>
      <span class={css.icon}>
        <PathIcon commands={icon} size={20} />
      </span>
      <span class={css.label}>{label}</span>
      <ToggleChip
        label="置顶"
        selected={isPinned && !isHidden}
        testId={`more-pin-${id}`}
        onTap={isHidden ? undefined : () => state.togglePin(row)}
      />
      <ToggleChip
        label={isHidden ? '已隐藏' : '隐藏'}
        selected={isHidden}
        testId={`more-hide-${id}`}
        onTap={() => state.toggleHidden(row)}
      />
    </div>
  );
}
