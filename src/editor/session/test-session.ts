/*
 * Builds an editor session that runs without a network or real pixels. Texts stand for picture
 * files: fetchBytes delivers them as bytes, openText reads their size, and the other operations
 * return tiny blank pictures. testSession joins these parts and also returns the log of requests,
 * in which work ids and links stand in the order they were asked for. The session is closed when
 * the test finishes.
 */
import { onTestFinished } from 'vitest';
import { ApiError } from '../../net/api-error.ts';
import type { JsonObject } from '../../values/json.ts';
import type { PictureFile } from '../pixels/picture-plan.ts';
import { type PictureWork, UnreadablePicture } from '../pixels/picture-work.ts';
import { ScreenPicture } from '../pixels/screen-picture.ts';
import { readEditorConfig } from './editor-config.ts';
import { EditorSession, type PickedEntry } from './editor-session.ts';

/** In these tests a picture file is a text such as "400x300". Other texts are unreadable. */
async function openText(blob: Blob): Promise<PictureFile> {
  // "400x300" gives 400 and 300. "HEIC" gives NaN and no height, so it is refused, as is a size of
  // 0.
  const [width, height] = (await blob.text()).split('x').map(Number);
  if (!width || !height) throw new UnreadablePicture();
  return { kind: 'file', file: blob, width, height, isReduced: false, isOpaque: true };
}

export const screenPicture = (width = 1, height = 1, name = '') =>
  new ScreenPicture({ width, height, blob: new Blob([name]) });

const textWork: PictureWork = {
  open: async (file) => ({ file: await openText(file), preview: screenPicture() }),
  preview: async () => screenPicture(),
  openCopy: async () => {},
  mark: async () => screenPicture(),
  // Returns one picture for each rectangle, so results can be matched to cuts by index.
  cut: async (_parent, rects) => rects.map(() => screenPicture()),
  encode: async (_plan, type) => new Blob(['file'], { type }),
  end() {},
};

/**
 * The number makes the key, so two photos in one test need different ones.
 */
export const photo = (number: number, content = '400x300'): PickedEntry => ({
  source: { kind: 'device', key: `d:${number}`, workId: '', label: '', blob: new Blob([content]) },
  thumbUrl: '',
});

export const pickedWork = (id: string): PickedEntry => ({
  source: { kind: 'work', key: `w:${id}`, workId: id, label: '' },
  thumbUrl: `/thumb/${id}`,
});

interface TestOptions {
  readonly edit?: JsonObject;
  /** The service's details of each work. */
  readonly details?: Readonly<Record<string, JsonObject>>;
  /** The file at each link; a number is an error status. */
  readonly files?: Readonly<Record<string, string | number>>;
  readonly work?: Partial<PictureWork>;
}

export function testSession({ edit, details = {}, files = {}, work }: TestOptions = {}) {
  const asked: string[] = [];
  const session = new EditorSession({
    config: readEditorConfig(edit),
    async fetchWorkDetail(workId) {
      asked.push(workId);
      return details[workId]!;
    },
    async fetchBytes(link) {
      asked.push(link);
      // A link without an entry yields no bytes, as TextEncoder encodes undefined as nothing. It
      // then counts as an unreadable file, not as a failed request.
      const file = files[link]!;
      if (typeof file === 'number') throw new ApiError(file, 'failed', '图片加载失败。');
      return new TextEncoder().encode(file);
    },
    // The test's own operations come last and so replace the default ones of the same name.
    startWork: () => ({ ...textWork, ...work }),
  });
  onTestFinished(() => session.close());
  return { session, asked };
}
