import type { ServerResponse } from 'node:http';

interface Upload {
  taken: number;
  timer?: ReturnType<typeof setTimeout> | undefined;
  channel?: ServerResponse;
  abort?: () => void;
}

const reportEveryMs = 50;

/**
 * Tells the page how far an upload has come, in a second reply that lasts as long as the upload. When the
 * page ends that reply, the host aborts the upload. The upload's own connection wouldn't tell: while the
 * service takes no more bytes, nothing is read from it.
 */
export class UploadCounts {
  readonly #uploads = new Map<string, Upload>();

  /**
   * Answers the page with the upload's progress: the number of bytes taken so far, a new line for each
   * change.
   */
  watch(id: string, response: ServerResponse): void {
    const upload = this.#find(id);
    upload.channel = response;
    response.writeHead(200, {
      'content-type': 'text/plain',
      'cache-control': 'no-store',
      'x-content-type-options': 'nosniff',
      // A proxy would hold the counts back until there are many.
      'x-accel-buffering': 'no',
    });
    response.write(`${upload.taken}\n`);
    response.on('close', () => {
      this.#forget(id, upload);
      upload.abort?.();
    });
  }

  begin(id: string, abort: () => void): { report(taken: number): void; end(): void } {
    const upload = this.#find(id);
    upload.abort = abort;
    return {
      report: (taken) => {
        upload.taken = taken;
        upload.timer ??= setTimeout(() => {
          upload.timer = undefined;
          upload.channel?.write(`${upload.taken}\n`);
        }, reportEveryMs);
      },
      end: () => {
        upload.abort = undefined;
        this.#forget(id, upload);
        upload.channel?.end();
      },
    };
  }

  #find(id: string): Upload {
    const upload = this.#uploads.get(id) ?? { taken: 0 };
    this.#uploads.set(id, upload);
    return upload;
  }

  #forget(id: string, upload: Upload): void {
    clearTimeout(upload.timer);
    if (this.#uploads.get(id) === upload) this.#uploads.delete(id);
  }
}
