import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { colourStatusBar } from '../../platform/status-bar.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { night } from '../../ui/look/colours.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { useRetries } from '../../ui/pages/load-failures.tsx';
import type { Work } from '../work.ts';
import type { WorkOrigin } from '../work-origin.ts';
import { showActionMenu } from './action-menu.tsx';
import css from './artwork-detail-screen.module.css';
import { ArtworkDetailState } from './artwork-detail-state.ts';
import { DetailSheet } from './detail-sheet.tsx';
import { ImageStage } from './image-stage.tsx';

export interface ArtworkDetailProps extends WorkOrigin {
  /** The list in which the work was tapped, and its place there. */
  readonly images: readonly Work[];
  readonly initialIndex: number;
  readonly onClose: () => void;
}

/** The page of one work; a swipe leads to the next one of its list. */
export function ArtworkDetailScreen({ source, query, ...page }: ArtworkDetailProps) {
  const app = useAppScope();
  const state = useFollowingState(() => new ArtworkDetailState(app, { ...page, afterDrawing }));
  const openMenu = () => void showActionMenu(app, state, { source, query });
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => colourStatusBar(night), []);
  useRetries(element, () => void state.load());
  // So that the arrow keys work at once, before a button has the focus.
  useLayoutEffect(() => element.current!.focus({ preventScroll: true }), []);
  const followKeys = ({ key }: KeyboardEvent) => {
    if (key === 'ArrowLeft' || key === 'ArrowRight') state.show(key === 'ArrowLeft' ? -1 : 1);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys are for those who can't swipe.
    <div ref={element} class={css.page} tabIndex={-1} onKeyDown={followKeys}>
      <h1 class="for-readers" id={usePageTitleId()}>
        作品
      </h1>
      <ImageStage state={state} />
      <div class={css.bar}>
        <Pressable class={`${css.button} ${css.more}`} label="更多" testId="detail-more" onTap={openMenu}>
          <PathIcon commands={icons.more} size={18} filled />
        </Pressable>
        <Counter state={state} />
        <Pressable class={css.button!} label="关闭" testId="detail-close" onTap={page.onClose}>
          <PathIcon commands={icons.close} size={18} />
        </Pressable>
      </div>
      <DetailSheet state={state} />
    </div>
  );
}

function Counter({ state }: { state: ArtworkDetailState }) {
  const count = state.images.value.length;
  if (count < 2) return null;
  return (
    <p class={css.counter} aria-live="polite" data-testid="detail-counter">
      {state.index.value + 1} / {count}
    </p>
  );
}

/** Two frames: the first draws the change, the second begins after that. */
const afterDrawing = (listener: () => void) =>
  void requestAnimationFrame(() => requestAnimationFrame(listener));
