import { LoadErrorView } from '../ui/pages/page-frames.tsx';
import type { LiveSearch } from './live-search.ts';

/** Stands where a search that has failed would show what it found. */
export function SearchFailure({ search }: { search: Pick<LiveSearch<unknown>, 'failure' | 'search'> }) {
  const failure = search.failure.value;
  return failure ? <LoadErrorView message={failure} onRetry={() => void search.search()} /> : null;
}
