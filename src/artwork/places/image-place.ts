import { isJsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';

/** Where a work was made. */
export interface ImagePlace {
  /** `undefined` for a place that is not in the service's list. */
  readonly placeId: number | undefined;
  readonly name: string;
  readonly cityName: string;
  readonly cityCode: string;
  /** Still waits for its review. */
  readonly isPending: boolean;
}

/** `null` when the work has no place. */
export function readImagePlace(place: unknown): ImagePlace | null {
  if (!isJsonObject(place)) return null;
  return {
    placeId: jsonIntOrNull(place.place_id),
    name: textOrEmpty(place.name),
    cityName: textOrEmpty(place.city_name),
    cityCode: textOrEmpty(place.city_code),
    isPending: place.pending === true,
  };
}
