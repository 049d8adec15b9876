/*
 * Draws the sheet over the picture and turns finger moves and taps into calls on the sheet's
 * state. A drag runs from the listeners to `sheet.drag`, which takes the measured heights once and
 * publishes a clamped height; that height comes back here as an inline translate. Letting go
 * clears it, and the classes then place the sheet as open or closed. The bar and the panel read
 * the same work, so a like given in one shows in the other.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { firstCharacters } from '../../ui/inputs/characters.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { AvatarCircle } from '../../ui/pictures/images.tsx';
import { AxisDragListener } from '../../ui/touch/drag-tracking.tsx';
import type { ArtworkDetailState } from './artwork-detail-state.ts';
import css from './detail-sheet.module.css';
import { InfoPanel } from './info-panel.tsx';

/** The height of the strip with the handle, above the sheet's body. */
const stripHeight = 44;

/** The work's details and actions: a bar at the foot of the page that opens into a panel. */
export function DetailSheet({ state }: { state: ArtworkDetailState }) {
  const { sheet } = state;
  const box = useRef<HTMLDivElement>(null);
  const bar = useRef<HTMLDivElement>(null);
  const isExpanded = sheet.isExpanded.value;
  const dragHeight = sheet.dragHeight.value;
  const isDragged = dragHeight !== undefined;
  // With the parent's bottom at 800 and the sheet's top at 700, `now` is 800 - 700 - 44 = 56. The
  // rectangle includes the translate, so a sheet caught in mid-slide gives the height it has at
  // that moment. The edge is the parent's because the sheet's own bottom moves along with it.
  const measure = () => {
    const { top, height } = box.current!.getBoundingClientRect();
    const { bottom } = box.current!.offsetParent!.getBoundingClientRect();
    const collapsed = bar.current!.offsetHeight;
    return { now: bottom - top - stripHeight, collapsed, expanded: height - stripHeight };
  };
  // Opening and closing hide the control that has the focus: the handle takes it over.
  useLayoutEffect(() => {
    // The handle is picked by its place in the markup: it must stay the first button in the box.
    const [handle, ...others] = box.current!.querySelectorAll<HTMLElement>('button');
    if (others.some((control) => control === document.activeElement)) handle!.focus({ preventScroll: true });
  }, [isExpanded]);
  // Both drag areas share these handlers. The strip can be dragged in either state, the bar only
  // while the sheet is closed.
  const drag = {
    tracker: sheet.tracker,
    onUpdate: (way: number) => sheet.drag(way, measure),
    // Without a speed `endDrag` takes 0, and the height alone decides: between 56 and 600 the
    // sheet opens from 328 up.
    onEnd: (speed: number | undefined) => sheet.endDrag(speed),
  };
  const looks = [css.sheet, isExpanded && css.expanded, isDragged && css.dragged];
  // A box 644 high, dragged to a body height of 256, moves down by 644 - (256 + 44) = 344, which
  // leaves 300 in view. `transitionend` bubbles, so the target is compared: a transition of
  // something inside the sheet must not count as the sheet's own and hide the panel too early.
  return (
    <div
      ref={box}
      class={looks.filter(Boolean).join(' ')}
      style={isDragged ? { translate: `0 calc(100% - ${dragHeight + stripHeight}px)` } : undefined}
      data-testid="detail-sheet"
      onTransitionEnd={(event) => event.target === event.currentTarget && sheet.rest()}
    >
      <AxisDragListener {...drag} class={css.strip}>
        <Pressable
          class={css.handle!}
          label={isExpanded ? '收起' : '展开'}
          testId="detail-handle"
          onTap={sheet.onTap(() => sheet.toggle())}
        >
          <span class={css.tab} />
        </Pressable>
      </AxisDragListener>
      <div class={css.body}>
        <AxisDragListener {...drag} canStart={() => !sheet.isExpanded.peek()} class={css.bar}>
          <div ref={bar} class={css.barContent} inert={isExpanded} data-testid="detail-mbar">
            <InfoBar state={state} />
          </div>
        </AxisDragListener>
        {(sheet.isPanelShown.value || isExpanded || isDragged) && (
          <div class={css.scroller} data-testid="detail-full">
            <InfoPanel state={state} work={state.currentImage.value} />
          </div>
        )}
      </div>
    </div>
  );
}

/**
 * The bar lies in a drag area, so its taps go through `sheet.onTap`. Otherwise a drag that ends on
 * a button could also open the sheet or like the work.
 */
function InfoBar({ state }: { state: ArtworkDetailState }) {
  const work = state.currentImage.value;
  // While the uploader is unknown the button stays but has no text, hence the label; later the
  // name speaks for itself.
  const uploader = state.loader.uploaderOf(work);
  const isLiked = work.liked.value;
  const { sheet } = state;
  return (
    <>
      <Pressable
        class={css.who!}
        label={uploader ? undefined : '展开'}
        testId="detail-expand"
        onTap={sheet.onTap(() => sheet.setExpanded(true))}
      >
        {uploader && (
          <>
            <AvatarCircle
              link={uploader.avatarUrl}
              name={firstCharacters(uploader.displayName.trim(), 1)}
              size={24}
              textSize={11}
            />
            <span class={css.name}>{uploader.displayName}</span>
          </>
        )}
      </Pressable>
      {state.loader.offers(work, 'can_like') && (
        <Pressable
          class={`${css.like} ${isLiked ? css.liked : ''}`}
          label="点赞"
          isOn={isLiked}
          testId="detail-mbar-like"
          onTap={sheet.onTap(() => void state.actionsOf(work).toggleLike())}
        >
          <PathIcon commands={icons.heart} size={22} filled={isLiked} />
        </Pressable>
      )}
    </>
  );
}
