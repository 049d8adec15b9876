/*
 * Builds test photos and opens a service with shortcuts for the way of an upload: `stage` makes a
 * draft, `publish` turns it into a work, and `settled` waits for its picture. They send real forms
 * to the routes, so a test passes through the same steps as a client.
 */
import { randomUUID } from 'node:crypto';
import sharp, { type Exif } from 'sharp';
import type { Json } from '../core/area.ts';
import type { ServiceOptions } from '../main.ts';
import { openWorks } from '../works/test-works.ts';

interface PhotoLook {
  readonly colour?: string;
  readonly size?: readonly [width: number, height: number];
  readonly exif?: Exif;
}

/** A photo with a grain, like one from a camera. */
export async function takePhoto({ colour = '#3a7d44', size = [600, 400], exif = {} }: PhotoLook = {}) {
  const [width, height] = size;
  // The mean is a middle grey, which soft light leaves nearly unchanged, so the photo keeps its
  // colour on average and gets just the grain.
  const grain = { type: 'gaussian', mean: 128, sigma: 20 } as const;
  const noise = sharp({ create: { width, height, channels: 3, background: '#888', noise: grain } });
  return sharp({ create: { width, height, channels: 3, background: colour } })
    .composite([{ input: await noise.greyscale().png().toBuffer(), blend: 'soft-light' }])
    .jpeg({ quality: 90 })
    .withExif(exif)
    .toBuffer();
}

export const formWith = (
  field: string,
  bytes: Uint8Array,
  name = 'IMG_1.jpg',
  fields: Json = {},
): FormData => {
  const form = new FormData();
  for (const [key, value] of Object.entries(fields)) form.append(key, String(value));
  // The type says JPEG whatever the bytes are, so tests can also send other content under a wrong
  // type.
  form.append(field, new Blob([new Uint8Array(bytes)], { type: 'image/jpeg' }), name);
  return form;
};

/** The service with helpers for uploads. */
export async function openUploads(options?: Partial<ServiceOptions>) {
  const tavlo = await openWorks(options);
  const { call, get } = tavlo;
  const stage = async (who: 'demo' | 'other', bytes: Uint8Array, name?: string) =>
    (await call(who, 'POST', '/api/upload-drafts', formWith('file', bytes, name))).json;

  const { tags } = (await get('demo', '/api/catalog/tags')) as { tags: Json[] };
  // Root tags are skipped, because one may have the same name. An unknown name gives NaN.
  const tagId = (name: string) => Number(tags.find((tag) => tag.name === name && tag.parent_tag_id)?.tag_id);

  /** The final upload of a draft, with what a client always sends. */
  const publish = (
    who: 'demo' | 'other',
    draftId: unknown,
    fields: Json = {},
    key: string = randomUUID(),
  ) => {
    const form = new FormData();
    // `fields` comes last, so a test can replace any of these values. Without a key of its own, a
    // call gets a new one and counts as a new upload.
    const all = {
      from_draft: 1,
      upload_draft_id: draftId,
      is_ai_artwork: 0,
      watermark: 0,
      shooting_params_public: 1,
      tags: tagId('海边'),
      pending_tags: '[]',
      rotation_degrees: 0,
      ...fields,
    };
    for (const [name, value] of Object.entries(all)) form.append(name, String(value));
    return call(who, 'POST', '/api/upload', form, { 'x-tavlo-idempotency-key': key });
  };
  /** Waits until the upload is stored or has failed, and returns its status. */
  const settled = async (who: 'demo' | 'other', id: unknown): Promise<Json> => {
    // Has no limit of its own; the test's timeout ends it. Any answer other than `processing` is
    // returned, even an error without a status.
    for (;;) {
      const reply = await get(who, `/api/image/${id}/storage-status`);
      if (reply.status !== 'processing') return reply;
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  };
  return { ...tavlo, stage, publish, settled, tagId };
}
