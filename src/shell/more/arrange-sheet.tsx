import { useScreenState } from '../../state/use-screen-state.ts';
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { ToggleChip } from '../../ui/inputs/choices.tsx';
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { SheetBody, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { PathIcon } from '../../ui/look/icons.tsx';
import { ReorderList } from '../../ui/touch/reorder-list.tsx';
import css from './arrange-sheet.module.css';
import { type ArrangeRow, ArrangeState } from './arrange-state.ts';
import type { ArrangeStep } from './arranging.ts';
import type { MiniAppsLayout } from './mini-apps-layout.ts';
import type { MorePageState } from './more-page-state.ts';
import type { NavLayoutState } from './nav-layout-state.ts';

/** Lets the user rearrange the page, and saves what was changed. */
export async function openArrangeSheet(state: MorePageState, nav: NavLayoutState): Promise<void> {
  const layout = nav.layout.peek();
  if (!layout) return;
  const result = await showStyledBottomSheet<readonly ArrangeStep[] | 'reset'>((close) => (
    <ArrangeSheet layout={layout} onDone={close} />
  ));
  if (result === 'reset') await state.change(() => nav.resetPage(), '已恢复默认');
  else if (result) await state.change(() => nav.arrangePage(result), '已保存');
}

interface ArrangeSheetProps {
  readonly layout: MiniAppsLayout;
  readonly onDone: (result: readonly ArrangeStep[] | 'reset') => void;
}

function ArrangeSheet({ layout, onDone }: ArrangeSheetProps) {
  const state = useScreenState(() => new ArrangeState(layout));
  const buttons = (
    <div class={css.buttons}>
      <OutlinedButton label="恢复默认" testId="more-reset" onTap={() => onDone('reset')} />
      <FilledButton label="完成" testId="more-done" onTap={() => onDone(state.steps)} />
    </div>
  );
  return (
    <SheetBody footer={buttons}>
      <h2 class={css.title} id={useLayerTitleId()}>
        整理“{layout.moreLabel}”
      </h2>
      <ReorderList
        items={state.rows.value}
        renderItem={(row) => <Row row={row} state={state} />}
        onMove={(from, to) => state.move(from, to)}
        testId="more-editor-list"
      />
    </SheetBody>
  );
}

function Row({ row, state }: { row: ArrangeRow; state: ArrangeState }) {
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
