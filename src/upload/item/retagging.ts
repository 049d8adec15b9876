/*
 * Confirms with the user, asks the local model for new tags and applies them to the picture. `run`
 * wraps the request, and `busy` and `errorText` feed the status text. The draft id is carried
 * across the wait to tell whether the reply still fits the picture.
 */
import { computed } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { TagSelection } from '../../artwork/tags/tag-selection.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { suggestionFromReply } from '../queue/tag-suggestion.ts';
import type { UploadQueueItem } from '../queue/upload-item.ts';
import type { UploadQueue } from '../queue/upload-queue.ts';

/** Has a picture's tags recognised anew, one picture at a time. */
export class Retagging extends ScreenState {
  readonly #app: Pick<AppScope, 'handleApiErrorWithRecovery'>;
  readonly #queue: UploadQueue;
  /**
   * While a request runs, its text hides an earlier error.
   */
  readonly statusText = computed(() => (this.busy.value ? '正在识别…' : this.errorText.value));

  constructor(app: Pick<AppScope, 'handleApiErrorWithRecovery'>, queue: UploadQueue) {
    super();
    this.#app = app;
    this.#queue = queue;
  }

  async runLocalRetag(item: UploadQueueItem): Promise<void> {
    const isWanted = await showConfirmDialog({
      title: '重新识别',
      message: '上传时已经自动识别过 Tag，再次识别会覆盖当前结果，是否重新识别？',
      confirmLabel: '重新识别',
      confirmTestId: 'upload-local-retag-confirm',
    });
    // Read after the dialog, so that the request names the draft the picture has when the user
    // answers.
    const { draftId } = item.now;
    if (!isWanted || !draftId) return;
    await this.run(
      () => this.#recognise(item, draftId),
      (error) => this.#app.handleApiErrorWithRecovery(error, { returnTo: '/upload' }),
    );
  }

  async #recognise(item: UploadQueueItem, draftId: string): Promise<void> {
    const { api, batch } = this.#queue;
    // Built before the request: by the time the reply comes, `item.tags` may contain newer taps of
    // the user.
    const before = new TagSelection(item.tags.ids.peek());
    const reply = await api.localModelTags(draftId);
    // Read after the await, so the check below judges the picture as it is when the reply arrives.
    const { now } = item;
    // The picture was cut meanwhile, or is being published: the user wouldn't see the new tags.
    if (!batch.holds(item) || now.draftId !== draftId || now.submitRequested) return;
    const suggestion = suggestionFromReply(reply, batch.config.peek(), batch.tagTree.peek());
    this.#queue.tags.applyLocalModelTags(item, suggestion, before);
  }
}
