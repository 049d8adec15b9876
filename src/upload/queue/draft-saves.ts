import type { JsonObject } from '../../net/api-error.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { SaveQueue } from '../../state/save-queue.ts';
import type { UploadQueueItem } from './upload-item.ts';
import type { UploadQueue } from './upload-queue.ts';
import type { UploadSession } from './upload-session.ts';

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
  readonly #queue: UploadQueue;
  readonly #session: UploadSession;
  readonly #phone: Phone;
  readonly #saves: SaveQueue<UploadQueueItem, Edit>;

  constructor(queue: UploadQueue, session: UploadSession, phone: Phone) {
    this.#queue = queue;
    this.#session = session;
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
    const fields = draftFields(item, this.#queue.items.peek().indexOf(item));
    // It arrives although the page may be closed in a moment.
    const keepalive = !this.#phone.lifecycle.isInForeground;
    if (item.now.pose) item.change({ poseOnDraft: true });
    await this.#queue.api.saveDraft(item.now.draftId!, fields, { ...this.#session.scope, keepalive });
    if (this.#saves.waiting(item) === edit) item.change({ isDraftSaved: true });
  }

  /** What is being published says itself what it wants. */
  #isSavable(item: UploadQueueItem): boolean {
    const { draftId, stage, submitRequested } = item.now;
    const isOpen = draftId !== undefined && !submitRequested && stage !== 'done';
    return isOpen && this.#queue.toolsOn.peek() && this.#queue.holds(item);
  }

  stop(): void {
    this.#saves.stop();
  }

  schedule(item: UploadQueueItem): void {
    item.change({ isDraftSaved: false });
    if (this.#isSavable(item)) this.#saves.saveSoon(item, { item });
  }
}
