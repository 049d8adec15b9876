import type { ApiClient } from '../net/api-client.ts';
import { ApiError } from '../net/api-error.ts';
import { News } from '../state/news.ts';
import { ArtworkApi } from './artwork-api.ts';
import type { Work } from './work.ts';
import { worksOf } from './work-store.ts';

export interface FailedDeletion {
  readonly error: ApiError;
  /** Nobody knows whether the work was deleted: the check after the failed request has failed too. */
  readonly isDoubtful: boolean;
}

const news = new News();

/**
 * Tells that a work was deleted. Lists leave it out by themselves; whoever shows a count of works loads it
 * again.
 */
export const onWorkDeleted = (listener: () => void): (() => void) => news.listen(listener);

/** Deletes a work for good and takes it out of all lists. Gives `undefined` when that has worked. */
export async function deleteWork(client: ApiClient, work: Work): Promise<FailedDeletion | undefined> {
  const api = new ArtworkApi(client);
  try {
    await api.deleteImage(work.imageId);
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    // The reply was lost, or another phone has deleted the work: loading it tells whether it is gone. Not
    // after somebody else has signed in.
    const isAsked = (error.fate === 'unknown' || error.status === 404) && worksOf(client).has(work);
    const answer = isAsked && (await api.fetchImageDetail(work.imageId).catch((reason: unknown) => reason));
    const isGone = answer instanceof ApiError && answer.isGone;
    if (!isGone) return { error, isDoubtful: answer instanceof ApiError };
  }
  work.delete();
  news.tell();
  return undefined;
}
