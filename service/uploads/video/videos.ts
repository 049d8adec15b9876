import { randomUUID } from 'node:crypto';
import { mkdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { notFound, Refusal, type ServiceContext, type StoredFile } from '../../core/area.ts';
import { distinctSamples } from './distinct-samples.ts';
import { readSamples, secondsOf, writeFrames } from './ffmpeg.ts';

const anHour = 3_600_000;
const mostFrames = 60;

interface Analysis {
  readonly token: string;
  /** The time of each frame in the film, in seconds. */
  readonly times: readonly number[];
}

/** An uploaded film with the pictures taken from it. */
interface Video {
  readonly token: string;
  readonly userId: number;
  readonly folder: string;
  readonly path: string;
  readonly removed: AbortController;
  /** Kept for repeated requests, in case a reply got lost. */
  analysis?: Promise<Analysis> | undefined;
  /** The token of the finished analysis. */
  analysisToken?: string | undefined;
  end?: NodeJS.Timeout;
}

/**
 * Films that users take pictures from. Each is deleted when the app says so, an hour after its last request,
 * or when the service starts again.
 */
export class Videos {
  readonly #context: ServiceContext;
  readonly #all = new Set<Video>();

  constructor(context: ServiceContext) {
    this.#context = context;
  }

  add(userId: number, file: StoredFile): string {
    const token = randomUUID();
    const folder = join(this.#context.store.incoming, `video-${token}`);
    const path = join(folder, 'film');
    mkdirSync(folder, { recursive: true });
    renameSync(file.path, path);
    const video: Video = { token, userId, folder, path, removed: new AbortController() };
    this.#all.add(video);
    this.#keep(video);
    return token;
  }

  /** Keeps the film for another hour. */
  #keep(video: Video): void {
    clearTimeout(video.end);
    if (this.#all.has(video)) video.end = setTimeout(() => void this.#remove(video), anHour).unref();
  }

  #find(userId: number, fits: (video: Video) => boolean): Video {
    const video = [...this.#all].find((one) => one.userId === userId && fits(one));
    if (!video) throw notFound('这个视频已不在服务器上，请重新选择。');
    this.#keep(video);
    return video;
  }

  #withAnalysis = (userId: number, token: unknown) =>
    this.#find(userId, ({ analysisToken }) => analysisToken !== undefined && analysisToken === token);

  async analyse(userId: number, token: unknown): Promise<Analysis> {
    const video = this.#find(userId, (one) => one.token === token);
    video.analysis ??= this.#analyse(video);
    try {
      const analysis = await video.analysis;
      video.analysisToken = analysis.token;
      return analysis;
    } catch (error) {
      video.analysis = undefined;
      this.#context.log(`No frames came out of a video: ${error}`);
      throw new Refusal(422, 'video_unreadable', '这个视频读不出画面，请换一个视频。');
    } finally {
      this.#keep(video);
    }
  }

  async #analyse({ path, folder, removed: { signal } }: Video): Promise<Analysis> {
    const chosen = distinctSamples(await readSamples(path, signal), mostFrames);
    if (chosen.length === 0) throw new Error('It has none.');
    await writeFrames(path, chosen, folder, signal);
    return { token: randomUUID(), times: chosen.map(secondsOf) };
  }

  /** One of the frames, counted from 1. */
  frame(userId: number, analysisToken: unknown, place: number): StoredFile {
    const { folder } = this.#withAnalysis(userId, analysisToken);
    const path = join(folder, `${place}.jpg`);
    const found = statSync(path, { throwIfNoEntry: false });
    if (!found) throw notFound('没有这张图片。');
    return { path, size: found.size };
  }

  /** Keeps the film, which can be analysed again. */
  async removeAnalysis(userId: number, analysisToken: unknown): Promise<void> {
    const video = this.#withAnalysis(userId, analysisToken);
    const { times = [] } = (await video.analysis) ?? {};
    for (const place of times.keys()) rmSync(join(video.folder, `${place + 1}.jpg`), { force: true });
    Object.assign(video, { analysis: undefined, analysisToken: undefined });
  }

  /** Deletes the frames too: if the reply with their token got lost, the app can't do so itself. */
  removeUpload(userId: number, token: unknown): Promise<void> {
    return this.#remove(this.#find(userId, (one) => one.token === token));
  }

  async #remove(video: Video): Promise<void> {
    clearTimeout(video.end);
    this.#all.delete(video);
    video.removed.abort();
    // Wait for the analysis, which may still write a frame.
    await video.analysis?.catch(() => {});
    rmSync(video.folder, { recursive: true, force: true });
  }
}
