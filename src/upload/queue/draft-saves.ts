import type { AppDependencies } from '../../platform/dependencies.ts';
import { SaveQueue } from '../../state/saving/save-queue.ts';
import type { Written } from '../../values/json.ts';
import type { DraftChoices } from '../upload-draft.ts';
import { choicesOf } from './draft-choices.ts';
import type { StoredDrafts } from './stored-drafts.ts';
import type { UploadContext } from './upload-context.ts';
import type { UploadItemFields, UploadQueueItem } from './upload-item.ts';

/** What the service keeps of the user's decisions about a draft. */
function draftFields(
  item: UploadQueueItem,
  choices: DraftChoices,
  queueOrder: number,
): Written<DraftChoices> {
  const { automatic, guesses, multi } = item.now.tagSuggestion;
  return {
    is_ai_artwork: choices.isAiArtwork,
    watermark: choices.watermark,
    selected_tag_ids: choices.selectedTagIds,
    ai_tag_ids: [],
    ai_recognized: false,
    local_model_recognized: automatic.size + guesses.size + multi.size > 0,
    draft_edited: choices.draftEdited,
    rotation_degrees: choices.rotationDegrees,
    place_id: choices.placeId ?? null,
    queue_order: Math.max(0, queueOrder),
    pose: choices.pose ?? null,
    shooting_params_public: choices.shootingParamsPublic,
  };
}

type SavingContext = Pick<UploadContext, 'api' | 'batch' | 'session'>;

/** Leaves `isDraftSaved` to the caller, who knows whether there are newer changes. */
export async function saveDraft(
  { api, batch, session }: SavingContext,
  item: UploadQueueItem,
  { keepalive = false } = {},
): Promise<void> {
  const { draftId, pose, poseOnDraft } = item.now;
  item.change({ poseOnDraft: poseOnDraft || pose !== undefined });
  const fields = draftFields(item, choicesOf(item), batch.items.peek().indexOf(item));
  await api.saveDraft(draftId!, fields, { ...session.scope, keepalive });
}

type Phone = Pick<AppDependencies, 'lifecycle' | 'network'>;

/** Stands for one change. A later change is another object, which tells whether a save was the last one. */
interface Edit {
  readonly item: UploadQueueItem;
}

interface SavesContext extends UploadContext {
  readonly drafts: StoredDrafts;
}

/**
 * Saves the user's choices into the drafts, at the latest when the app is left, and retries after failures.
 */
export class DraftSaves {
  readonly #context: SavesContext;
  readonly #phone: Phone;
  readonly #saves: SaveQueue<UploadQueueItem, Edit>;

  constructor(context: SavesContext, phone: Phone) {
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
    const { lifecycle } = this.#phone;
    // A save replaces all choices of the draft: a list on its way may still bring some of another phone.
    if (lifecycle.isInForeground) await this.#context.drafts.waitForList();
    if (!this.#isSavable(item)) return;
    // `keepalive`: the request survives the closing of the page.
    await saveDraft(this.#context, item, { keepalive: !lifecycle.isInForeground });
    if (this.#saves.waiting(item) === edit) item.change({ isDraftSaved: true });
  }

  /** Not while the picture is being published: that request sends the choices itself. */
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
