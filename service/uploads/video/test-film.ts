import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

interface FilmLook {
  readonly seconds?: number;
  /** The height of the black bars above and below. */
  readonly bars?: number;
  /** Without pictures, only with sound. */
  readonly isBlind?: boolean;
  /** Marked as an HDR film. */
  readonly isBright?: boolean;
}

/** Makes a film that shows one colour after another, in the format of a phone. */
export function makeFilm(
  colours: readonly string[],
  { seconds = 1.2, bars = 0, isBlind = false, isBright = false }: FilmLook = {},
): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-film-'));
  const path = join(folder, 'film.mp4');
  const scenes = colours.flatMap((colour) => [
    '-f',
    'lavfi',
    '-i',
    `color=${colour}:s=320x240:r=10:d=${seconds}`,
  ]);
  const order = colours.map((_, place) => `[${place}]`).join('');
  const bar = bars > 0 ? `,pad=iw:ih+${2 * bars}:0:${bars}` : '';
  const light = isBright ? ',setparams=color_primaries=bt2020:color_trc=smpte2084:colorspace=bt2020nc' : '';
  const whole = `${order}concat=n=${colours.length}${bar},format=yuv420p${light}`;
  const picture = [...scenes, '-filter_complex', whole];
  const sound = ['-f', 'lavfi', '-i', 'sine=d=1'];
  try {
    execFileSync('ffmpeg', ['-v', 'error', ...(isBlind ? sound : picture), '-threads', '1', path]);
    return readFileSync(path);
  } finally {
    rmSync(folder, { recursive: true });
  }
}
