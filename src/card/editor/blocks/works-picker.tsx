/*
 * Shows a grid of works from which up to `most` can be picked, and hands over their ids on
 * confirmation. `WorksPickerState` holds the loaded pages and the choice; the view reads its
 * signals and sends taps and retries back to it. Nothing leaves the sheet before the confirm
 * button is tapped.
 */
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../../app-scope.ts';
import { useLoadOn } from '../../../state/use-load-on.ts';
import { useLoadedState } from '../../../state/use-screen-state.ts';
import { FilledButton } from '../../../ui/inputs/buttons.tsx';
import { SelectableImageTile } from '../../../ui/inputs/switches.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { LoadErrorView } from '../../../ui/pages/load-failures.tsx';
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { NearViewportGate } from '../../../ui/pictures/near-viewport-gate.tsx';
import { textOrEmpty } from '../../../values/json.ts';
import { SheetScroller } from '../sheets/editor-sheet.tsx';
import css from './works-picker.module.css';
import { WorksPickerState } from './works-picker-state.ts';

interface WorksPickerProps {
  /**
   * With 1, tapping another work replaces the choice; with more, taps on further works are ignored
   * once the limit is reached.
   */
  readonly most: number;
  /**
   * Gets the ids in the order of choosing. It is never called with an empty list, since the button
   * has no action then.
   */
  readonly onConfirm: (imageIds: readonly string[]) => void;
}

/** The user's public works, to be chosen for the card. */
export function WorksPicker({ most, onConfirm }: WorksPickerProps) {
  const app = useAppScope();
  const state = useLoadedState(() => new WorksPickerState(app, most));
  const scroller = useRef<HTMLDivElement>(null);
  useLoadOn(scroller, state.list);
  const works = state.list.items.value;
  const chosen = state.chosen.value;
  const error = state.list.loadError.value;
  // Stays true between pages while more are to come. This keeps the loading view below the grid,
  // and the text for an empty list appears only once the first page has come and no other follows.
  const isLoading = !works || state.list.hasMore.value;
  return (
    <>
      <SheetHeader
        title="我的作品"
        trailing={<span class={css.count}>{`${chosen.length} / ${most}`}</span>}
      />
      <SheetScroller fills scrollerRef={scroller}>
        {works?.length === 0 && !isLoading && <p class={css.empty}>还没有公开的作品</p>}
        <div class={css.grid}>
          {works?.map((work, place) => {
            // Serves as the key, for toggling and for the place in the choice: with `['d', 'b']`
            // chosen, the tile of b gets index 1, and one not chosen gets -1.
            const id = textOrEmpty(work.image_id);
            return (
              <SelectableImageTile
                key={id}
                image={
                  <NearViewportGate>
                    {(isNear) =>
                      isNear && (
                        <MediaImageView link={textOrEmpty(work.thumb_url)} width="100%" height="100%" />
                      )
                    }
                  </NearViewportGate>
                }
                label={`作品 ${place + 1}`}
                index={chosen.indexOf(id)}
                testId={`work-${id}`}
                onTap={() => state.toggle(id)}
              />
            );
          })}
        </div>
        {(error || isLoading) && <LoadErrorView message={error} onRetry={() => void state.retry()} />}
      </SheetScroller>
      <div class={css.confirm}>
        <FilledButton
          label="确定"
          testId="works-confirm"
          onTap={chosen.length > 0 ? () => onConfirm(chosen) : undefined}
        />
      </div>
    </>
  );
}
