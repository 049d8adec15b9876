import type { ApiClient } from '../net/api-client.ts';
import { ApiError } from '../net/api-error.ts';
import { News } from '../state/news.ts';
import { ArtworkApi } from './artwork-api.ts';
import type { Work } from './work.ts';
import { worksOf } from './work-store.ts';

export interface FailedDeletion {
  readonly error: ApiError;
  /** The work may be gone all the same: nothing that was asked about it has been answered. */
  readonly isDoubtful: boolean;
}

const news = new News();

/** A work is no more: lists leave it out by themselves, but who counts works has to ask again. */
export const onWorkDeleted = (listener: () => void): (() => void) => news.listen(listener);

/** Deletes a work for good. Gives nothing once it is no more, and takes it out of all lists. */
export async function deleteWork(client: ApiClient, work: Work): Promise<FailedDeletion | undefined> {
  const api = new ArtworkApi(client);
  try {
    await api.deleteImage(work.imageId);
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    // Of a deletion whose answer was lost, or that somebody else has done, the work itself tells. Whoever has
    // signed in meanwhile is told nothing of it.
    const isAsked = (error.fate === 'unknown' || error.status === 404) && worksOf(client).has(work);
    const answer = isAsked && (await api.fetchImageDetail(work.imageId).catch((reason: unknown) => reason));
    const isGone = answer instanceof ApiError && answer.isGone;
    if (!isGone) return { error, isDoubtful: answer instanceof ApiError };
  }
  work.delete();
  news.tell();
  return undefined;
}
