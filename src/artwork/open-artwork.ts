import type { AppScope } from '../app-scope.ts';
import type { Work } from '../images/work.ts';

/** Where a list of works comes from: a work's page finds the neighbours by it. */
export type WorkSource =
  'single' | 'search' | 'ranking' | 'library' | 'works' | 'profile' | 'favorites' | 'history';

interface OpenArtworkOptions {
  readonly source?: WorkSource;
  /** What the list was asked for with, without its page size. */
  readonly query?: Readonly<Record<string, string>>;
}

/** Opens a work out of the list in which it was tapped. */
export function openArtworkFromList(
  app: Pick<AppScope, 'openPath'>,
  works: readonly Work[],
  index: number,
  _options: OpenArtworkOptions = {},
): void {
  const work = works[index];
  if (work) app.openPath(`/artwork/${work.imageId}`);
}
