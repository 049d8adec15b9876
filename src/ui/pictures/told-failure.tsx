import { useState } from 'preact/hooks';
import { LoadErrorView } from '../pages/page-frames.tsx';
import type { PictureProps } from './images.tsx';
import css from './told-failure.module.css';

/** For a large picture: until it is there, its place says how it stands, and offers another try. */
export function useToldFailure(): Pick<PictureProps, 'placeholder' | 'onFailure'> {
  const [retry, setRetry] = useState<() => void>();
  const tryAgain = () => {
    setRetry(undefined);
    retry?.();
  };
  return {
    placeholder: (
      <div class={css.place}>
        <LoadErrorView message={retry && '图片加载失败。'} onRetry={tryAgain} />
      </div>
    ),
    onFailure: (again) => setRetry(() => again),
  };
}
