import { useState } from 'preact/hooks';
import { LoadErrorView } from '../pages/load-failures.tsx';
import type { PictureProps } from './images.tsx';
import css from './told-failure.module.css';

interface PictureFailure {
  /** Empty while the picture may still come. */
  readonly message: string;
  readonly onRetry: (() => void) | undefined;
  /** For the picture. */
  readonly onFailure: NonNullable<PictureProps['onFailure']>;
}

/** How a picture stands that cannot be had, and the way on where there is one. */
export function usePictureFailure(): PictureFailure {
  const [failure, setFailure] = useState<{ readonly retry: (() => void) | undefined }>();
  const retry = failure?.retry;
  const tryAgain = () => {
    setFailure(undefined);
    retry?.();
  };
  return {
    message: failure ? '图片加载失败。' : '',
    onRetry: retry && tryAgain,
    onFailure: (again) => setFailure({ retry: again }),
  };
}

/** For a large picture: until it is there, its place says how it stands, and offers another try. */
export function useToldFailure(): Pick<PictureProps, 'placeholder' | 'onFailure'> {
  const { onFailure, ...failure } = usePictureFailure();
  return {
    placeholder: (
      <div class={css.place}>
        <LoadErrorView {...failure} />
      </div>
    ),
    onFailure,
  };
}
