import { DownloadQueue } from '../../images/download-queue.ts';
import { WorkerNotLoaded } from '../../platform/worker-calls.ts';
import type { UploadContext } from './upload-context.ts';
import type { UploadQueueItem } from './upload-item.ts';
import { unreadableFile } from './upload-session.ts';

/** A small copy of a picture. Fails when this phone can't read the file, or when a part of it is missing. */
export type MakePreview = (file: Blob, longerSide: number) => Promise<Blob>;

const thumbnailSide = 200;
const previewSide = 1440;
const mostPreviews = 2;

/** The pictures' files, and the small copies that are shown of them. Each is read or made once, whoever asks. */
export class ItemFiles {
  readonly #context: UploadContext;
  readonly #makePreview: MakePreview;
  /** Of resumed drafts, whose files only the service has. */
  readonly #downloads = new DownloadQueue();
  readonly #reading = new Map<string, Promise<Blob>>();
  readonly #making = new Map<string, Promise<Blob>>();
  #previewHolders: readonly UploadQueueItem[] = [];

  constructor(context: UploadContext, makePreview: MakePreview) {
    this.#context = context;
    this.#makePreview = makePreview;
    context.session.scope.signal.addEventListener('abort', () => this.#downloads.cancelAll());
  }

  /** A file from the service is kept on the phone: should its draft get lost, it can be sent again. */
  async readFile(item: UploadQueueItem): Promise<Blob> {
    const { draftId, source } = item.now;
    if (source.blob) return source.blob;
    const key = `${item.id} ${draftId}`;
    const reading = this.#reading.get(key) ?? this.#fetch(item).finally(() => this.#reading.delete(key));
    this.#reading.set(key, reading);
    return reading;
  }

  async #fetch(item: UploadQueueItem): Promise<Blob> {
    const { draftId } = item.now;
    if (!draftId) throw unreadableFile();
    const { api, session } = this.#context;
    const fetch = async (signal: AbortSignal) => api.fetchDraftFile(draftId, { ...session.scope, signal });
    const file = new Blob([await this.#downloads.run(item.id, fetch, false)]);
    if (item.now.draftId === draftId) await this.keepFile(item, file);
    return item.now.source.blob ?? file;
  }

  /** Copies the file into the journal, and uses that copy from then on. Fails when the file can't be read. */
  async keepFile(item: UploadQueueItem, file: Blob): Promise<void> {
    const blob = await this.#context.journal.keepFile(item.keptId, file);
    item.change({ source: { ...item.now.source, size: file.size, blob, isKept: blob !== file } });
  }

  thumbnailOf(item: UploadQueueItem): Promise<Blob> {
    const known = item.thumbnail.peek();
    if (known) return Promise.resolve(known);
    return this.#small(item, thumbnailSide, (picture) => item.setThumbnail(picture));
  }

  /** Only the pictures that were looked at last keep a large copy. */
  async previewOf(item: UploadQueueItem): Promise<Blob> {
    const known = item.preview.peek();
    if (known) return known;
    return this.#small(item, previewSide, (picture) => {
      item.setPreview(picture);
      const holders = [...this.#previewHolders.filter((one) => one !== item), item];
      this.#previewHolders = holders.slice(-mostPreviews);
      for (const former of holders.slice(0, -mostPreviews)) former.setPreview(undefined);
    });
  }

  async #small(item: UploadQueueItem, side: number, keep: (picture: Blob) => void): Promise<Blob> {
    const file = await this.readFile(item);
    // A cut picture has a new key: it doesn't get the preview of the former one.
    const { idempotencyKey } = item.now;
    const key = `${side} ${idempotencyKey}`;
    const making = this.#making.get(key) ?? this.#makePreview(file, side);
    this.#making.set(key, making);
    const picture = await making.catch((error: unknown) => {
      // Other failures stay in the map: a picture that can't be drawn isn't tried again.
      if (error instanceof WorkerNotLoaded) this.#making.delete(key);
      throw error;
    });
    this.#making.delete(key);
    if (item.now.idempotencyKey === idempotencyKey) keep(picture);
    return picture;
  }
}
