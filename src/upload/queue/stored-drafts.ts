import { batch as atOnce } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { DraftEntry, DraftsSummary } from '../upload-draft.ts';
import { takeDraftAsItIs } from './draft-choices.ts';
import type { UploadContext } from './upload-context.ts';
import { failureText } from './upload-failures.ts';
import { describedDraftId, type SourceFile, type UploadQueueItem, withNextDraft } from './upload-item.ts';
import { isUnclear } from './upload-session.ts';

/** A file that was sent without a reply: the service may have a draft of it. */
export interface LostFile {
  readonly name: string;
  readonly size: number | undefined;
  readonly draftsBefore: readonly string[] | undefined;
}

/** Quotes and line breaks in a file name are escaped in a form's header, and a service may keep them so. */
const plainName = (name: string) => name.replaceAll(/["\r\n]|%22|%0D|%0A/gi, '');

/** The drafts at the service: which of them are gone, and which are still to come from running uploads. */
export class StoredDrafts {
  readonly #context: UploadContext;
  /** Ids of published and deleted drafts: a list loaded earlier may still contain them. */
  readonly #gone = new Set<string>();
  /** Those of them that this phone has deleted because the service has a cut version, or a part, instead. */
  readonly #replaced = new Set<string>();
  /** Pictures whose files are being uploaded. */
  readonly #expected = new Set<UploadQueueItem>();
  #listing: Promise<readonly string[] | undefined> | undefined;
  #looking: Promise<DraftsSummary> | undefined;

  constructor(context: UploadContext) {
    this.#context = context;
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
    // The next files need a new list of the drafts that were there before them.
    if (this.#expected.size === 0) this.#listing = undefined;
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
   * The drafts that are there before a batch of files is sent. Only this list shows later which draft belongs
   * to a lost reply, so a busy service is asked again. `undefined` when it refuses.
   */
  idsNow(): Promise<readonly string[] | undefined> {
    const { api, session } = this.#context;
    this.#listing ??= session
      .untilAnswered(() => api.listDrafts(session.scope), mayPass)
      .then(
        ({ entries }) => entries.map(({ draftId }) => draftId),
        (error: unknown) => {
          if (error instanceof ApiError && !isUnclear(error)) return undefined;
          this.#listing = undefined;
          throw error;
        },
      );
    return this.#listing;
  }

  /** Loads the list of drafts, and takes over what another phone has changed in those of the queue. */
  look(): Promise<DraftsSummary> {
    this.#looking ??= this.#look().finally(() => {
      this.#looking = undefined;
    });
    return this.#looking;
  }

  async #look(): Promise<DraftsSummary> {
    const { api, batch, session } = this.#context;
    const before = new Map(batch.items.peek().map((item) => [item, stateThere(item)]));
    const listed = await api.listDrafts(session.scope);
    if (session.isOver) return listed;
    atOnce(() => {
      for (const [item, state] of before) {
        const draft = listed.entries.find(({ draftId }) => draftId === describedDraftId(item.now));
        // What was saved meanwhile may be newer than the list.
        if (draft && isSameState(state, stateThere(item))) takeDraftAsItIs(item, draft, batch.tagTree.peek());
      }
    });
    for (const [item, [draftId]] of before) if (draftId) await this.#failIfGone(item, draftId, listed);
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
    // A list that is already being loaded may be older than the draft.
    await this.#looking?.catch(() => {});
    return (await this.#stateOf(draftId, await this.look())) !== 'gone';
  }

  async areFull(): Promise<boolean> {
    const { api, batch, session } = this.#context;
    const { entries, unavailableCount } = await api.listDrafts(session.scope);
    const most = batch.config.peek()?.maxDraftsPerUser ?? 0;
    return most > 0 && entries.length + unavailableCount >= most;
  }

  /**
   * Drafts that the service made of this file although its reply got lost. Drafts from before the file was
   * first sent belong to other pictures, even with the same name and size.
   */
  findLost({ name, size, draftsBefore }: LostFile, listed: readonly DraftEntry[]): readonly DraftEntry[] {
    if (!draftsBefore) return [];
    const items = this.#context.batch.items.peek();
    const held = new Set(items.flatMap(({ now }) => [now.draftId, now.replacedDraftId]));
    return listed.filter(
      (draft) =>
        !draftsBefore.includes(draft.draftId) &&
        !held.has(draft.draftId) &&
        !this.#gone.has(draft.draftId) &&
        draft.sizeBytes === size &&
        plainName(draft.name) === plainName(name),
    );
  }

  async fetchLost(file: LostFile): Promise<readonly DraftEntry[]> {
    const { api, session } = this.#context;
    return this.findLost(file, (await api.listDrafts(session.scope)).entries);
  }
}

/** Compared by identity: each save brings new objects. */
const stateThere = ({ now }: UploadQueueItem) =>
  [describedDraftId(now), now.savedChoices, now.lighting, now.lightingOnDraft] as const;
const isSameState = (a: readonly unknown[], b: readonly unknown[]) =>
  a.every((value, index) => value === b[index]);

export const draftGone = () =>
  new ApiError(404, 'upload_draft_not_found', failureText('upload_draft_not_found'));

const mayPass = (error: unknown) => error instanceof ApiError && error.mayPass;

export function ignoreMissing(error: unknown): void {
  if (!(error instanceof ApiError && error.isGone)) throw error;
}
