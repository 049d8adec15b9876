/*
 * Removes what leavers have left behind: their cards, versions and style imports first, then the
 * files those snapshots named, then style shares and visits.
 */
import type { HasLeft } from '../core/leavers.ts';
import { openFileAt } from '../core/picture-files.ts';
import type { CardSnapshot } from './card-history.ts';
import { filmOf } from './films.ts';
import type { CardDesk } from './shown-card.ts';
import { StyleImports } from './styles/style-imports.ts';
import { StyleShares } from './styles/style-shares.ts';
import { Visits } from './visits.ts';

function filesOf({ page, looks, blocks }: CardSnapshot): string[] {
  const pictures = [page.background.picture, ...blocks.flatMap((block) => block.pictures)];
  const films = [looks.motion_video_url, looks.intro_video_url].map(filmOf);
  // Pictures without a file of their own are skipped, and so is a missing background picture.
  const own = pictures.flatMap((picture) => (picture && 'file' in picture ? picture.file : []));
  return [...own, ...films, openFileAt(looks.motion_poster_url)];
}

/** Deletes the cards of those who have left, in all versions, and their visits to those of others. */
export function forgetCards(desk: CardDesk, hasLeft: HasLeft): void {
  const { book, history, files, context } = desk;
  // Each forget hands back the snapshots it dropped; without them the files' names would be lost.
  const gone = [book, history, new StyleImports(desk)].flatMap((kept) => kept.forget(hasLeft));
  for (const file of gone.flatMap(filesOf)) files.remove(file);
  new StyleShares(context).forget(hasLeft);
  new Visits(context).forget(hasLeft);
}
