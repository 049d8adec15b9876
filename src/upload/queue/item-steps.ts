/*
 * Takes a picture through its stages: its file becomes a draft, the draft is submitted, and then
 * the service is asked again and again until the stored images are ready or one has failed. The
 * steps share no state but the item itself, and each reads from it what the one before has
 * written: submitting needs the draft, polling the image ids of the reply.
 */
import { ApiError } from '../../net/api-error.ts';
import { asStringList, textOrEmpty } from '../../net/json.ts';
import type { UploadQueueItem } from './upload-item.ts';
import type { UploadQueue } from './upload-queue.ts';

const lostDraft = /^upload_draft_(not_found|file_missing|corrupt)$/;
const pollMs = 2_000;
/**
 * With 2 seconds after each pass, 45 passes take at least 90 seconds.
 */
const polls = 45;

const unreadableFile = () => new ApiError(0, 'file_unreadable', '这张图读取失败，请重新选择。');

/** What happens to one picture, from the picked file to a stored work. Failures end in the picture itself. */
export class ItemSteps {
  readonly #queue: UploadQueue;

  constructor(queue: UploadQueue) {
    this.#queue = queue;
  }

  async stageItem(item: UploadQueueItem): Promise<void> {
    try {
      const { blob, name } = item.now.source;
      if (!blob) throw unreadableFile();
      const { draftId } = await this.#queue.api.createDraft(
        { name, blob },
        { onProgress: (sent, total) => item.setProgress(sent / Math.max(1, total)) },
      );
      item.setProgress(1);
      // The request is read only now, since the user may have asked for publishing while the file
      // was on its way.
      item.change({ draftId, stage: item.now.submitRequested ? 'uploading' : 'ready' });
    } catch (error) {
      this.#queue.failItem(item, error instanceof ApiError ? error : unreadableFile(), true);
    }
  }

  async submitItem(item: UploadQueueItem): Promise<void> {
    const { api } = this.#queue;
    const { idempotencyKey, sendAttempts } = item.now;
    try {
      // An earlier attempt may have reached the service though its answer got lost. Asking by the
      // key first keeps the work from being published twice.
      const finished = sendAttempts > 0 ? await api.findFinishedUpload(idempotencyKey) : undefined;
      // Counted before sending, so that an attempt that breaks off counts too.
      if (!finished) item.change({ sendAttempts: sendAttempts + 1 });
      const reply = finished ?? (await api.submit(item.now, [...item.tags.ids.value]));
      item.change({
        stage: 'processing',
        imageIds: asStringList(reply.image_ids),
        reviewPending: reply.review_pending === true,
        reviewMessage: textOrEmpty(reply.review_message),
      });
      item.setProgress(1);
      // Not awaited: submitItem ends here while the polling goes on.
      void this.#watchStorage(item);
    } catch (error) {
      const failure = error instanceof ApiError ? error : unreadableFile();
      const isDraftLost = lostDraft.test(failure.code);
      if (isDraftLost) item.change({ draftId: undefined });
      this.#queue.failItem(item, failure, isDraftLost || failure !== error);
    }
  }

  async #watchStorage(item: UploadQueueItem): Promise<void> {
    for (let pass = 0; pass < polls; pass++) {
      const states = await Promise.all(
        item.now.imageIds.map((id) => this.#queue.api.fetchStorageStatus(id).catch(() => undefined)),
      );
      const failed = states.find((state) => state?.status === 'failed');
      if (failed) {
        const code = failed.errorCode && `（${failed.errorCode}）`;
        // The next attempt starts afresh: with the old key and count, submitItem would look for
        // the upload that has just failed.
        item.change({
          stage: 'failed',
          errorCode: 'processing_failed',
          errorMessage: `这张图处理失败${code}，请重新上传。`,
          restageOnRetry: true,
          draftId: undefined,
          idempotencyKey: this.#queue.newIdempotencyKey(),
          sendAttempts: 0,
        });
        return;
      }
      if (states.every((state) => state?.status === 'ready')) break;
      await new Promise((done) => setTimeout(done, pollMs));
    }
    item.change({ stage: 'done' });
  }
}
