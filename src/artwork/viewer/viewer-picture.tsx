import { useRef, useState } from 'preact/hooks';
import { Spinner } from '../../ui/look/spinner.tsx';
import { useRetries } from '../../ui/pages/load-failures.tsx';
import { usePictureFailure } from '../../ui/pictures/told-failure.tsx';
import { SteadyPicture } from '../pictures/steady-picture.tsx';
import { Zoomed } from './picture-stage.tsx';
import type { PictureZoom } from './picture-zoom.ts';
import { ViewerPillButton } from './viewer-frame.tsx';
import css from './viewer-picture.module.css';

interface ViewerPictureProps {
  /** From what the app has at once to what was asked for. */
  readonly links: readonly string[];
  /** No better one will join the links. */
  readonly isWhole: boolean;
  /** Of the picture in view; those beside it have none. */
  readonly zoom: PictureZoom | undefined;
  /** Beside the one in view it gets as good as it will be, rather than stay with what the app has. */
  readonly loadsAhead?: boolean;
  readonly isMirrored?: boolean;
  /** Why there is no better one; empty when nothing is known against it. */
  readonly loadError?: string;
  readonly onRetry?: () => void;
}

/** A picture, and what there is to say while it comes or when it doesn't. */
export function ViewerPicture(props: ViewerPictureProps) {
  const { links, isWhole, zoom, loadError, onRetry } = props;
  const [shown, setShown] = useState<string>();
  const { onFailure, ...failure } = usePictureFailure();
  const hasNone = isWhole && links.length === 0;
  const isThere = isWhole && !hasNone && shown === links.at(-1);
  const place = shown === undefined ? css.middle : css.below;
  const problem = loadError
    ? { message: loadError, onRetry }
    : hasNone
      ? { message: '图片加载失败。' }
      : failure.message && failure;
  return (
    <>
      <Zoomed zoom={zoom}>
        <div class={`${css.picture} ${props.isMirrored ? css.mirrored : ''}`}>
          <SteadyPicture
            links={links}
            isResting={!zoom && !props.loadsAhead}
            onShown={setShown}
            onFailure={onFailure}
          />
        </div>
      </Zoomed>
      {zoom && !isThere && (
        <div class={`${css.notice} ${place}`}>
          {problem ? <Problem {...problem} /> : <Spinner label="正在加载" late />}
        </div>
      )}
    </>
  );
}

function Problem({ message, onRetry }: { message: string; onRetry?: (() => void) | undefined }) {
  const box = useRef<HTMLDivElement>(null);
  useRetries(box, onRetry);
  return (
    <div ref={box} class={css.problem} role="alert">
      <p>{message}</p>
      {onRetry && <ViewerPillButton label="重试" testId="viewer-retry" onTap={onRetry} />}
    </div>
  );
}
