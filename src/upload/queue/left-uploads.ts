import { ApiError } from '../../net/api-error.ts';
import { type DraftEntry, type DraftsSummary, placeOf } from '../upload-draft.ts';
import { type KeptUpload, storedRecord } from './kept-record.ts';
import { draftIdsOf, LeftUpload } from './left-upload.ts';
import { accept, findPublished, type PublishingContext } from './published-work.ts';
import type { SentFiles } from './sent-files.ts';
import { ignoreMissing } from './stored-drafts.ts';
import { takesPhotoPlace, type UploadQueueItem, withoutDraft } from './upload-item.ts';

/**
 * For a draft whose reply was lost: takes over what the service found in the photo. Whose choices count is decided when
 * it is taken up: until then another phone may describe it.
 */
function learntFrom(draft: DraftEntry, kept: KeptUpload): KeptUpload['fields'] {
  const { aiFlagSetByHand, aiLabelDetected, isAiArtwork, place } = kept.fields;
  return {
    // The picture may have been cut since: this draft lacks the diagram and the pose of the former one.
    ...withoutDraft,
    isDraftSaved: undefined,
    aiLabelDetected: aiLabelDetected || draft.hasAiLabel,
    isAiArtwork: isAiArtwork || (draft.hasAiLabel && !aiFlagSetByHand),
    place: takesPhotoPlace(kept.fields) ? placeOf(draft.choices, place) : place,
  };
}

interface LeftContext extends PublishingContext {
  readonly sentFiles: SentFiles;
}

interface PendingUploads {
  readonly uploads: readonly LeftUpload[];
  readonly unavailableCount: number;
}

/**
 * The uploads that an earlier run of the app has left unfinished. Published ones are followed until the
 * service has stored them; the others are offered to the user, to resume or discard.
 */
export class LeftUploads {
  readonly #context: LeftContext;
  /** Not yet compared with the works and drafts of the service. */
  #unsettled: readonly KeptUpload[] = [];
  /** The user can resume or discard these. */
  #offered: readonly LeftUpload[] = [];
  #isLoaded = false;
  #settling: Promise<void> | undefined;

  constructor(context: LeftContext) {
    this.#context = context;
  }

  /** Whether an earlier run has left some on this phone. The service is not asked, so the answer comes at once. */
  async hasUnfinishedUploads(): Promise<boolean> {
    this.#context.messages.tellElsewhere(false);
    const former = await this.#context.journal.open({ takesOver: true });
    const left = this.#isLoaded ? [...this.#unsettled, ...this.#offered] : (former?.uploads ?? []);
    return left.length > 0;
  }

  /** Asks the service what became of the uploads that an earlier run has left. */
  settle({ takesOver }: { takesOver: boolean }): Promise<void> {
    const settling = (this.#settling ?? Promise.resolve()).then(() => this.#settle(takesOver));
    this.#settling = settling;
    return settling;
  }

  /** For when the network is back: asks again about uploads whose state is still unknown. */
  async retry(): Promise<void> {
    if (this.#unsettled.length > 0) await this.settle({ takesOver: false });
  }

  async #settle(takesOver: boolean): Promise<void> {
    const { batch, drafts, journal, sentFiles, session } = this.#context;
    const former = await journal.open({ takesOver });
    if (!former) return;
    const isFirst = !this.#isLoaded;
    if (isFirst) {
      this.#isLoaded = true;
      // Some may be in the queue already: they had been offered here before another window took over.
      const inQueue = new Set(batch.items.peek().map(({ keptId }) => keptId));
      this.#unsettled = former.uploads.filter(({ id }) => !inQueue.has(id));
      sentFiles.takeFormer(former.sentFiles);
      for (const draftId of former.deletions) void drafts.deleteDraftQuietly(draftId);
    }
    if (this.#unsettled.length === 0 && !(isFirst && sentFiles.areAnyOpen)) return;
    const asked = this.#unsettled;
    try {
      const results = await Promise.allSettled(asked.map((kept) => this.#takePublished(kept)));
      // Published ones are followed already, even if the question about another one got no answer.
      const open = asked.filter((_, index) => {
        const result = results[index]!;
        return result.status === 'rejected' || !result.value;
      });
      this.#unsettled = open;
      const failure = results.find((result) => result.status === 'rejected');
      if (failure) throw failure.reason;
      if (open.length === 0 && !sentFiles.areAnyOpen) return;
      const listed = await drafts.syncQueue();
      const unreadable = await this.#findUnreadable(open, listed);
      if (session.isOver) return;
      this.#unsettled = [];
      this.#offer(open, listed.entries, unreadable);
    } catch (error) {
      // They are checked again the next time: an upload that may be published must not be offered.
      if (!(error instanceof ApiError) && !session.isOver) throw error;
    }
  }

  /** True when it has become a work, which is followed from here on. */
  async #takePublished(kept: KeptUpload): Promise<boolean> {
    const { batch, journal, session, watch } = this.#context;
    const { sendAttempts = 0, stage } = kept.fields;
    if (sendAttempts === 0) return false;
    const item = new LeftUpload(this.#context, { kept }).toItem(batch);
    const reply = stage === 'processing' ? undefined : await findPublished(this.#context, item);
    if (session.isOver || (stage !== 'processing' && !reply)) return false;
    journal.follow(item, () => kept.order);
    if (reply) accept(this.#context, item, reply);
    else {
      item.change({ stage, submitRequested: true });
      watch.add(item);
    }
    return true;
  }

  async #findUnreadable(open: readonly KeptUpload[], listed: DraftsSummary) {
    const found = new Set<string>();
    for (const { fields, file } of open) {
      const draftId = fields.draftId ?? fields.replacedDraftId;
      if (file && draftId && (await this.#context.drafts.isUnreadable(draftId, listed))) found.add(draftId);
    }
    return found;
  }

  #offer(open: readonly KeptUpload[], entries: readonly DraftEntry[], unreadable: ReadonlySet<string>): void {
    const { drafts, journal, sentFiles } = this.#context;
    const claimed = new Set(open.flatMap(draftIdsOf));
    const free = () => entries.filter(({ draftId }) => !claimed.has(draftId));
    const offered = open.flatMap((kept): LeftUpload[] => {
      const { draftId, mayBePublished, replacedDraftId } = kept.fields;
      const found = draftId ? undefined : sentFiles.findDraftOf(kept.fields.idempotencyKey, free());
      const draft = found?.draft ?? entries.find((one) => one.draftId === draftId);
      if (draft) {
        claimed.add(draft.draftId);
        // The service has the new version: the draft of the former one is deleted.
        if (replacedDraftId && entries.some((one) => one.draftId === replacedDraftId))
          void drafts.deleteReplaced(replacedDraftId);
        const now = { draftId: draft.draftId, replacedDraftId: undefined };
        const fields = { ...kept.fields, ...(found && learntFrom(draft, kept)), ...now };
        // The app may have been closed during a cut: then the phone's file is not the one that the draft has.
        const file = draftId || kept.file?.size === draft.sizeBytes ? kept.file : undefined;
        const known = { ...kept, file, fields };
        // Note the draft's id: if another phone publishes it, nothing else shows that the file had arrived.
        if (found) {
          void journal.keepRecord(kept.id, storedRecord(known));
          sentFiles.close(found.sentAs);
        }
        return [new LeftUpload(this.#context, { kept: known, draft })];
      }
      // A draft that is gone was published or removed elsewhere, unless the service can't read its file any more.
      const isUnreadable = unreadable.has(draftId ?? replacedDraftId ?? '');
      if (kept.file && !mayBePublished && (!draftId || isUnreadable))
        return [new LeftUpload(this.#context, { kept, isUnreadable })];
      journal.forgetKept(kept.id);
      // The page may have an older list, which still names it.
      if (kept.file && draftId) drafts.markGone(draftId);
      return [];
    });
    this.#offered = [...this.#offered, ...offered];
  }

  /** Drafts that belong to these uploads. */
  get draftIds(): readonly string[] {
    return [...this.#unsettled.flatMap(draftIdsOf), ...this.#offered.flatMap(({ draftIds }) => draftIds)];
  }

  /** Whether one of these uploads has no draft yet, and may find one that came of its file. */
  awaits(pictureKey: string): boolean {
    const open = [...this.#unsettled, ...this.#offered.flatMap(({ kept }) => kept ?? [])];
    return open.some(({ fields }) => fields.idempotencyKey === pictureKey && !fields.draftId);
  }

  /**
   * The uploads that can be resumed: drafts that the service has `listed`, maybe a while ago, and photos that
   * never reached it. `unavailableCount` is the number of drafts whose file is lost.
   */
  async pendingDrafts({ entries: listed, unavailableCount }: DraftsSummary): Promise<PendingUploads> {
    this.#context.messages.tellElsewhere(false);
    await this.settle({ takesOver: true });
    const { batch, drafts, sentFiles } = this.#context;
    const inQueue = batch.items.peek().flatMap(({ now }) => [now.draftId, now.replacedDraftId]);
    const known = [...inQueue, ...this.draftIds];
    const others = listed.filter(
      (draft) =>
        !known.includes(draft.draftId) && !drafts.isGone(draft.draftId) && !sentFiles.mayHaveMade(draft),
    );
    const drafted = others.map((draft) => new LeftUpload(this.#context, { draft }));
    const readHere = this.#offered.filter(({ isUnreadable }) => isUnreadable).length;
    return {
      uploads: [...this.#offered, ...drafted].sort((a, b) => a.order - b.order),
      unavailableCount: Math.max(0, unavailableCount - readHere),
    };
  }

  takeUp(pending: readonly LeftUpload[]): UploadQueueItem[] {
    this.#forget(pending);
    return pending.map((left) => left.toItem(this.#context.batch));
  }

  #forget(pending: readonly LeftUpload[]): void {
    const ids = pending.map(({ kept }) => kept?.id);
    this.#offered = this.#offered.filter(({ kept }) => !ids.includes(kept?.id));
  }

  /**
   * Loads the drafts, and compares what was offered with them: another phone may have published, removed or
   * edited it since. Fails when the session is over.
   */
  async listDrafts(): Promise<DraftsSummary> {
    const listed = await this.#context.drafts.syncQueue();
    const keptOnes = () => this.#offered.flatMap(({ kept }) => kept ?? []);
    const unreadable = await this.#findUnreadable(keptOnes(), listed).catch((error: unknown) => {
      if (!(error instanceof ApiError)) throw error;
    });
    // Without an answer the offers stay. Otherwise read them again: some may have been resumed meanwhile.
    if (!unreadable) return listed;
    const open = keptOnes();
    this.#offered = [];
    this.#offer(open, listed.entries, unreadable);
    return listed;
  }

  /**
   * Deletes only the drafts that were shown, and not what another phone has stored since. Unreadable ones can
   * only be deleted with all others, which is done when nobody needs those.
   */
  async discardDrafts(shown: readonly LeftUpload[]): Promise<void> {
    const { api, batch, drafts, journal, session } = this.#context;
    const ids = new Set(shown.flatMap(({ draftIds }) => draftIds));
    const { entries, unavailableCount } = await drafts.syncQueue();
    const isRestFree = entries.every(({ draftId }) => ids.has(draftId) || drafts.isGone(draftId));
    const isQueueFree = batch.items.peek().every(({ now }) => !now.draftId || now.stage === 'done');
    if (unavailableCount > 0 && isRestFree && isQueueFree) await api.deleteAllDrafts(session.scope);
    else for (const id of ids) await api.deleteDraft(id, session.scope).catch(ignoreMissing);
    for (const id of ids) drafts.markGone(id);
    for (const { kept } of shown) if (kept) journal.forgetKept(kept.id);
    this.#forget(shown);
  }
}
