import { randomUUID } from 'node:crypto';
import { isJsonObject } from '../../src/values/json.ts';
import { badRequest, type Json, Refusal, type ServiceContext, type StoredFile } from '../core/area.ts';
import type { HasLeft } from '../core/leavers.ts';
import { readFlag, wholeOf } from '../core/read-fields.ts';
import type { Photo } from './read-photo.ts';
import type { NamedFile } from './tickets.ts';

/** The user's choices for a draft, in the format that clients send and read. */
interface Choices {
  queue_order: number;
  watermark: boolean;
  is_ai_artwork: boolean;
  rotation_degrees: number;
  place_id: number | null;
  pose: Json | null;
  draft_edited: boolean;
  selected_tag_ids: number[];
  /** Whether the camera settings are public; null when no client has ever said so. */
  shooting_params_public: boolean | null;
}

/** An uploaded picture that isn't published yet. */
export interface Draft extends Choices {
  readonly id: string;
  readonly userId: number;
  readonly name: string;
  readonly size: number;
  /** The names of the stored files; `lighting` is empty without a diagram. */
  readonly file: string;
  lighting: string;
  readonly photo: Photo;
}

export const mostDrafts = 50;
const longestPose = 50_000;
const mostTags = 500;

/** Reads a clockwise rotation; refuses anything but quarter turns. */
export function readRotation(value: unknown): number {
  const degrees = wholeOf(value);
  if (![-90, 0, 90, 180].includes(degrees ?? NaN)) throw badRequest('图片只能转 90° 或 180°。');
  return degrees ?? 0;
}

/** Reads each field of a change. Missing fields stay as they are. */
const readers: { readonly [key in keyof Choices]: (fields: Json) => Choices[key] } = {
  queue_order: (fields) => wholeOf(fields.queue_order) ?? 0,
  watermark: (fields) => readFlag(fields, 'watermark'),
  is_ai_artwork: (fields) => readFlag(fields, 'is_ai_artwork'),
  rotation_degrees: (fields) => readRotation(fields.rotation_degrees),
  place_id: (fields) => wholeOf(fields.place_id) ?? null,
  pose: ({ pose }) => {
    if (!isJsonObject(pose)) return null;
    if (JSON.stringify(pose).length > longestPose) throw badRequest('动作说明太长了，请缩短后再保存。');
    return pose;
  },
  draft_edited: (fields) => readFlag(fields, 'draft_edited'),
  selected_tag_ids: ({ selected_tag_ids: ids }) =>
    Array.isArray(ids) ? ids.slice(0, mostTags).flatMap((id) => wholeOf(id) ?? []) : [],
  shooting_params_public: (fields) => readFlag(fields, 'shooting_params_public'),
};

/** All drafts. Each is visible to its owner only. */
export class Drafts {
  readonly #context: ServiceContext;

  constructor(context: ServiceContext) {
    this.#context = context;
    // Older data lacks this field.
    for (const draft of this.#all) draft.shooting_params_public ??= null;
  }

  get #all(): Draft[] {
    return this.#context.store.section('upload-drafts', () => ({ all: [] as Draft[] })).all;
  }

  of(userId: number): Draft[] {
    return this.#all.filter((one) => one.userId === userId);
  }

  forget(hasLeft: HasLeft): void {
    for (const draft of this.#all.filter(({ userId }) => hasLeft(userId))) this.remove(draft);
  }

  /** The drafts whose file is still complete. */
  readable(userId: number): Draft[] {
    return this.of(userId).filter((one) => this.#context.store.findFile(one.file)?.size === one.size);
  }

  add(userId: number, file: NamedFile, photo: Photo, choices: Partial<Choices>): Draft {
    const own = this.readable(userId);
    if (own.length >= mostDrafts) {
      const message = `最多保存 ${mostDrafts} 张未完成的图片，请先上传或移出一些。`;
      throw new Refusal(409, 'upload_drafts_full', message);
    }
    const draft: Draft = {
      id: randomUUID(),
      userId,
      name: file.name,
      size: file.size,
      file: this.#context.store.keepFile(file, photo.ending),
      lighting: '',
      photo,
      queue_order: Math.max(-1, ...own.map((one) => one.queue_order)) + 1,
      watermark: false,
      is_ai_artwork: photo.hasAiLabel,
      rotation_degrees: 0,
      place_id: null,
      pose: null,
      draft_edited: false,
      selected_tag_ids: [],
      shooting_params_public: null,
      ...choices,
    };
    this.#all.push(draft);
    return draft;
  }

  get(id: unknown, userId: number): Draft {
    const draft = this.of(userId).find((one) => one.id === id);
    if (!draft) throw new Refusal(404, 'upload_draft_not_found', '这张图片的暂存已失效，请重新上传。');
    return draft;
  }

  /** The draft's file. Refuses when it is missing or incomplete. */
  fileOf({ file, size }: Draft): StoredFile {
    const found = this.#context.store.findFile(file);
    if (!found) throw new Refusal(409, 'upload_draft_file_missing', '暂存的图片已丢失，请重新上传。');
    if (found.size !== size) throw new Refusal(409, 'upload_draft_corrupt', '暂存的图片已损坏，请重新上传。');
    return found;
  }

  change(draft: Draft, fields: Json): void {
    const read = Object.entries(readers).filter(([key]) => fields[key] !== undefined);
    Object.assign(draft, Object.fromEntries(read.map(([key, reader]) => [key, reader(fields)])));
  }

  setLighting(draft: Draft, file: string): void {
    this.#context.store.removeFile(draft.lighting);
    draft.lighting = file;
  }

  remove(draft: Draft): void {
    this.release(draft);
    for (const name of [draft.file, draft.lighting]) this.#context.store.removeFile(name);
  }

  /** Removes the draft but not its files, which now belong to the published work. */
  release(draft: Draft): void {
    this.#all.splice(this.#all.indexOf(draft), 1);
  }
}
