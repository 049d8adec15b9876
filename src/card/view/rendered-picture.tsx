import { useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { LoadErrorView } from '../../ui/pages/page-frames.tsx';
import { RemoteImage } from '../../ui/pictures/images.tsx';
import type { RenderImage } from '../service/creator-card-api.ts';
import css from './card-render.module.css';

interface RenderedPictureProps {
  readonly image: RenderImage;
  readonly label: string;
  readonly testId?: string;
}

/**
 * A picture that the service draws: as wide as its place and as high as it needs, square where its size is unknown.
 * The place stays empty when its link may not be followed.
 */
export function RenderedPicture({ image: { url, width, height }, label, testId }: RenderedPictureProps) {
  const { hosts } = useAppScope().api;
  const [retry, setRetry] = useState<() => void>();
  const address = hosts.parseTrustedUrl(url);
  const tryAgain = () => {
    setRetry(undefined);
    retry?.();
  };
  return (
    <div style={{ aspectRatio: width < 1 || height < 1 ? 1 : width / height }} data-testid={testId}>
      {address && (
        <RemoteImage
          url={address}
          width="100%"
          height="100%"
          fit="contain"
          label={label}
          priority
          placeholder={
            <div class={css.waiting}>
              <LoadErrorView message={retry && '图片加载失败。'} onRetry={tryAgain} />
            </div>
          }
          onFailure={(again) => setRetry(() => again)}
        />
      )}
    </div>
  );
}
