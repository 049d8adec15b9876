import { blankMp4Traces } from './mp4-traces.ts';
import { blankWebmTraces } from './webm-traces.ts';

/** Overwrites metadata in a film, such as the location. The length stays, so that all offsets are right. */
export function blankFilmTraces(film: Buffer, ending: 'mp4' | 'webm'): void {
  if (ending === 'mp4') blankMp4Traces(film);
  else blankWebmTraces(film);
}
