import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonDoubleOrNull,
  jsonIntOrNull,
  textOrEmpty,
} from '../values/json.ts';
import type { ImagePlace } from './places/image-place.ts';
import {
  type PoseGuidance,
  parsePoseGuidance,
  parseShootingParams,
  type ShootingParams,
} from './shooting-notes.ts';
import { presentMoment } from './user-changes.ts';

export interface TagChip {
  readonly name: string;
  /** A hex colour; may be empty. */
  readonly color: string;
  readonly tagId: number | undefined;
}

const readTagChip = (tag: JsonObject): TagChip => ({
  name: textOrEmpty(tag.name),
  color: textOrEmpty(tag.color),
  tagId: jsonIntOrNull(tag.tag_id),
});

/** The user's like and favourite of a work, and its number of likes. */
export interface Reactions {
  readonly liked: boolean;
  readonly favorite: boolean;
  readonly likeCount: number;
}

/**
 * One work, as every list and page shows it: there is one object for each id, so that a like, an edit or a
 * deletion shows everywhere. What the service sent stands whole in `json`.
 */
export class Work {
  readonly imageId: string;
  readonly #json = signal<JsonObject>({});
  readonly json: ReadonlySignal<JsonObject> = this.#json;
  readonly #liked = signal(false);
  readonly liked: ReadonlySignal<boolean> = this.#liked;
  readonly #favorite = signal(false);
  readonly favorite: ReadonlySignal<boolean> = this.#favorite;
  readonly #likeCount = signal(0);
  readonly likeCount: ReadonlySignal<number> = this.#likeCount;
  readonly #gone = signal(false);
  /** Deleted, or not to be seen by this user: every list leaves it out. */
  readonly gone: ReadonlySignal<boolean> = this.#gone;
  #goneAt = 0;
  readonly #place = signal<ImagePlace | null | undefined>(undefined);
  /** `null` when the work has no place; `undefined` until that has loaded. */
  readonly place: ReadonlySignal<ImagePlace | null | undefined> = this.#place;

  readonly thumbUrl = computed(() => textOrEmpty(this.json.value.thumb_url) || this.imageUrl.value);
  readonly imageUrl = computed(() => textOrEmpty(this.json.value.image_url));
  /** The user who made it. */
  readonly uploaderId = computed(() => jsonIntOrNull(this.json.value.uploader_id));
  readonly takenDown = computed(() => this.json.value.taken_down === true);
  readonly reviewPending = computed(() => this.json.value.review_pending === true);
  readonly hasLighting = computed(() => this.json.value.has_lighting === true);
  /** Width by height; nothing when the service does not know it. */
  readonly aspectRatio = computed(() => jsonDoubleOrNull(this.json.value.aspect_ratio));
  readonly tags = computed(() => asJsonMapList(this.json.value.tags).map(readTagChip));

  constructor(imageId: string) {
    this.imageId = imageId;
  }

  /** The path of the work's page in the app. */
  get path(): string {
    return `/artwork/${this.imageId}`;
  }

  /** The description of the picture for screen readers. */
  get description(): string {
    return this.tags.value.map(({ name }) => name).join('、');
  }

  /** True only for what the service explicitly allows. */
  can(capability: string): boolean {
    return asJsonMap(this.json.value.capabilities)[capability] === true;
  }

  // Only the work's own page needs the fields below. They are no signals, to save memory in long lists.

  get isAiArtwork(): boolean {
    return this.json.value.is_ai_artwork === true;
  }

  get hasAiLabel(): boolean {
    return this.json.value.has_ai_label === true;
  }

  get watermarkOn(): boolean {
    return this.json.value.watermark !== false;
  }

  get lightingUrl(): string {
    return textOrEmpty(this.json.value.lighting_url);
  }

  get poseSketchUrl(): string {
    return textOrEmpty(this.json.value.pose_sketch_url);
  }

  get originalUrl(): string {
    return textOrEmpty(this.json.value.original_url);
  }

  get originalViewable(): boolean {
    return this.json.value.original_viewable === true && this.originalUrl !== '';
  }

  get shootingParams(): ShootingParams | undefined {
    return parseShootingParams(this.json.value.shooting_params);
  }

  /** `undefined` when the reply does not tell it. */
  get shootingParamsPublic(): boolean | undefined {
    const { shooting_params_public: isPublic } = this.json.value;
    return typeof isPublic === 'boolean' ? isPublic : undefined;
  }

  get poseGuidance(): PoseGuidance | undefined {
    return parsePoseGuidance(this.json.value);
  }

  /** Whether the work has a picture that may be shown. */
  get isDisplayable(): boolean {
    return !this.takenDown.value && this.thumbUrl.value !== '';
  }

  get reactions(): Reactions {
    return { liked: this.liked.value, favorite: this.favorite.value, likeCount: this.likeCount.value };
  }

  /** Takes over a reply. Only for `WorkStore`, which decides what a reply may change. */
  take(json: JsonObject): void {
    this.#json.value = json;
  }

  react({ liked, favorite, likeCount }: Partial<Reactions>): void {
    batch(() => {
      if (liked !== undefined) this.#liked.value = liked;
      if (favorite !== undefined) this.#favorite.value = favorite;
      if (likeCount !== undefined) this.#likeCount.value = likeCount;
    });
  }

  setPlace(place: ImagePlace | null): void {
    this.#place.value = place;
  }

  delete(): void {
    this.#gone.value = true;
    this.#goneAt = presentMoment();
  }

  /** A reply names the work. Where that was asked for after the work had gone, it is back. */
  reappear(askedAt: number): void {
    if (askedAt > this.#goneAt) this.#gone.value = false;
  }
}
