import type { ServiceContext } from '../core/area.ts';
import { failsToStore } from '../core/faults.ts';
import type { HasLeft } from '../core/leavers.ts';
import { dropFrom } from '../core/lists.ts';
import { withdrawFile } from '../core/picture-files.ts';
import { isDiskFull } from '../core/store.ts';
import { drawSizes } from '../works/uploaded-picture.ts';
import type { Work } from '../works/work.ts';
import type { WorkBook } from '../works/work-book.ts';

/** An accepted work whose picture has not been resized yet. */
interface Waiting {
  readonly work: Work;
  readonly file: string;
  /** The error code once it has failed; empty before. */
  error: string;
}

/** The pause before another try when the disk is full. */
const pauseMs = 60_000;

/** Turns accepted uploads into works, one at a time. After a restart or with a full disk it tries again. */
export class Storing {
  readonly #context: ServiceContext;
  readonly #works: WorkBook;
  #last: Promise<void> = Promise.resolve();

  constructor(context: ServiceContext, works: WorkBook) {
    this.#context = context;
    this.#works = works;
    for (const one of this.#waiting.filter(({ error }) => !error)) this.#start(one);
  }

  get #waiting(): Waiting[] {
    return this.#context.store.section('storing', () => ({ all: [] as Waiting[] })).all;
  }

  /** The work appears everywhere once its picture is stored. */
  add(work: Work, file: string): void {
    const one = { work, file, error: '' };
    this.#waiting.push(one);
    this.#start(one);
  }

  forget(hasLeft: HasLeft): void {
    const { store } = this.#context;
    for (const { work, file } of this.#waiting.filter(({ work }) => hasLeft(work.ownerId))) {
      withdrawFile(store, work.lightingUrl);
      store.removeFile(file);
    }
    dropFrom(this.#waiting, ({ work }) => hasLeft(work.ownerId));
  }

  /** Resolves when every upload so far is a work, or has failed. */
  get settled(): Promise<void> {
    return this.#last;
  }

  /** The state of an upload; `undefined` when it isn't waiting here. */
  statusOf(id: string, userId: number): { status: string; error_code: string } | undefined {
    const one = this.#waiting.find(({ work }) => work.id === id && work.ownerId === userId);
    return one && { status: one.error ? 'failed' : 'processing', error_code: one.error };
  }

  #start(one: Waiting): void {
    this.#last = this.#last
      .then(() => this.#store(one))
      .catch((error: unknown) => {
        this.#context.log(`An upload could not be stored: ${error}`);
        if (isDiskFull(error)) setTimeout(() => this.#start(one), pauseMs).unref();
      });
  }

  async #store(one: Waiting): Promise<void> {
    const { store, faults } = this.#context;
    const { work, file } = one;
    const found = store.findFile(file);
    const drawn = found && !failsToStore(faults) ? drawSizes(store, found, work.picture) : undefined;
    const files = await drawn?.catch((error: unknown) => {
      if (isDiskFull(error)) throw error;
    });
    if (!this.#waiting.includes(one)) {
      // Its owner has deleted the account meanwhile.
      for (const name of Object.values(files ?? {})) store.removeFile(name);
      return;
    }
    if (files) {
      const original = work.picture.hasOriginal ? { original: file } : {};
      this.#works.add({ ...work, picture: { ...work.picture, files: { ...files, ...original } } });
      this.#waiting.splice(this.#waiting.indexOf(one), 1);
    } else {
      one.error = 'image_unreadable';
      withdrawFile(store, work.lightingUrl);
    }
    if (!files || !work.picture.hasOriginal) store.removeFile(file);
    store.saveSoon();
  }
}
