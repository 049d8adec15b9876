import { type ReadonlySignal, signal } from '@preact/signals';
import { PictureSaving } from '../../images/picture-saving.tsx';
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

/** A work with its picture. */
export interface WorkPicture {
  readonly workId: string;
  /** Empty where there is none. */
  readonly imageUrl: string;
}

/** What goes to the album under one name. */
interface AlbumFile {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** Without its ending. */
  readonly name: string;
  readonly type: string;
}

interface Job {
  /** The same for the same picture in the same state. */
  readonly key: unknown;
  readonly render: (stop: AbortSignal) => Promise<AlbumFile>;
}

const keyOf = ({ recipe, source }: EditorSnapshot): unknown => recipe ?? source;

/** Fails when the user has had enough: a download that hangs must not hold up that. */
const untilStopped = (stop: AbortSignal) =>
  new Promise<never>((_resolve, reject) => {
    stop.addEventListener('abort', () => reject(stop.reason), { once: true });
  });

/** Saves the pictures of one post to the phone's album, one after the other. */
export class ImageExport extends ScreenState {
  readonly #phone: Pick<AppDependencies, 'systemServices' | 'clock'>;
  readonly #format = signal<string | undefined>(undefined);
  readonly #progress = signal<{ readonly done: number; readonly total: number } | undefined>(undefined);
  /** Nothing while none is saved. */
  readonly progress: ReadonlySignal<{ readonly done: number; readonly total: number } | undefined> =
    this.#progress;
  /** What an attempt has saved that did not save all: the next one leaves it out. */
  #saved: { readonly type: string; readonly keys: ReadonlySet<unknown> } = { type: '', keys: new Set() };
  /** All that the album has, in whichever format. */
  readonly #inAlbum = new Set<unknown>();
  #stop = new AbortController();

  /** `former`: of the last post, whose format stays. */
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
    // In another format nothing has been saved yet.
    this.showError('');
    this.#format.value = code;
  }

  /** What has been saved by then stays saved. */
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
    // What is done to the pictures from now on belongs to the next time.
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

  /** `format`: what was saved in another one is saved again. `type`: the one wanted. */
  async #saveAll(jobs: readonly Job[], format: string, type?: string): Promise<boolean> {
    const isDone = await this.run(async () => {
      // Once all of them are saved, the next time begins anew.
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
        place: '',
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
        const place = await saving.finish(stop);
        outcome[place ? 'saved' : 'left'] += done.length;
        outcome.place = place ?? '';
        for (const { key } of place ? done : []) {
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

  /** One that fails keeps none of the others back. */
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
    // What is still missing has to be read in one's own time.
    if (outcome.failed.length + outcome.left > 0) this.showError(text);
    else showSnackMessage(text);
  }
}
