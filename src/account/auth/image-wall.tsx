import { useEffect, useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { fetchRandomImageUrls } from '../../images/random-images.ts';
import { AuthPitch } from '../../ui/look/brand-splash.tsx';
import { AppWordmark } from '../../ui/look/wordmark.tsx';
import { RemoteImage } from '../../ui/pictures/images.tsx';
import css from './image-wall.module.css';

const wanted = 21;
const rows = [0, 1, 2];
/** Pixels per second of each row. */
const speeds = [23, 20, 25].map((speed) => speed * 1.2);
const tileStep = 74 + 10;
/** A row repeats after so many tiles. */
const round = 7;

/** One round slides out, while the others fill the width: a fifth more than there is, as rows begin beside the screen. */
function tilesFor(width: number): readonly number[] {
  const filling = Math.ceil((width * 1.2) / (tileStep * round));
  return Array.from({ length: round * (1 + filling) }, (_, index) => index);
}

/** Random works from the service drift slowly behind the head of the sign-in pages. */
export function AuthImageWall() {
  const { api, deps, lowDataMode } = useAppScope();
  const [images, setImages] = useState<readonly URL[]>([]);
  const [tiles] = useState(() => tilesFor(Math.max(screen.width, screen.height)));
  useEffect(() => {
    let isShown = true;
    fetchRandomImageUrls(api, wanted, { random: deps.random, lowDataMode: lowDataMode.value }).then(
      (urls) => {
        if (isShown) setImages(urls);
      },
      // Without pictures the wall stays dark.
      () => {},
    );
    return () => {
      isShown = false;
    };
  }, [api, deps, lowDataMode]);
  return (
    <div class={css.wall} data-testid="auth-wall">
      <div class={css.grid} aria-hidden="true">
        {rows.map((row) => (
          <div
            key={row}
            class={`${css.row} ${images.length > 0 ? css.moving : ''}`}
            style={{ animationDuration: `${(tileStep * round) / (speeds[row] ?? 24)}s` }}
          >
            {tiles.map((tile) => (
              <span key={tile} class={css.tile}>
                {images.length > 0 && (
                  <WallPicture url={images[(row * round + (tile % round)) % images.length]!} />
                )}
              </span>
            ))}
          </div>
        ))}
      </div>
      <div class={css.shade} />
      <div class={css.mark}>
        <AppWordmark height={30} onDark />
      </div>
      <div class={css.pitch}>
        <AuthPitch />
      </div>
    </div>
  );
}

function WallPicture({ url }: { url: URL }) {
  return <RemoteImage url={url} width="100%" height="100%" placeholder={<span />} />;
}
