import { batch as atOnce } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { DraftsSummary } from '../upload-draft.ts';
import { savedChoicesOf, takeDraftAsItIs } from './draft-choices.ts';
import type { UploadContext } from './upload-context.ts';
import { failureText } from './upload-failures.ts';
import {
  describedDraftId,
  type SourceFile,
  type UploadItemFields,
  type UploadQueueItem,
  withNextDraft,
} from './upload-item.ts';
import { isUnclear } from './upload-session.ts';

/** The drafts at the service: which of them are gone, and which are still to come from running uploads. */
export class StoredDrafts {
  readonly #context: UploadContext;
  readonly #onListed: (listed: DraftsSummary) => void;
  /** Ids of published and deleted drafts: a list loaded earlier may still contain them. */
  readonly #gone = new Set<string>();
  /** Those of them that this phone has deleted because the service has a cut version, or a part, instead. */
  readonly #replaced = new Set<string>();
  /** Pictures whose files are being uploaded. */
  readonly #expected = new Set<UploadQueueItem>();
  #syncing: Promise<DraftsSummary> | undefined;
  #listed: DraftsSummary | undefined;

  constructor(context: UploadContext, onListed: (listed: DraftsSummary) => void) {
    this.#context = context;
    this.#onListed = onListed;
  }

  get expectedCount(): number {
    return this.#expected.size;
  }

  /** Whether a file like this is being sent: if a reply got lost, nobody could tell their drafts apart. */
  expectsOneLike({ name, size }: Pick<SourceFile, 'name' | 'size'>): boolean {
    return [...this.#expected].some(
      ({ now: { draftId, source } }) => !draftId && source.size === size && source.name === name,
    );
  }

  /** Whether the picture is being uploaded, or has to wait for the upload of one like it. */
  expects(item: UploadQueueItem): boolean {
    return this.#expected.has(item) || this.expectsOneLike(item.now.source);
  }

  expect(item: UploadQueueItem): void {
    this.#expected.add(item);
  }

  /** For when the upload of its file has ended or failed. */
  expectNoLonger(item: UploadQueueItem): void {
    this.#expected.delete(item);
  }

  isGone(draftId: string): boolean {
    return this.#gone.has(draftId);
  }

  markGone(draftId: string): void {
    this.#gone.add(draftId);
  }

  /** Not for a draft that another phone has published: the other parts of the collage have to ask about it. */
  isReplaced(draftId: string): boolean {
    return this.#replaced.has(draftId);
  }

  deleteReplaced(draftId: string): Promise<void> {
    this.#replaced.add(draftId);
    return this.deleteDraftQuietly(draftId);
  }

  /** The journal notes the deletion until it is done, so that a restart repeats it. */
  async deleteDraftQuietly(draftId: string): Promise<void> {
    const { api, journal, session } = this.#context;
    this.#gone.add(draftId);
    try {
      await journal.noteDeletion(draftId);
      await session.untilAnswered(() => api.deleteDraft(draftId, session.scope)).catch(ignoreMissing);
      journal.deletionDone(draftId);
    } catch (error) {
      if (!(error instanceof ApiError) && !session.isOver) throw error;
    }
  }

  /**
   * The drafts that are there before a file is sent: only they show later which one belongs to a lost reply.
   * `undefined` when the service refuses to list them.
   */
  async idsBefore(): Promise<readonly string[] | undefined> {
    const { session } = this.#context;
    const refused = (error: unknown) => {
      if (!(error instanceof ApiError) || isUnclear(error)) throw error;
      return undefined;
    };
    // A busy service is asked again.
    const listed =
      this.#listed ?? (await session.untilAnswered(() => this.syncQueue(), mayPass).catch(refused));
    return listed?.entries.map(({ draftId }) => draftId);
  }

  /** Resolves when no list is being loaded. */
  async waitForList(): Promise<void> {
    await this.#syncing?.catch(() => {});
  }

  /** For what the list must show that is being loaded already. */
  async syncQueueAnew(): Promise<DraftsSummary> {
    await this.waitForList();
    return this.syncQueue();
  }

  /**
   * Loads the list of drafts and brings the queue in line with it: takes over what another phone has changed, and
   * fails photos whose draft is gone.
   */
  syncQueue(): Promise<DraftsSummary> {
    this.#syncing ??= this.#sync().finally(() => {
      this.#syncing = undefined;
    });
    return this.#syncing;
  }

  async #sync(): Promise<DraftsSummary> {
    const { api, batch, session } = this.#context;
    // The list knows nothing of what is stored and chosen while it is being loaded.
    const asked = batch.items.peek().map((item) => ({ item, former: item.now, saved: savedChoicesOf(item) }));
    const listed = await api.listDrafts(session.scope);
    if (session.isOver) return listed;
    this.#listed = listed;
    this.#onListed(listed);
    atOnce(() => {
      for (const { item, former, saved } of asked) {
        const draft = listed.entries.find(({ draftId }) => draftId === describedDraftId(former));
        if (draft && isSameDraft(former, item.now)) takeDraftAsItIs(item, draft, batch.tagTree.peek(), saved);
      }
    });
    for (const { item, former } of asked)
      if (former.draftId) await this.#failIfGone(item, former.draftId, listed);
    return listed;
  }

  /** When another phone has published or removed the draft, the user decides whether to publish it again. */
  async #failIfGone(item: UploadQueueItem, draftId: string, listed: DraftsSummary): Promise<void> {
    const { batch, messages } = this.#context;
    const isWaiting = () => batch.holds(item) && item.now.draftId === draftId && item.now.stage === 'ready';
    if (!isWaiting() || this.isGone(draftId)) return;
    const state = await this.#stateOf(draftId, listed).catch((error: unknown) => {
      if (!(error instanceof ApiError)) throw error;
    });
    if (state !== 'gone' || !isWaiting()) return;
    atOnce(() => {
      item.change(withNextDraft(item.now));
      messages.failItem(item, draftGone(), true);
    });
  }

  /** The list leaves out drafts whose file the service can't read: of these it tells only the number. */
  async #stateOf(
    draftId: string,
    { entries, unavailableCount }: DraftsSummary,
  ): Promise<'readable' | 'unreadable' | 'gone'> {
    if (entries.some((draft) => draft.draftId === draftId)) return 'readable';
    if (unavailableCount === 0) return 'gone';
    const { api, session } = this.#context;
    try {
      await api.fetchDraftFile(draftId, session.scope);
      return 'readable';
    } catch (error) {
      if (!(error instanceof ApiError) || isUnclear(error)) throw error;
      return error.status === 404 ? 'gone' : 'unreadable';
    }
  }

  async isUnreadable(draftId: string, listed: DraftsSummary): Promise<boolean> {
    return (await this.#stateOf(draftId, listed)) === 'unreadable';
  }

  /** Ask before deleting the draft: afterwards nobody can tell whether another phone has published it. */
  async has(draftId: string): Promise<boolean> {
    return (await this.#stateOf(draftId, await this.syncQueueAnew())) !== 'gone';
  }

  async areFull(): Promise<boolean> {
    const { entries, unavailableCount } = await this.syncQueue();
    const { batch } = this.#context;
    const most = batch.config.peek()?.maxDraftsPerUser ?? 0;
    return most > 0 && entries.length + unavailableCount >= most;
  }
}

const isSameDraft = (former: UploadItemFields, now: UploadItemFields) =>
  describedDraftId(former) === describedDraftId(now) &&
  former.lighting === now.lighting &&
  former.lightingOnDraft === now.lightingOnDraft;

export const draftGone = () =>
  new ApiError(404, 'upload_draft_not_found', failureText('upload_draft_not_found'));

const mayPass = (error: unknown) => error instanceof ApiError && error.mayPass;

export function ignoreMissing(error: unknown): void {
  if (!(error instanceof ApiError && error.isGone)) throw error;
}
