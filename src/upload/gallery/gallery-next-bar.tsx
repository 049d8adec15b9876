/*
 * Shows the count of chosen photos next to the button that goes on, both read from the shared
 * picker state.
 */
import { FilledButton } from '../../ui/inputs/buttons.tsx';
import css from './gallery-next-bar.module.css';
import type { GalleryPickerState } from './gallery-picker-state.ts';

interface GalleryNextProps {
  readonly state: GalleryPickerState;
  readonly onNext: () => void;
}

export function GalleryNextBar({ state, onNext }: GalleryNextProps) {
  // With nothing chosen the button gets no `onTap`; with 2 chosen its label is "下一步（2）".
  const count = state.selection.value.length;
  return (
    <div class={css.bar}>
      <span class={css.count} role="status" data-testid="gallery-count">
        {state.countText.value}
      </span>
      <span class={css.next}>
        <FilledButton
          label={count > 0 ? `下一步（${count}）` : '下一步'}
          busy={state.busy.value}
          testId="gallery-next"
          onTap={count > 0 ? onNext : undefined}
        />
      </span>
    </div>
  );
}
