import type { TargetedEvent, TargetedKeyboardEvent } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { usePictureAddress } from '../pictures/use-picture-address.ts';
import { type CropCorner, type CropGrip, cropCorners } from './crop-rect.ts';
import css from './crop-stage.module.css';
import type { CropState } from './crop-state.ts';

interface CropStageProps {
  readonly state: CropState;
}

/** The picture as large as there is room, under the box that fingers move. */
export function CropStage({ state }: CropStageProps) {
  const address = usePictureAddress(state.picture.value);
  const size = state.size.value;
  const stage = useRef<HTMLDivElement>(null);
  useEffect(() => followCropDrags(stage.current!, state), [state]);
  const loaded = ({ currentTarget: { naturalWidth, naturalHeight } }: TargetedEvent<HTMLImageElement>) =>
    state.show({ width: naturalWidth, height: naturalHeight });
  return (
    <div class={css.room}>
      <div
        ref={stage}
        class={`${css.picture} ${size ? '' : css.coming}`}
        style={{ '--ratio': size ? size.width / size.height : 1 }}
      >
        {address && (
          <img alt="" src={address} draggable={false} onLoad={loaded} onError={() => state.fail()} />
        )}
        <CropBox state={state} />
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

/** In parts of the picture, whatever size that has on the screen. */
function CropBox({ state }: CropStageProps) {
  const [size, rect] = [state.size.value, state.rect.value];
  if (!size || !rect) return null;
  const across = (pixels: number) => `${(pixels / size.width) * 100}%`;
  const down = (pixels: number) => `${(pixels / size.height) * 100}%`;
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

/** One hundredth of the picture at a time. */
function dragWithKeys(event: KeyboardEvent, state: CropState, grip: CropGrip): void {
  const [x, y] = arrows[event.key] ?? [];
  const size = state.size.peek();
  if (x === undefined || y === undefined || !size) return;
  event.preventDefault();
  const step = Math.max(1, Math.max(size.width, size.height) / 100);
  state.begin(grip);
  state.dragTo(x * step, y * step);
}

/** One finger at a time, wherever it goes after it has taken hold. */
function followCropDrags(stage: HTMLElement, state: CropState): () => void {
  const undo = new AbortController();
  let held: { readonly pointer: number; readonly x: number; readonly y: number } | undefined;
  const down = (event: PointerEvent) => {
    const grip = (event.target as Element).closest<HTMLElement>('[data-grip]')?.dataset.grip;
    if (!grip || event.button !== 0 || (held && !event.isPrimary)) return;
    stage.setPointerCapture(event.pointerId);
    held = { pointer: event.pointerId, x: event.clientX, y: event.clientY };
    state.begin(grip as CropGrip);
  };
  const move = (event: PointerEvent) => {
    const size = state.size.peek();
    if (event.pointerId !== held?.pointer || !size) return;
    const scale = stage.getBoundingClientRect().width / size.width;
    if (scale > 0) state.dragTo((event.clientX - held.x) / scale, (event.clientY - held.y) / scale);
  };
  const end = (event: PointerEvent) => {
    if (event.pointerId === held?.pointer) held = undefined;
  };
  stage.addEventListener('pointerdown', down, undo);
  stage.addEventListener('pointermove', move, undo);
  stage.addEventListener('pointerup', end, undo);
  stage.addEventListener('pointercancel', end, undo);
  return () => undo.abort();
}
