import type { DraftEntry } from '../upload-draft.ts';
import type { Batch } from './batch.ts';
import { savedChoicesOf, takeDraftAsItIs } from './draft-choices.ts';
import type { KeptUpload } from './kept-record.ts';
import { itemWithSettings } from './new-items.ts';
import { isUntouched } from './sent-files.ts';
import type { UploadContext } from './upload-context.ts';
import { type UploadItemFields, type UploadQueueItem, withNextDraft } from './upload-item.ts';

type Sources =
  | { readonly kept: KeptUpload; readonly draft?: undefined; readonly isUnreadable?: boolean }
  | { readonly kept?: KeptUpload; readonly draft: DraftEntry };

/** An upload that was left unfinished: the phone has kept it, the service lists it as a draft, or both. */
export class LeftUpload {
  readonly #context: Pick<UploadContext, 'api' | 'session'>;
  readonly #sources: Sources;

  constructor(context: Pick<UploadContext, 'api' | 'session'>, sources: Sources) {
    this.#context = context;
    this.#sources = sources;
  }

  get id(): string {
    const { kept, draft } = this.#sources;
    return draft ? draft.draftId : kept.id;
  }

  /** What the phone has of it. */
  get kept(): KeptUpload | undefined {
    return this.#sources.kept;
  }

  /** Its place in the queue. The phone's record counts first: the service may lack the last change. */
  get order(): number {
    const { kept, draft } = this.#sources;
    return kept?.order ?? draft!.queueOrder;
  }

  /** The service can't read the draft's file any more, but this phone has a copy. */
  get isUnreadable(): boolean {
    return !this.#sources.draft && this.#sources.isUnreadable === true;
  }

  /** Drafts that the service may have of it. */
  get draftIds(): readonly string[] {
    const { kept, draft } = this.#sources;
    return draft ? [draft.draftId] : draftIdsOf(kept);
  }

  /** Its tags on the phone and at the service. */
  get tagIds(): readonly number[] {
    const { kept, draft } = this.#sources;
    return [...(kept?.tagIds ?? []), ...(draft?.choices.selectedTagIds ?? [])];
  }

  async readFile(): Promise<Blob> {
    const { kept, draft } = this.#sources;
    if (kept?.file) return kept.file;
    const { api, session } = this.#context;
    return new Blob([await api.fetchDraftFile(draft!.draftId, session.scope)]);
  }

  toItem(batch: Batch): UploadQueueItem {
    const { kept, draft } = this.#sources;
    const known: Partial<UploadItemFields> = {
      aiLabelDetected: draft?.hasAiLabel === true,
      // The user may have hidden the camera settings on another phone: hidden is the default here.
      ...(draft && { shootingParamsPublic: false }),
      ...kept?.fields,
      ...(this.isUnreadable && withNextDraft(kept?.fields ?? {})),
    };
    const draftId = draft ? draft.draftId : known.draftId;
    // The service sets a photo's own place when it stores the draft. If there is none now, the user has
    // removed it, and it must not come back.
    const wasStored = (draftId ?? known.replacedDraftId) !== undefined;
    // Choices that the draft of a lost reply has already were made later on another phone, and count.
    const isNewThere = kept && draft && isUntouched(draft);
    const given = {
      ...known,
      isDraftSaved: known.isDraftSaved ?? !isNewThere,
      placeSetByHand: known.placeSetByHand || (wasStored && !known.place),
      draftId,
      poseOnDraft: draft?.choices.pose !== undefined,
      source: {
        name: draft ? draft.name : kept.name,
        size: draft ? draft.sizeBytes : kept.size,
        blob: kept?.file,
        keptId: kept?.id,
        isKept: !!kept?.file,
      },
      lighting: kept?.lighting,
      stage: draftId ? 'ready' : 'staging',
    } as const;
    const item = itemWithSettings(batch, given, kept?.tagIds ?? draft?.choices.selectedTagIds);
    if (draft) takeDraftAsItIs(item, draft, batch.tagTree.peek(), savedChoicesOf(item));
    item.setProgress(draftId ? 1 : 0);
    return item;
  }
}

export const draftIdsOf = ({ fields }: KeptUpload): readonly string[] =>
  [fields.draftId, fields.replacedDraftId].filter((id) => id !== undefined);
