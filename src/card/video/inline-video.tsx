import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { asksForLessMotion } from '../../platform/phone-events.ts';
import { useIsSeen } from '../../ui/layers/layers.tsx';
import { usePictureAddress } from '../../ui/pictures/images.tsx';
import css from './inline-video.module.css';
import { Film, offerFilm, playingFilm } from './playing-film.ts';

interface InlineVideoProps {
  readonly link: string;
  /** Shown until the film plays, and in its place when it can't. */
  readonly posterLink: string;
  readonly fit: 'cover' | 'contain';
  /** Which point of the picture stays in sight when its edges are cut off, as a style writes it. */
  readonly focus?: string;
  readonly ground: string;
  /** Only one film in the page plays at a time: the one with the highest priority. */
  readonly priority: number;
  readonly loops?: boolean;
  /** The user has asked for the film in spite of low data mode. */
  readonly playsInLowData?: boolean;
  readonly onEnd?: () => void;
  readonly onFailure?: () => void;
}

/** A silent film that plays by itself, when no other one does. Fills its parent. */
export const InlineVideo = (props: InlineVideoProps) => <FilmView key={props.link} {...props} />;

function FilmView(props: InlineVideoProps) {
  const { link, posterLink, fit, focus = '50% 50%', ground, loops = false } = props;
  const { api, deps, lowDataMode } = useAppScope();
  const [film] = useState(() => new Film(props.priority));
  const [outcome, setOutcome] = useState<'ended' | 'failed'>();
  const [isShown, setShown] = useState(false);
  const url = api.hosts.parseTrustedUrl(link);
  const savesData = lowDataMode.value && !props.playsInLowData;
  const isAllowed = !deps.isTestRun && !asksForLessMotion() && !savesData;
  const isReady = useIsSeen() && isAllowed && url !== undefined && !outcome;
  useEffect(() => (isReady ? offerFilm(film) : undefined), [film, isReady]);

  const playing = playingFilm.value;
  const hasPlayer = useRef(false);
  // A paused film keeps its player, and an ended one too: it still shows the last picture.
  const isKept = hasPlayer.current && (playing === undefined || outcome === 'ended');
  hasPlayer.current = outcome !== 'failed' && (playing === film || isKept);

  const poster = usePictureAddress(posterLink);
  const look = { objectFit: fit, objectPosition: focus };
  return (
    <div
      class={css.video}
      style={{ background: ground }}
      data-testid={isShown ? 'card-video-playing' : 'card-video-poster'}
    >
      {poster && <img class={css.layer} style={look} src={poster} alt="" data-testid="card-video-cover" />}
      {url && hasPlayer.current && (
        <Player
          address={deps.mediaAddress(url)}
          style={look}
          loops={loops}
          isPlaying={playing === film}
          onShown={setShown}
          onEnd={() => {
            setOutcome('ended');
            props.onEnd?.();
          }}
          onFailure={() => {
            setOutcome('failed');
            props.onFailure?.();
          }}
        />
      )}
    </div>
  );
}

interface PlayerProps {
  readonly address: string;
  readonly style: { readonly objectFit: string; readonly objectPosition: string };
  readonly loops: boolean;
  readonly isPlaying: boolean;
  /** Whether there is a picture to see. */
  readonly onShown: (isShown: boolean) => void;
  readonly onEnd: () => void;
  readonly onFailure: () => void;
}

function Player({ address, style, loops, isPlaying, onShown, onEnd, onFailure }: PlayerProps) {
  const video = useRef<HTMLVideoElement>(null);
  useLayoutEffect(() => {
    const element = video.current!;
    return () => {
      // Merely removing the element would leave its player and connection open.
      element.pause();
      element.removeAttribute('src');
      element.load();
      onShown(false);
    };
  }, []);
  useEffect(() => {
    const element = video.current!;
    if (!isPlaying) return element.pause();
    element.play().catch((error: unknown) => {
      // Other errors are ignored: a pause may interrupt the start, and unplayable films call `onError`.
      if (error instanceof DOMException && error.name === 'NotAllowedError') onFailure();
    });
  }, [isPlaying]);
  return (
    <video
      ref={video}
      class={css.layer}
      style={style}
      src={address}
      muted
      playsInline
      loop={loops}
      disableRemotePlayback
      onPlaying={({ currentTarget: { videoWidth, videoHeight } }) => {
        onShown(videoWidth > 0 && videoHeight > 0);
      }}
      onEnded={onEnd}
      onError={onFailure}
    />
  );
}
