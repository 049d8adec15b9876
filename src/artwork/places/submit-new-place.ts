import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { asJsonMapList } from '../../values/json.ts';
import { type ImagePlace, readImagePlace } from './image-place.ts';
import { type OutsidePlace, PlacesApi } from './places-api.ts';
import { showSimilarPlacesDialog } from './similar-places-dialog.tsx';

/**
 * Adds a place of the outside map to the library, where it waits for a review. Where there are similar ones,
 * the user may take one of these. It shows the result itself, and gives `undefined` when no place was added
 * or taken.
 */
export async function submitNewPlace(
  client: ApiClient,
  place: OutsidePlace,
  closed?: AbortSignal,
): Promise<ImagePlace | undefined> {
  const api = new PlacesApi(client);
  const create = async (isDistinct: boolean) => {
    const created = await api.createPlace(place, { isDistinct });
    if (created?.placeId === undefined) return undefined;
    return { ...created, cityCode: created.cityCode || place.cityCode };
  };
  try {
    const created = await create(false);
    showSnackMessage('新地点已提交，审核通过前只有你自己能看到。');
    return created;
  } catch (error) {
    const isSimilar =
      error instanceof ApiError && error.status === 409 && error.code === 'place_similar_exists';
    if (!isSimilar || closed?.aborted) return tellFailure(error);
    // A place without an id can't be chosen.
    const candidates = asJsonMapList(error.details.candidates).flatMap((json) => {
      const similar = readImagePlace(json);
      return similar?.placeId === undefined ? [] : [similar];
    });
    const choice = await showSimilarPlacesDialog(candidates);
    if (!choice || closed?.aborted) return undefined;
    if (choice === 'new') return create(true).catch(tellFailure);
    return { ...choice, cityCode: choice.cityCode || place.cityCode };
  }
}

function tellFailure(error: unknown): undefined {
  if (!(error instanceof ApiError)) throw error;
  showSnackMessage(error.message || '添加失败，请稍后重试。');
}
