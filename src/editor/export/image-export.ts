import { type ReadonlySignal, signal } from '@preact/signals';
import { PictureSaving, savedToAlbum } from '../../images/picture-saving.tsx';
import { savedImageFileName } from '../../images/saved-image-name.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { chosenFormat } from '../session/editor-config.ts';
import type { EditorImage } from '../session/editor-image.ts';
import type { EditorSession } from '../session/editor-session.ts';
import type { EditorSnapshot } from '../session/recipes.ts';
import { exportFormatSpec, exportStamp, sniffImageMime } from './export-format.ts';
import { describeSaving, type SavingOutcome } from './saving-outcome.ts';

export interface WorkPicture {
  readonly workId: string;
  /** Empty when the work has no picture. */
  readonly imageUrl: string;
}

interface AlbumFile {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** Without the file ending. */
  readonly name: string;
  readonly type: string;
}

interface Job {
  /** Identifies the picture in its present state. */
  readonly key: unknown;
  readonly render: (stop: AbortSignal) => Promise<AlbumFile>;
}

const keyOf = ({ recipe, source }: EditorSnapshot): unknown => recipe ?? source;

/** Rejects when the user stops the saving, so that a hanging download can't block that. */
const untilStopped = (stop: AbortSignal) =>
  new Promise<never>((_resolve, reject) => {
    stop.addEventListener('abort', () => reject(stop.reason), { once: true });
  });

/** Saves the pictures of one post to the phone's album, one after the other. */
export class ImageExport extends ScreenState {
  readonly #phone: Pick<AppDependencies, 'systemServices' | 'clock'>;
  readonly #format = signal<string | undefined>(undefined);
  readonly #progress = signal<{ readonly done: number; readonly total: number } | undefined>(undefined);
  /** `undefined` while nothing is being saved. */
  readonly progress: ReadonlySignal<{ readonly done: number; readonly total: number } | undefined> =
    this.#progress;
  /** The pictures that an incomplete attempt has saved: the next one skips them. */
  #saved: { readonly type: string; readonly keys: ReadonlySet<unknown> } = { type: '', keys: new Set() };
  /** Everything that was saved to the album, in any format. */
  readonly #inAlbum = new Set<unknown>();
  #words = savedToAlbum;
  #stop = new AbortController();

  /** `former` is that of the last post, whose format is kept. */
  constructor(phone: Pick<AppDependencies, 'systemServices' | 'clock'>, former?: ImageExport) {
    super();
    this.#phone = phone;
    if (former) this.#format.value = former.#format.peek();
    this.register(() => this.cancel());
  }

  formatFor({ config }: EditorSession): string {
    return this.#format.value ?? chosenFormat(config);
  }

  setFormat(code: string): void {
    // The message was about files in the former format.
    this.showError('');
    this.#format.value = code;
  }

  /** Stops the saving. Pictures that are in the album already stay there. */
  cancel(): void {
    this.#stop.abort();
  }

  /** Whether the album has the picture as it is now. */
  hasSaved(image: EditorImage): boolean {
    return this.#inAlbum.has(keyOf(image.capture()));
  }

  /** Every picture of the session at its full size. True when the album has them all. */
  async saveAllImages(session: EditorSession): Promise<boolean> {
    const code = this.formatFor(session);
    const { type, quality } = exportFormatSpec(code);
    const stamp = exportStamp(new Date(this.#phone.clock.now()));
    const work = session.startWork();
    // Later edits don't change this export.
    const jobs = session.images.peek().map((image, index): Job => {
      const snapshot = image.capture();
      return {
        key: keyOf(snapshot),
        async render(stop) {
          const file = await work.encode(await session.sources.plan(snapshot, false), type, quality, stop);
          const name = `tavlo-${stamp}-${String(index + 1).padStart(2, '0')}`;
          return { name, type: file.type, bytes: new Uint8Array(await file.arrayBuffer()) };
        },
      };
    });
    if (jobs.length > 0) return session.hold(() => this.#saveAll(jobs, code, type)).finally(() => work.end());
    showSnackMessage('还没有图片');
    return false;
  }

  /** The files of works, as the service has them. True when the album has them all. */
  async saveWorkImages(
    works: readonly WorkPicture[],
    fetchFile: (workId: string) => Promise<Blob>,
  ): Promise<boolean> {
    const jobs = works
      .filter(({ imageUrl }) => imageUrl !== '')
      .map(
        ({ workId }): Job => ({
          key: workId,
          async render() {
            const bytes = new Uint8Array(await (await fetchFile(workId)).arrayBuffer());
            return { name: `tavlo-${workId}`, type: sniffImageMime(bytes), bytes };
          },
        }),
      );
    if (jobs.length > 0) return (await this.#saveAll(jobs, 'works')) && jobs.length === works.length;
    showSnackMessage('没有可以保存的作品图（设备图本来就在相册里）。');
    return false;
  }

  /** Pictures that were saved in another `format` are saved again. `type` is the wanted file type. */
  async #saveAll(jobs: readonly Job[], format: string, type?: string): Promise<boolean> {
    const isDone = await this.run(async () => {
      // After a complete export, the next one saves all pictures again.
      const unlessAll = (keys: ReadonlySet<unknown>): ReadonlySet<unknown> =>
        jobs.every(({ key }) => keys.has(key)) ? new Set() : keys;
      const before = this.#saved.type === format ? unlessAll(this.#saved.keys) : new Set();
      const saved = new Set(before);
      const missing = jobs.filter(({ key }) => !before.has(key));
      const outcome = {
        saved: 0,
        savedBefore: jobs.length - missing.length,
        failed: [] as number[],
        left: 0,
        isDenied: false,
        isFallback: false,
        words: this.#words,
      };
      const saving = new PictureSaving(this.#phone.systemServices);
      const done: Job[] = [];
      this.#stop = new AbortController();
      const { signal: stop } = this.#stop;
      try {
        for (const [index, job] of missing.entries()) {
          this.#progress.value = { done: index, total: missing.length };
          const { result, isFallback } = await this.#save(job, saving, stop, type);
          if (result === 'saved') done.push(job);
          else if (stop.aborted) outcome.left++;
          else outcome.failed.push(jobs.indexOf(job) + 1);
          outcome.isDenied ||= result === 'denied';
          outcome.isFallback ||= isFallback;
        }
        const words = await saving.finish(stop);
        outcome[words ? 'saved' : 'left'] += done.length;
        if (words) this.#words = outcome.words = words;
        for (const { key } of words ? done : []) {
          saved.add(key);
          this.#inAlbum.add(key);
        }
      } finally {
        this.#progress.value = undefined;
        this.#saved = { type: format, keys: unlessAll(saved) };
      }
      this.#tell(outcome);
    });
    return isDone && jobs.every(({ key }) => this.#inAlbum.has(key));
  }

  /** A failure is returned, so that the other pictures are saved all the same. */
  async #save(job: Job, saving: PictureSaving, stop: AbortSignal, wanted: string | undefined) {
    try {
      stop.throwIfAborted();
      const { bytes, name, type } = await Promise.race([job.render(stop), untilStopped(stop)]);
      const result = await saving.add({ bytes, name: savedImageFileName(name, type), type });
      return { result, isFallback: wanted !== undefined && type !== wanted };
    } catch {
      return { result: 'failed', isFallback: false } as const;
    }
  }

  #tell(outcome: SavingOutcome): void {
    if (!this.isShown) return;
    const text = describeSaving(outcome);
    // Missing pictures need a message that stays.
    if (outcome.failed.length + outcome.left > 0) this.showError(text);
    else showSnackMessage(text);
  }
}
