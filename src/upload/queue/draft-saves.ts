import type { JsonObject } from '../../net/api-error.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { SaveQueue } from '../../state/save-queue.ts';
import type { UploadContext } from './upload-context.ts';
import type { UploadItemFields, UploadQueueItem } from './upload-item.ts';

/** What the service keeps of the user's decisions about a draft. */
export function draftFields({ now, tags }: UploadQueueItem, queueOrder: number): JsonObject {
  const { automatic, guesses, multi } = now.tagSuggestion;
  return {
    is_ai_artwork: now.isAiArtwork,
    watermark: now.watermark,
    selected_tag_ids: [...tags.ids.peek()].sort((a, b) => a - b),
    ai_tag_ids: [],
    ai_recognized: false,
    local_model_recognized: automatic.size + guesses.size + multi.size > 0,
    draft_edited: now.draftEdited,
    rotation_degrees: now.rotationDegrees,
    place_id: now.place?.placeId ?? null,
    queue_order: Math.max(0, queueOrder),
    pose: now.pose ?? null,
  };
}

type Phone = Pick<AppDependencies, 'lifecycle' | 'network'>;

/** One change; a later one is another object. */
interface Edit {
  readonly item: UploadQueueItem;
}

/** Saves what the user decides about drafts, until the service has it: at the latest when the app is left. */
export class DraftSaves {
  readonly #context: UploadContext;
  readonly #phone: Phone;
  readonly #saves: SaveQueue<UploadQueueItem, Edit>;

  constructor(context: UploadContext, phone: Phone) {
    const { session } = context;
    this.#context = context;
    this.#phone = phone;
    this.#saves = new SaveQueue<UploadQueueItem, Edit>({
      pauseMs: 800,
      isSignedIn: () => !session.isOver,
      isFit: ({ item }) => this.#isSavable(item),
      save: (item, edit) => this.#syncDraft(item, edit),
    });
    const flush = () => void this.#saves.flush();
    const undo = [phone.lifecycle.onPaused(flush), phone.network.onBack(flush)];
    session.scope.signal.addEventListener('abort', () => undo.forEach((stop) => void stop()));
  }

  async #syncDraft(item: UploadQueueItem, edit: Edit): Promise<void> {
    const { api, batch, session } = this.#context;
    const fields = draftFields(item, batch.items.peek().indexOf(item));
    // It arrives although the page may be closed in a moment.
    const keepalive = !this.#phone.lifecycle.isInForeground;
    if (item.now.pose) item.change({ poseOnDraft: true });
    await api.saveDraft(item.now.draftId!, fields, { ...session.scope, keepalive });
    if (this.#saves.waiting(item) === edit) item.change({ isDraftSaved: true });
  }

  /** What is being published says itself what it wants. */
  #isSavable(item: UploadQueueItem): boolean {
    const { draftId, stage, submitRequested } = item.now;
    const { batch } = this.#context;
    const isOpen = draftId !== undefined && !submitRequested && stage !== 'done';
    return isOpen && batch.toolsOn.peek() && batch.holds(item);
  }

  stop(): void {
    this.#saves.stop();
  }

  /** Each decision of the user about a picture goes through here, so that it is kept. */
  edit(item: UploadQueueItem, fields: Partial<UploadItemFields>): void {
    item.change(fields);
    this.schedule(item);
  }

  schedule(item: UploadQueueItem): void {
    item.change({ isDraftSaved: false });
    if (this.#isSavable(item)) this.#saves.saveSoon(item, { item });
  }
}
