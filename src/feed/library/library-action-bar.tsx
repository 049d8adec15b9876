import { useLayoutEffect, useRef } from 'preact/hooks';
import { ActionPillButton, TextButton } from '../../ui/inputs/buttons.tsx';
import css from './library-action-bar.module.css';
import type { LibrarySelection } from './library-selection.ts';

/** The actions for the picked works. While one runs, no button can be tapped. */
export function LibraryActionBar({ selection }: { selection: LibrarySelection }) {
  const count = selection.selectedIds.value?.size ?? 0;
  const isBusy = selection.busy.value;
  const ifPicked = (action: () => Promise<void>) => (count > 0 && !isBusy ? () => void action() : undefined);
  const bar = useRef<HTMLDivElement>(null);
  // The button that had the focus is disabled now: the bar takes it over for keyboard users.
  useLayoutEffect(() => {
    if (isBusy) bar.current!.focus({ preventScroll: true });
  }, [isBusy]);
  return (
    <div ref={bar} class={css.bar} tabIndex={-1}>
      <p class={css.progress} role="status" data-testid="library-doing">
        {selection.progress.value}
      </p>
      <div class={css.buttons}>
        <span class={css.all}>
          <TextButton
            label="全选"
            testId="library-pick-all"
            onTap={isBusy ? undefined : () => selection.selectAll()}
          />
        </span>
        <ActionPillButton
          label={`删除（${count}）`}
          danger
          compact
          testId="library-delete"
          onTap={ifPicked(() => selection.deleteSelected())}
        />
        <ActionPillButton
          label="释放到公共图库"
          primary
          compact
          testId="library-release"
          onTap={ifPicked(() => selection.releaseSelected())}
        />
      </div>
    </div>
  );
}
