import { useState } from 'preact/hooks';
import { LoadErrorView } from '../pages/load-failures.tsx';
import type { PictureProps } from './images.tsx';
import css from './told-failure.module.css';

interface PictureFailure {
  /** Empty while the picture may still come. */
  readonly message: string;
  readonly onRetry: (() => void) | undefined;
  /** To be handed to the picture. */
  readonly onFailure: NonNullable<PictureProps['onFailure']>;
}

/** The message for a picture that failed to load, and its retry, if that can help. */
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

/** For a large picture: in its place stands a spinner, and after a failure the message with "重试". */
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
