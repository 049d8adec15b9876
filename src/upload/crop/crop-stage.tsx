/*
 * Shows the picture with its crop box and turns fingers and arrow keys into changes of the
 * `CropState`. Keys and one-finger drags go through `begin` and then `dragTo`, in pixels of the
 * picture; other finger movements go to the state's zoom, in pixels of the screen. The box is
 * drawn from the state's signals, so the handlers never touch its elements. Fingers are followed
 * by listeners on the stage, which find the held part by its `data-grip` attribute.
 */
import type { TargetedEvent, TargetedKeyboardEvent } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { gripOf, type Point, pinchSlop } from '../../ui/touch/follow-grips.ts';
import { useBlobAddress } from '../pictures/use-blob-address.ts';
import { type CropCorner, type CropGrip, cropCorners } from './crop-rect.ts';
import css from './crop-stage.module.css';
import type { CropState } from './crop-state.ts';

interface CropStageProps {
  readonly state: CropState;
}

/** The picture with the crop box. One finger moves the box, two enlarge the picture. */
export function CropStage({ state }: CropStageProps) {
  const address = useBlobAddress(state.picture.value);
  const size = state.size.value;
  const room = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => followCropFingers(room.current!, state), [state]);
  // Waits for the size, which the layout needs. An observer also reports once when it starts, so
  // the zoom is laid out without any resize.
  useLayoutEffect(() => {
    if (!size) return;
    const observer = new ResizeObserver(([entry]) => state.zoom.layOut(entry!.contentRect, size));
    observer.observe(room.current!);
    return () => observer.disconnect();
  }, [state, size]);
  const { scale, x, y } = state.zoom.placement.value;
  // The state ignores this natural size if loading already gave one, as when the blob is a smaller
  // copy.
  const loaded = ({ currentTarget: { naturalWidth, naturalHeight } }: TargetedEvent<HTMLImageElement>) =>
    state.show({ width: naturalWidth, height: naturalHeight });
  return (
    <div class={css.stage}>
      <div ref={room} class={css.room}>
        <div
          class={`${css.picture} ${size ? '' : css.coming}`}
          style={{
            '--ratio': size ? size.width / size.height : 1,
            '--scale': scale,
            translate: `${x}px ${y}px`,
          }}
        >
          {address && (
            <img alt="" src={address} draggable={false} onLoad={loaded} onError={() => state.fail()} />
          )}
          <CropBox state={state} />
        </div>
      </div>
    </div>
  );
}

const cornerNames: Readonly<Record<CropCorner, string>> = {
  nw: '左上角',
  ne: '右上角',
  sw: '左下角',
  se: '右下角',
};

/** Placed in percent of the picture, which may have any size on the screen. */
function CropBox({ state }: CropStageProps) {
  const [size, rect] = [state.size.value, state.rect.value];
  if (!size || !rect) return null;
  const across = (pixels: number) => `${(pixels / size.width) * 100}%`;
  const down = (pixels: number) => `${(pixels / size.height) * 100}%`;
  // A box that starts at pixel 750 of a picture 3000 wide gets `left: 25%`, at any zoom.
  const place = { left: across(rect.x), top: down(rect.y), width: across(rect.w), height: down(rect.h) };
  const keys = (grip: CropGrip) => ({
    'data-grip': grip,
    onKeyDown: (event: TargetedKeyboardEvent<HTMLElement>) => dragWithKeys(event, state, grip),
  });
  return (
    <div class={css.box} style={place}>
      <button type="button" class={css.inside} aria-label="裁切框" data-testid="crop-box" {...keys('move')} />
      {cropCorners.map((corner) => (
        <button
          key={corner}
          type="button"
          class={`${css.handle} ${css[corner]}`}
          aria-label={cornerNames[corner]}
          data-testid={`crop-handle-${corner}`}
          {...keys(corner)}
        />
      ))}
    </div>
  );
}

const arrows: Readonly<Record<string, readonly [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** Each key press moves by a hundredth of the picture. */
function dragWithKeys(event: KeyboardEvent, state: CropState, grip: CropGrip): void {
  // Other keys, such as Tab, find no arrow and keep their usual effect.
  const [x, y] = arrows[event.key] ?? [];
  const size = state.size.peek();
  if (x === undefined || y === undefined || !size) return;
  event.preventDefault();
  // 40 pixels for a picture of 3000 × 4000; at least one, so that a small picture's box moves too.
  const step = Math.max(1, Math.max(size.width, size.height) / 100);
  // Begins anew with each press, so that presses add up; `dragTo` measures from the last
  // beginning.
  state.begin(grip);
  state.dragTo(x * step, y * step);
}

/**
 * One finger moves the box, even outside the picture. Two enlarge the picture and move it, from anywhere on
 * the stage, as a long picture is very narrow at first.
 */
function followCropFingers(room: HTMLElement, state: CropState): () => void {
  const stage = room.parentElement!;
  const fingers = new Map<number, Point>();
  // Set while a single finger holds the box or a corner. Once it has moved further than
  // `pinchSlop`, a second finger no longer turns the drag into a pinch.
  let held: { readonly start: Point; isUnderWay: boolean } | undefined;
  const pointOf = ({ clientX, clientY }: PointerEvent): Point => {
    const { left, top } = room.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  };
  const grip = () => gripOf([...fingers.values()]);

  const down = (event: PointerEvent) => {
    // A finger whose end was missed, as when the app was hidden, would count for ever.
    if (event.isPrimary) fingers.clear();
    if (event.button !== 0 || fingers.size === 2 || (fingers.size === 1 && held?.isUnderWay)) return;
    const start = pointOf(event);
    // Keeps the moves coming to the stage when the finger leaves it.
    stage.setPointerCapture(event.pointerId);
    fingers.set(event.pointerId, start);
    if (fingers.size === 2) {
      // The first finger wasn't meant to move the box: undo its drag.
      if (held) state.dragTo(0, 0);
      // Stays empty when one of the two fingers lifts, so the other one doesn't suddenly drag the
      // box.
      held = undefined;
      return;
    }
    const name = (event.target as Element).closest<HTMLElement>('[data-grip]')?.dataset.grip;
    held = name ? { start, isUnderWay: false } : undefined;
    if (name) state.begin(name as CropGrip);
  };
  const move = (event: PointerEvent) => {
    const size = state.size.peek();
    if (!fingers.has(event.pointerId) || !size) return;
    // Must be taken before the new point is stored, or both grips would be equal and the zoom
    // would see no movement.
    const before = grip();
    const point = pointOf(event);
    fingers.set(event.pointerId, point);
    if (!held) {
      state.zoom.drag(before, grip());
      return;
    }
    // The whole way since the finger came down, not the step since the last event, as `dragTo`
    // expects.
    const [x, y] = [point.x - held.start.x, point.y - held.start.y];
    held.isUnderWay ||= Math.hypot(x, y) > pinchSlop;
    // Measured on the screen, so it includes the zoom. If 3000 pixels are shown 300 px wide, it is
    // 0.1, and a finger's 30 px move the box by 300.
    const scale = room.firstElementChild!.getBoundingClientRect().width / size.width;
    if (scale > 0) state.dragTo(x / scale, y / scale);
  };
  const end = (event: PointerEvent) => void fingers.delete(event.pointerId);
  // Beside the picture the browser would scroll the page with two fingers.
  const hold = (event: TouchEvent) => {
    if (event.touches.length > 1 && event.cancelable) event.preventDefault();
  };

  // The controller itself serves as the listeners' options, because it has a `signal` property;
  // one `abort` removes them all.
  const undo = new AbortController();
  // Not passive, since `preventDefault` would have no effect otherwise.
  stage.addEventListener('touchstart', hold, { signal: undo.signal, passive: false });
  stage.addEventListener('pointerdown', down, undo);
  stage.addEventListener('pointermove', move, undo);
  stage.addEventListener('pointerup', end, undo);
  stage.addEventListener('pointercancel', end, undo);
  return () => undo.abort();
}
