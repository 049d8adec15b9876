/*
 * Shows one render as a page of pictures, each with its own button for the album. A
 * CardRenderState made from the app scope and the render holds what changes: the pictures, the
 * load error, the retry and whether a saving runs. The page reads its signals and hands a tap back
 * to saveImage, with the picture and its index.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { FilledButton } from '../../ui/inputs/buttons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { FeaturePage, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import css from './card-render.module.css';
import { type CardRender, CardRenderState } from './card-render-state.ts';
import { RenderedPicture } from './rendered-picture.tsx';

interface RenderSavePageProps {
  readonly title: string;
  readonly render: CardRender;
  readonly onClose: () => void;
}

/** Shows pictures of a card and saves them to the album. */
export function RenderSavePage({ title, render, onClose }: RenderSavePageProps) {
  const app = useAppScope();
  const state = useLoadedState(() => new CardRenderState(app, render));
  // While this has no value, the error view takes the place of the pictures, even before there is
  // a message. An empty list counts as loaded and shows neither.
  const images = state.images.value;
  const message = state.loadError.value;
  return (
    <FeaturePage title={title} onBack={onClose}>
      <MiniAppPageBody>
        {!images && (
          <div data-testid={message && 'render-error'}>
            <LoadErrorView message={message} onRetry={state.retry.value} />
          </div>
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
