/** No view needs the picture any more: this is no failure to show. */
export class ImageLoadCancelled extends Error {
  override name = 'ImageLoadCancelled';
}

/** What a picture's file holds. A large one is a `Blob`: it never passes through the page's own memory. */
export type PictureBytes = Uint8Array<ArrayBuffer> | Blob;

interface Download {
  readonly key: string;
  readonly start: () => void;
  readonly cancel: () => void;
}

/** Runs a few downloads at a time, in their order. */
export class DownloadQueue {
  readonly #waiting: Download[] = [];
  readonly #running = new Set<Download>();
  #limit = 4;

  set limit(limit: number) {
    this.#limit = limit;
    this.#pump();
  }

  run(
    key: string,
    fetch: (signal: AbortSignal) => Promise<PictureBytes>,
    priority: boolean,
  ): Promise<PictureBytes> {
    const cancelled = new AbortController();
    return new Promise((resolve, reject) => {
      const download: Download = {
        key,
        start: () => {
          fetch(cancelled.signal)
            .then(resolve, reject)
            .finally(() => this.#finish(download));
        },
        cancel: () => {
          const reason = new ImageLoadCancelled();
          cancelled.abort(reason);
          reject(reason);
        },
      };
      if (priority) this.#waiting.unshift(download);
      else this.#waiting.push(download);
      this.#pump();
    });
  }

  /** It starts before all others that wait. */
  moveToFront(key: string): void {
    const place = this.#waiting.findIndex((one) => one.key === key);
    if (place > 0) this.#waiting.unshift(...this.#waiting.splice(place, 1));
  }

  /** False when there is no download of that key. */
  cancel(key: string): boolean {
    const download = [...this.#running, ...this.#waiting].find((one) => one.key === key);
    if (!download) return false;
    const place = this.#waiting.indexOf(download);
    if (place >= 0) this.#waiting.splice(place, 1);
    download.cancel();
    this.#finish(download);
    return true;
  }

  cancelAll(): void {
    for (const download of [...this.#waiting, ...this.#running]) this.cancel(download.key);
  }

  #finish(download: Download): void {
    this.#running.delete(download);
    this.#pump();
  }

  #pump(): void {
    while (this.#running.size < this.#limit) {
      const next = this.#waiting.shift();
      if (!next) return;
      this.#running.add(next);
      next.start();
    }
  }
}
