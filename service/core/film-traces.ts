import { blankMp4Traces } from './mp4-traces.ts';
import { blankWebmTraces } from './webm-traces.ts';

/** Blanks what a film says of its maker, where it stands: pictures and sound keep their places. */
export function blankFilmTraces(film: Buffer, ending: 'mp4' | 'webm'): void {
  if (ending === 'mp4') blankMp4Traces(film);
  else blankWebmTraces(film);
}
