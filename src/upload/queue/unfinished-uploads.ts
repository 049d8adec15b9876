import { ApiError } from '../../net/api-error.ts';
import type { DraftEntry, DraftsSummary } from '../upload-draft.ts';
import { itemOfDraft, placeOf } from './new-items.ts';
import { accept, findPublished } from './published-work.ts';
import { ignoreMissing, type LostFile } from './stored-drafts.ts';
import { takesPhotoPlace, type UploadQueueItem, withoutDraft } from './upload-item.ts';
import type { KeptUpload } from './upload-journal.ts';
import { isUnclear } from './upload-session.ts';
import type { UploadWork } from './upload-work.ts';

/** A picture that waits to be taken up. `draft` stands in where the service has none of it. */
interface Offered {
  readonly kept: KeptUpload;
  readonly draft: DraftEntry;
}

const draftIdsOf = ({ fields }: KeptUpload) =>
  [fields.draftId, fields.replacedDraftId].filter((id) => id !== undefined);

const fileOf = ({ name, size, fields }: KeptUpload): LostFile => ({
  name,
  size,
  draftsBefore: fields.draftsBefore,
});

/** Nobody knows yet whether the service has this one. */
const lostFilesOf = ({ now: { draftId, draftsBefore, source } }: UploadQueueItem): LostFile[] =>
  !draftId && draftsBefore ? [{ name: source.name, size: source.size, draftsBefore }] : [];

/** Its answer never came: what the service found is new here, and what was decided here is new to the service. */
function learntFrom(draft: DraftEntry, kept: KeptUpload): KeptUpload['fields'] {
  const { aiFlagSetByHand, aiLabelDetected, isAiArtwork, place } = kept.fields;
  return {
    isDraftSaved: false,
    aiLabelDetected: aiLabelDetected || draft.hasAiLabel,
    isAiArtwork: isAiArtwork || (draft.hasAiLabel && !aiFlagSetByHand),
    place: takesPhotoPlace(kept.fields) ? placeOf(draft, kept) : place,
  };
}

/**
 * What an earlier run left behind. Works that were under way are followed to their end; the rest waits until the user
 * takes it up again or throws it away.
 */
export class UnfinishedUploads {
  readonly #work: UploadWork;
  /** Nobody knows yet what the service has of these. */
  #unsettled: readonly KeptUpload[] = [];
  #offered: readonly Offered[] = [];
  /** The service may have drafts of these that nobody wants. */
  #givenUp: readonly LostFile[] = [];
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
    if (this.#unsettled.length + this.#givenUp.length > 0) await this.settle({ takesOver: false });
  }

  /** What has come of its tries without our knowing goes, as soon as the service names it. */
  giveUp(file: LostFile): void {
    this.#givenUp = [...this.#givenUp, file];
    const { queue, session } = this.#work;
    const drop = ({ entries }: DraftsSummary) => this.#dropOthers([file], entries);
    session.untilAnswered(() => queue.api.listDrafts(session.scope)).then(drop, () => {});
  }

  /** The picture is removed, or has become another one, while nobody knows whether it arrived. */
  giveUpLost(item: UploadQueueItem): void {
    for (const file of lostFilesOf(item)) this.giveUp(file);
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
    if (this.#unsettled.length + this.#givenUp.length === 0) return;
    const asked = this.#unsettled;
    try {
      const results = await Promise.allSettled(asked.map((kept) => this.#takePublished(kept)));
      // What has become a work is followed by now, also when there was no answer about another one.
      const open = asked.filter((_, index) => {
        const result = results[index]!;
        return result.status === 'rejected' || !result.value;
      });
      this.#unsettled = open;
      const failure = results.find((result) => result.status === 'rejected');
      if (failure) throw failure.reason;
      if (open.length + this.#givenUp.length === 0) return;
      const listed = await this.#work.queue.api.listDrafts(session.scope);
      const unreadable = await this.#findUnreadable(open, listed);
      if (session.isOver) return;
      this.#offer(open, listed.entries, unreadable);
      this.#dropOthers([...open.map(fileOf), ...this.#givenUp], listed.entries);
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

  /** Of drafts whose file it can't read, the service tells only the number: one that it doesn't list may be gone too. */
  async #findUnreadable(open: readonly KeptUpload[], { entries, unavailableCount }: DraftsSummary) {
    const found = new Set<string>();
    if (unavailableCount === 0) return found;
    const { queue, session } = this.#work;
    const listed = entries.map(({ draftId }) => draftId);
    for (const { fields, file } of open) {
      const { draftId } = fields;
      if (!file || !draftId || listed.includes(draftId)) continue;
      try {
        await queue.api.fetchDraftFile(draftId, session.scope);
      } catch (error) {
        if (!(error instanceof ApiError) || isUnclear(error)) throw error;
        if (error.status !== 404) found.add(draftId);
      }
    }
    return found;
  }

  #offer(open: readonly KeptUpload[], entries: readonly DraftEntry[], unreadable: ReadonlySet<string>): void {
    const { drafts, journal } = this.#work;
    const claimed = new Set(open.flatMap(draftIdsOf));
    const offered = open.flatMap((kept): Offered[] => {
      const { draftId, replacedDraftId } = kept.fields;
      const draft = draftId
        ? entries.find((one) => one.draftId === draftId)
        : drafts.findLost(fileOf(kept), entries).find((one) => !claimed.has(one.draftId));
      if (draft) {
        claimed.add(draft.draftId);
        // The service has the new version: the former one goes.
        if (replacedDraftId) void drafts.deleteDraftQuietly(replacedDraftId);
        const found = { draftId: draft.draftId, draftsBefore: undefined, replacedDraftId: undefined };
        const fields = { ...kept.fields, ...(!draftId && learntFrom(draft, kept)), ...found };
        return [{ kept: { ...kept, fields }, draft }];
      }
      // A draft that is gone was published or removed elsewhere, unless the service can't read its file any more.
      if (kept.file && (!draftId || unreadable.has(draftId))) {
        const replacedDraftId = draftId ?? kept.fields.replacedDraftId;
        const again = { ...kept, fields: { ...kept.fields, ...withoutDraft, replacedDraftId } };
        return [{ kept: again, draft: standInFor(again) }];
      }
      journal.forgetKept(kept.id);
      return [];
    });
    this.#unsettled = [];
    this.#offered = [...this.#offered, ...offered];
  }

  get #knownDraftIds(): readonly string[] {
    return [...this.#unsettled, ...this.#offered.map(({ kept }) => kept)].flatMap(draftIdsOf);
  }

  /** Each picture has its draft by now: what else has come of its tries is one too many. */
  #dropOthers(files: readonly LostFile[], listed: readonly DraftEntry[]): void {
    const { drafts } = this.#work;
    const isOnItsWay = (file: LostFile) => this.#work.isOnItsWay(file);
    this.#givenUp = this.#givenUp.filter((file) => !files.includes(file) || isOnItsWay(file));
    const known = this.#knownDraftIds;
    for (const file of files.filter((one) => !isOnItsWay(one)))
      for (const { draftId } of drafts.findLost(file, listed))
        if (!known.includes(draftId)) void drafts.deleteDraftQuietly(draftId);
  }

  /** `listed`: what the service says, be it from a while ago. */
  async pending(listed: readonly DraftEntry[]): Promise<readonly DraftEntry[]> {
    await this.settle({ takesOver: true });
    const { drafts, queue } = this.#work;
    const inQueue = queue.items.peek().flatMap(({ now }) => [now.draftId, now.replacedDraftId]);
    // While nobody knows what has come of a try, any draft like it may be that.
    const inQueueToo = queue.items.peek().flatMap(lostFilesOf);
    const unclear = [...this.#unsettled.map(fileOf), ...inQueueToo, ...this.#givenUp].flatMap((file) =>
      drafts.findLost(file, listed).map(({ draftId }) => draftId),
    );
    const known = [...inQueue, ...this.#knownDraftIds, ...unclear];
    const others = listed.filter(({ draftId }) => !known.includes(draftId) && !drafts.isGone(draftId));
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
