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
  /** Files of the picture, from the one that can be drawn at once to the sharpest. */
  readonly links: readonly string[];
  /** `links` is complete: no sharper file will join it. */
  readonly isWhole: boolean;
  /** The zoom of the picture in view; `undefined` for its neighbours. */
  readonly zoom: PictureZoom | undefined;
  /** Loads the sharpest file for a neighbour of the picture in view too. */
  readonly loadsAhead?: boolean;
  readonly isMirrored?: boolean;
  /** Why the sharper files are not known; empty without a failure. */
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
