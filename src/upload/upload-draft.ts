import { type ImagePlace, readImagePlace } from '../artwork/places/image-place.ts';
import {
  asJsonMap,
  asJsonMapList,
  isJsonObject,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../values/json.ts';

/** A place offered for a picture. */
export interface PlaceSuggestion extends ImagePlace {
  /** The service doesn't list this place yet: it has to be submitted before it can be chosen. */
  readonly isNew: boolean;
  /** Found for another picture of the same batch. */
  readonly isOfBatch: boolean;
  readonly raw: JsonObject;
}

/**
 * `undefined` for a place that can't be chosen: one without an id, unless it can be submitted as a new place.
 */
export function parsePlaceSuggestion(value: unknown): PlaceSuggestion | undefined {
  const raw = asJsonMap(value);
  const place = readImagePlace(raw);
  const isNew = raw.is_new === true;
  if (!place?.name || (place.placeId === undefined && !isNew)) return undefined;
  return { ...place, placeId: isNew ? undefined : place.placeId, isNew, isOfBatch: raw.batch === true, raw };
}

const parsePlaceSuggestions = (value: unknown) =>
  asJsonMapList(value).flatMap((place) => parsePlaceSuggestion(place) ?? []);

/** What the service found in a picture when it was uploaded. */
export interface StoredDraft {
  readonly draftId: string;
  /** Recognised as made by AI. */
  readonly aiDetected: boolean;
  /** The file itself is labelled as made by AI. */
  readonly hasAiLabel: boolean;
  /** The place from the photo's own data. */
  readonly autoPlace: PlaceSuggestion | undefined;
  readonly placeSuggestions: readonly PlaceSuggestion[];
}

export const readStoredDraft = (reply: JsonObject): StoredDraft => ({
  draftId: textOrEmpty(reply.draft_id),
  aiDetected: reply.ai_detected === true,
  hasAiLabel: reply.has_ai_label === true,
  autoPlace: reply.place_auto === true ? parsePlaceSuggestion(reply.place) : undefined,
  placeSuggestions: parsePlaceSuggestions(reply.place_suggestions),
});

/** What the user decides about a draft. */
export interface DraftChoices {
  readonly watermark: boolean;
  readonly isAiArtwork: boolean;
  readonly rotationDegrees: number;
  readonly placeId: number | undefined;
  readonly pose: JsonObject | undefined;
  readonly draftEdited: boolean;
  /** In ascending order. */
  readonly selectedTagIds: readonly number[];
  /** Not every service keeps this. */
  readonly shootingParamsPublic: boolean | undefined;
}

/** An unfinished upload, as the service lists it. */
export interface DraftEntry {
  readonly draftId: string;
  readonly queueOrder: number;
  readonly name: string;
  readonly sizeBytes: number;
  readonly hasAiLabel: boolean;
  readonly hasLighting: boolean;
  readonly choices: DraftChoices;
}

/**
 * The service gives only the id of a draft's place: name and city come from `known`, if it is the same place.
 */
export function placeOf({ placeId }: DraftChoices, known?: ImagePlace): ImagePlace | undefined {
  if (placeId === undefined) return undefined;
  return known?.placeId === placeId
    ? known
    : { placeId, name: '', cityName: '', cityCode: '', isPending: false };
}

export interface DraftsSummary {
  /** In the order of the queue. */
  readonly entries: readonly DraftEntry[];
  /** How many have a file that the service cannot read. */
  readonly unavailableCount: number;
}

const readDraft = (json: JsonObject): DraftEntry => ({
  draftId: textOrEmpty(json.draft_id),
  queueOrder: jsonIntOrNull(json.queue_order) ?? 0,
  name: textOrEmpty(json.name) || 'image.jpg',
  sizeBytes: jsonIntOrNull(json.size_bytes) ?? 0,
  hasAiLabel: json.has_ai_label === true,
  hasLighting: json.has_lighting === true,
  choices: {
    watermark: json.watermark !== false,
    isAiArtwork: json.is_ai_artwork === true,
    rotationDegrees: jsonIntOrNull(json.rotation_degrees) ?? 0,
    placeId: jsonIntOrNull(json.place_id),
    pose: isJsonObject(json.pose) ? json.pose : undefined,
    draftEdited: json.draft_edited === true,
    selectedTagIds: Array.isArray(json.selected_tag_ids)
      ? json.selected_tag_ids.flatMap((id) => jsonIntOrNull(id) ?? []).sort((a, b) => a - b)
      : [],
    shootingParamsPublic:
      typeof json.shooting_params_public === 'boolean' ? json.shooting_params_public : undefined,
  },
});

export const readDraftsSummary = (reply: JsonObject): DraftsSummary => ({
  entries: asJsonMapList(reply.items)
    .map(readDraft)
    .filter(({ draftId }) => draftId)
    .sort((a, b) => a.queueOrder - b.queueOrder),
  unavailableCount: jsonIntOrNull(reply.unavailable_count) ?? 0,
});
