import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { FilledButton } from '../../ui/inputs/buttons.tsx';
import { FeaturePage, LoadErrorView, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import type { RenderImage } from '../service/creator-card-api.ts';
import css from './card-render.module.css';
import { type CardRender, CardRenderState } from './card-render-state.ts';

interface RenderSavePageProps {
  readonly title: string;
  readonly render: CardRender;
  readonly onClose: () => void;
}

/** Shows pictures of a card and saves them to the album. */
export function RenderSavePage({ title, render, onClose }: RenderSavePageProps) {
  const app = useAppScope();
  const state = useLoadedState(() => new CardRenderState(app, render));
  const images = state.images.value;
  const message = state.loadError.value;
  return (
    <FeaturePage title={title} onBack={onClose}>
      <MiniAppPageBody>
        {!images && !message && <LoadErrorView />}
        {!images && message && (
          <p class={css.failure} data-testid="render-error">
            {message}
          </p>
        )}
        {images?.map((image, index) => (
          <div key={index} class={css.item}>
            <RenderedPicture image={image} label={`${title}，第 ${index + 1} 张`} />
            <FilledButton
              label="保存到相册"
              testId={`render-save-${index}`}
              onTap={state.busy.value ? undefined : () => void state.saveImage(image, index)}
            />
          </div>
        ))}
      </MiniAppPageBody>
    </FeaturePage>
  );
}

interface RenderedPictureProps {
  readonly image: RenderImage;
  readonly label: string;
  readonly testId?: string;
}

/** As wide as its place and as high as the picture needs; square where its size is unknown. */
export function RenderedPicture({ image: { url, width, height }, label, testId }: RenderedPictureProps) {
  const ratio = width < 1 || height < 1 ? 1 : width / height;
  return (
    <div style={{ aspectRatio: ratio }} data-testid={testId}>
      <MediaImageView link={url} width="100%" height="100%" fit="contain" label={label} priority />
    </div>
  );
}
