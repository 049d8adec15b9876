import { ApiError } from '../../net/api-error.ts';
import type { DraftEntry, DraftsSummary } from '../upload-draft.ts';
import { itemOfDraft } from './new-items.ts';
import { accept, findPublished } from './published-work.ts';
import { ignoreMissing } from './stored-drafts.ts';
import type { UploadQueueItem } from './upload-item.ts';
import type { KeptUpload } from './upload-journal.ts';
import type { UploadWork } from './upload-work.ts';

/** A picture that waits to be taken up. `draft` stands in where the service has none of it. */
interface Offered {
  readonly kept: KeptUpload;
  readonly draft: DraftEntry;
}

const draftIdsOf = ({ fields }: KeptUpload) =>
  [fields.draftId, fields.replacedDraftId].filter((id) => id !== undefined);

/**
 * What an earlier run left behind. Works that were under way are followed to their end; the rest waits until the user
 * takes it up again or throws it away.
 */
export class UnfinishedUploads {
  readonly #work: UploadWork;
  /** Nobody knows yet what the service has of these. */
  #unsettled: readonly KeptUpload[] = [];
  #offered: readonly Offered[] = [];
  #isLoaded = false;
  #settling: Promise<void> | undefined;

  constructor(work: UploadWork) {
    this.#work = work;
  }

  /** As far as the phone itself knows. */
  async hasAny(): Promise<boolean> {
    const former = await this.#work.journal.open({ takesOver: true });
    const left = this.#isLoaded ? [...this.#unsettled, ...this.#offered] : (former?.uploads ?? []);
    return left.length > 0;
  }

  /** Finds out as much as can be known now. */
  settle({ takesOver }: { takesOver: boolean }): Promise<void> {
    const settling = (this.#settling ?? Promise.resolve()).then(() => this.#settle(takesOver));
    this.#settling = settling;
    return settling;
  }

  /** The network is back: what could not be found out is asked for again. */
  async retry(): Promise<void> {
    if (this.#unsettled.length > 0) await this.settle({ takesOver: false });
  }

  async #settle(takesOver: boolean): Promise<void> {
    const { drafts, journal, session } = this.#work;
    const former = await journal.open({ takesOver });
    if (!former) return;
    if (!this.#isLoaded) {
      this.#isLoaded = true;
      this.#unsettled = former.uploads;
      for (const draftId of former.deletions) void drafts.deleteDraftQuietly(draftId);
    }
    if (this.#unsettled.length === 0) return;
    const asked = this.#unsettled;
    try {
      const published = await Promise.all(asked.map((kept) => this.#takePublished(kept)));
      const open = asked.filter((_, index) => !published[index]);
      this.#unsettled = open;
      if (open.length > 0) this.#offer(open, await this.#work.queue.api.listDrafts(session.scope));
    } catch (error) {
      // They wait for the next time: what may have been published is not offered.
      if (!(error instanceof ApiError) && !session.isOver) throw error;
    }
  }

  /** True when it has become a work, which is followed from here on. */
  async #takePublished(kept: KeptUpload): Promise<boolean> {
    const { journal, queue, session, watch } = this.#work;
    const { sendAttempts = 0, stage } = kept.fields;
    if (sendAttempts === 0) return false;
    const item = itemOfDraft(queue, standInFor(kept), kept);
    const reply = stage === 'processing' ? undefined : await findPublished(this.#work, item);
    if (session.isOver || (stage !== 'processing' && !reply)) return false;
    journal.follow(item, () => kept.order);
    if (reply) accept(this.#work, item, reply);
    else {
      item.change({ stage, submitRequested: true });
      watch.add(item);
    }
    return true;
  }

  #offer(open: readonly KeptUpload[], { entries, unavailableCount }: DraftsSummary): void {
    const { drafts, journal, session } = this.#work;
    if (session.isOver) return;
    const claimed = new Set(open.flatMap(draftIdsOf));
    const offered = open.flatMap((kept): Offered[] => {
      const { draftId, draftsBefore } = kept.fields;
      const lost = drafts.findLost({ name: kept.name, size: kept.size, draftsBefore }, entries);
      const draft = draftId
        ? entries.find((one) => one.draftId === draftId)
        : lost.find((one) => !claimed.has(one.draftId));
      if (draft) {
        claimed.add(draft.draftId);
        const fields = { ...kept.fields, draftId: draft.draftId, draftsBefore: undefined };
        return [{ kept: { ...kept, fields }, draft }];
      }
      // A draft that is gone was published or removed elsewhere, unless the service can't read its file any more.
      if (kept.file && (!draftId || unavailableCount > 0)) {
        const replacedDraftId = draftId ?? kept.fields.replacedDraftId;
        const again = { ...kept, fields: { ...kept.fields, draftId: undefined, replacedDraftId } };
        return [{ kept: again, draft: standInFor(again) }];
      }
      journal.forgetKept(kept.id);
      return [];
    });
    this.#unsettled = [];
    this.#offered = [...this.#offered, ...offered];
  }

  /** `listed`: what the service says, be it from a while ago. */
  async pending(listed: readonly DraftEntry[]): Promise<readonly DraftEntry[]> {
    await this.settle({ takesOver: true });
    const { drafts, queue } = this.#work;
    const inQueue = queue.items.peek().flatMap(({ now }) => [now.draftId, now.replacedDraftId]);
    const known = [...this.#unsettled, ...this.#offered.map(({ kept }) => kept)].flatMap(draftIdsOf);
    const others = listed.filter(
      ({ draftId }) => !inQueue.includes(draftId) && !known.includes(draftId) && !drafts.isGone(draftId),
    );
    return [...this.#offered.map(({ draft }) => draft), ...others].sort(
      (a, b) => a.queueOrder - b.queueOrder,
    );
  }

  #find({ draftId }: DraftEntry): Offered | undefined {
    return this.#offered.find(({ draft }) => draft.draftId === draftId);
  }

  #forget(drafts: readonly DraftEntry[]): void {
    const ids = new Set(drafts.map(({ draftId }) => draftId));
    this.#offered = this.#offered.filter(({ draft }) => !ids.has(draft.draftId));
  }

  takeUp(drafts: readonly DraftEntry[]): UploadQueueItem[] {
    const items = drafts.map((draft) => itemOfDraft(this.#work.queue, draft, this.#find(draft)?.kept));
    this.#forget(drafts);
    return items;
  }

  readFile(draft: DraftEntry): Promise<Blob> {
    const file = this.#find(draft)?.kept.file;
    if (file) return Promise.resolve(file);
    const { queue, session } = this.#work;
    return queue.api.fetchDraftFile(draft.draftId, session.scope).then((bytes) => new Blob([bytes]));
  }

  /** Only these go, and not what another phone has stored since; those that can't be read when nothing else is left. */
  async discard(shown: readonly DraftEntry[]): Promise<void> {
    const { drafts, journal, queue, session } = this.#work;
    const own = shown.flatMap((draft) => this.#find(draft) ?? []);
    const others = shown.filter((draft) => !this.#find(draft)).map(({ draftId }) => draftId);
    const ids = new Set([...others, ...own.flatMap(({ kept }) => draftIdsOf(kept))]);
    const { entries, unavailableCount } = await queue.api.listDrafts(session.scope);
    const isRestFree = entries.every(({ draftId }) => ids.has(draftId) || drafts.isGone(draftId));
    const isQueueFree = queue.items.peek().every(({ now }) => !now.draftId || now.stage === 'done');
    if (unavailableCount > 0 && isRestFree && isQueueFree) await queue.api.deleteAllDrafts(session.scope);
    else for (const id of ids) await queue.api.deleteDraft(id, session.scope).catch(ignoreMissing);
    for (const id of ids) drafts.markGone(id);
    for (const { kept } of own) journal.forgetKept(kept.id);
    this.#forget(shown);
  }
}

/** A picture that the service has no draft of, in the form of one. */
function standInFor({ fields, id, name, order, size, tagIds = [] }: KeptUpload): DraftEntry {
  return {
    draftId: fields.draftId ?? `kept:${id}`,
    queueOrder: order,
    name,
    sizeBytes: size ?? 0,
    watermark: fields.watermark !== false,
    isAiArtwork: fields.isAiArtwork === true,
    hasAiLabel: fields.aiLabelDetected === true,
    rotationDegrees: fields.rotationDegrees ?? 0,
    placeId: fields.place?.placeId,
    pose: fields.pose,
    hasLighting: fields.lightingOnDraft === true,
    draftEdited: fields.draftEdited === true,
    selectedTagIds: tagIds,
  };
}
