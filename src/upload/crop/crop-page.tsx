/*
 * Opens a page on which a crop box is drawn over a picture, and settles its promise when the page
 * closes. `CropState` holds the picture, its size and the box. The stage changes the box, and the
 * page reads it back when the user applies it. Going back or cancelling closes without a
 * rectangle.
 */
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { pushPage } from '../../ui/layers/layers.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import css from './crop-page.module.css';
import { CropStage } from './crop-stage.tsx';
import { type CropRequest, CropState } from './crop-state.ts';

/** Lets the user choose a part of a picture; `undefined` when they go back. */
export const showCropPage = (request: CropRequest): Promise<PixelRect | undefined> =>
  pushPage<PixelRect>((close) => <CropPage request={request} onClose={close} />);

interface CropPageProps {
  readonly request: CropRequest;
  readonly onClose: (rect?: PixelRect) => void;
}

function CropPage({ request, onClose }: CropPageProps) {
  const state = useLoadedState(() => new CropState(request));
  const failure = state.errorText.value;
  // The size arrives with the loaded data or, failing that, once the browser has decoded the
  // picture. Until then there is no box to hand over, so the apply button gets no tap handler.
  const isReady = state.size.value !== undefined && !failure;
  return (
    <FeaturePage title={request.title} onBack={() => onClose()} testId="upload-crop-page">
      <div class={css.body}>
        <div class={css.panel}>
          {failure ? (
            <p class={css.failure} role="alert">
              {failure}
            </p>
          ) : (
            <CropStage state={state} />
          )}
          {!failure && !isReady && (
            <span class={css.waiting}>
              <Spinner label="正在读取图片" />
            </span>
          )}
        </div>
        <NoticeBanner message={request.hint} />
        <ChosenSize state={state} />
        <div class={css.buttons}>
          <OutlinedButton label="取消" testId="crop-cancel" onTap={() => onClose()} />
          <FilledButton
            label="应用裁切"
            testId="crop-apply"
            onTap={isReady ? () => onClose(state.rect.peek()) : undefined}
          />
        </div>
      </div>
    </FeaturePage>
  );
}

/**
 * Reads the box here and not in `CropPage`, so that a drag doesn't redraw the whole page for a
 * line of text.
 */
function ChosenSize({ state }: { readonly state: CropState }) {
  const rect = state.rect.value;
  return (
    <p class={css.size} data-testid="crop-size">
      {rect && `裁切尺寸：${rect.w} × ${rect.h}`}
    </p>
  );
}
