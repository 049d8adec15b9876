/*
 * Shows a bottom sheet in which a photo is moved and zoomed under a round mask and then saved as
 * the avatar. AvatarCropState owns the photo, the view (scale and offset) and the upload; the
 * components here pass it sizes, gestures and taps, and redraw from its signals. The stage must
 * report its width before the photo can be fitted, and that happens through a ResizeObserver. The
 * sheet closes through `onClose`, whose argument becomes the result of the promise.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { FilledButton, OutlinedButton, Pressable, RoundSymbolButton } from '../../ui/inputs/buttons.tsx';
import { Slider } from '../../ui/inputs/slider.tsx';
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { ErrorSlot, InlineMessageBox } from '../../ui/layers/messages.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { followGrips } from '../../ui/touch/follow-grips.ts';
import css from './avatar-crop-sheet.module.css';
import { type AvatarCropResult, AvatarCropState, type AvatarUpload } from './avatar-crop-state.ts';
import { baseScale, maxScale, minScale } from './crop-geometry.ts';
import { createPhotoCutter } from './photo-cutter.ts';

/**
 * Lets the user choose the part of a photo that becomes the avatar, and saves it; `undefined` when cancelled.
 */
export const showAvatarCropSheet = (
  photo: Blob,
  upload: AvatarUpload,
): Promise<AvatarCropResult | undefined> =>
  showStyledBottomSheet<AvatarCropResult>(
    (close) => <AvatarCropSheet photo={photo} upload={upload} onClose={close} />,
    { testId: 'avatar-crop-page' },
  );

interface AvatarCropProps {
  readonly photo: Blob;
  readonly upload: AvatarUpload;
  /**
   * Called without an argument for cancel, with `repick` to choose another photo; `saved` comes
   * from the state once the upload has succeeded.
   */
  readonly onClose: (result?: AvatarCropResult) => void;
}

function AvatarCropSheet({ photo, upload, onClose }: AvatarCropProps) {
  const state = useLoadedState(() => new AvatarCropState(createPhotoCutter(photo), upload, onClose));
  // An unreadable photo can be saved too: the picked file is then uploaded uncut. While the photo
  // is still being opened neither condition holds, and the button is disabled.
  const canSave = state.isUnreadable.value || state.photo.value !== undefined;
  return (
    <div class={css.sheet}>
      <div class={css.header}>
        <h2 class={css.title} id={useLayerTitleId()}>
          头像
        </h2>
        <Pressable class={css.close!} label="关闭" testId="avatar-crop-close" onTap={() => onClose()}>
          <PathIcon commands={icons.close} size={16} strokeWidth={2} />
        </Pressable>
      </div>
      {state.isUnreadable.value ? (
        <InlineMessageBox message="无法读取这张图片，请换一张。" />
      ) : (
        <>
          <Stage state={state} />
          <ZoomRow state={state} />
        </>
      )}
      <div class={css.repick}>
        <OutlinedButton label="重新选择" testId="avatar-crop-repick" onTap={() => onClose('repick')} />
      </div>
      <div class={css.error}>
        <ErrorSlot message={state.errorText.value} busy={state.busy.value} testId="avatar-crop-error" />
      </div>
      <div class={css.buttons}>
        <OutlinedButton label="取消" testId="avatar-crop-cancel" onTap={() => onClose()} />
        <FilledButton
          label="保存"
          busy={state.busy.value}
          testId="avatar-crop-save"
          onTap={canSave ? () => void state.save() : undefined}
        />
      </div>
    </div>
  );
}

function Stage({ state }: { state: AvatarCropState }) {
  const stage = useRef<HTMLDivElement>(null);
  // A ResizeObserver also reports once when it starts to observe, so the first layout needs no
  // call of its own. Later reports, as after turning the phone, fit the photo anew; a report with
  // an unchanged width is ignored by `layOut`.
  useLayoutEffect(() => {
    const element = stage.current!;
    const size = new ResizeObserver(() => state.layOut(element.clientWidth));
    size.observe(element);
    const endGestures = followGrips(element, {
      drag: (from, to) => state.drag(from, to),
      zoomBy: (factor, centre) => state.zoomBy(factor, centre),
    });
    // Both hold on to the element and the state, so they end together when the stage goes away or
    // gets another state.
    return () => {
      size.disconnect();
      endGestures();
    };
  }, [state]);
  return (
    <div ref={stage} class={css.stage} data-testid="avatar-crop-stage">
      {state.photo.value ? <Photo state={state} /> : <Spinner label="正在读取" />}
      <div class={css.mask} />
    </div>
  );
}

/** The photo is drawn into the canvas once. Dragging and zooming only change the canvas' transform. */
function Photo({ state }: { state: AvatarCropState }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // Stage draws this component once the photo is there, so the value can't be undefined.
  const photo = state.photo.value!;
  useLayoutEffect(() => {
    // The size has to be read before the transfer, which detaches the bitmap and leaves its width
    // and height at 0. For the same reason the effect depends on the photo alone: running it again
    // with the same bitmap would throw.
    const { width, height } = photo.picture;
    Object.assign(canvas.current!, { width, height });
    canvas.current!.getContext('bitmaprenderer')!.transferFromImageBitmap(photo.picture);
  }, [photo]);
  // Turns the photo's own size into CSS pixels at scale 1. With a width of 4000 and a factor of
  // 0.08 the canvas is 320px wide, and a view scale of 2 shows it at 640px. The translation stands
  // before the scale, so x and y are screen pixels and are not multiplied by it.
  const factor = baseScale(photo, state.stage.value);
  const { scale, x, y } = state.view.value;
  return (
    <canvas
      ref={canvas}
      class={css.photo}
      style={{
        width: `${photo.width * factor}px`,
        height: `${photo.height * factor}px`,
        transform: `translate(${x}px, ${y}px) scale(${scale})`,
      }}
    />
  );
}

/**
 * Minus divides by what plus multiplies with, so one undoes the other while no limit cuts in: 1
 * becomes 1.2 and then 1 again. Two taps on plus ask for 1.44.
 */
const zoomStep = 1.2;

/** Laid out while the photo still loads, though hidden: the sheet must not grow under the finger. */
function ZoomRow({ state }: { state: AvatarCropState }) {
  // The buttons and the slider give no centre, so they zoom around the middle of the stage. The
  // state ignores them while there is no photo or a save is running. The slider takes its value
  // from the view, so it also follows a pinch on the stage.
  return (
    <div class={`${css.zoom} ${state.photo.value ? '' : css.waiting}`}>
      <RoundSymbolButton symbol="−" label="缩小" onTap={() => state.zoomBy(1 / zoomStep)} />
      <Slider
        label="缩放"
        min={minScale}
        max={maxScale}
        step="any"
        value={state.view.value.scale}
        testId="avatar-crop-zoom"
        onInput={(scale) => state.zoomTo(scale)}
      />
      <RoundSymbolButton symbol="+" label="放大" onTap={() => state.zoomBy(zoomStep)} />
    </div>
  );
}
