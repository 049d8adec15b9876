import type { ArtworkApi } from '../../artwork/artwork-api.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import type { UploadApi } from '../upload-api.ts';
import { AutomaticTags } from './automatic-tags.ts';
import type { Batch } from './batch.ts';
import { BatchTags } from './batch-tags.ts';
import { DraftSaves } from './draft-saves.ts';
import { ItemFiles, type MakePreview } from './item-files.ts';
import { LeftUploads } from './left-uploads.ts';
import { LightingDiagrams } from './lighting-diagrams.ts';
import { takePublished } from './published-work.ts';
import { SentFiles } from './sent-files.ts';
import { dropFormer, stageItem } from './stage-item.ts';
import { StorageWatch } from './storage-watch.ts';
import { StoredDrafts } from './stored-drafts.ts';
import { submitItem } from './submit-item.ts';
import { describedDraftId, type UploadQueueItem } from './upload-item.ts';
import { UploadJournal } from './upload-journal.ts';
import type { UploadMessages } from './upload-messages.ts';
import { type SessionKeeper, UploadSession } from './upload-session.ts';

const lanes = 4;

export interface UploadSurroundings {
  readonly phone: Pick<AppDependencies, 'clock' | 'journal' | 'lifecycle' | 'network' | 'random'>;
  readonly tokens: SessionKeeper;
  /** The id of the account that is signed in; fails while nobody knows it. */
  account(): Promise<string>;
  readonly artworks: ArtworkApi;
  readonly makePreview: MakePreview;
}

interface WorkOptions extends UploadSurroundings {
  readonly api: UploadApi;
  readonly batch: Batch;
  readonly messages: UploadMessages;
  /** Another window has taken the pictures over. */
  onLost(): void;
}

/**
 * All uploads of one account in this window. When its session ends every part stops, and another `UploadWork`
 * begins. Each part gets it as its context, and sees only what that type names.
 */
export class UploadWork {
  readonly api: UploadApi;
  readonly artworks: ArtworkApi;
  readonly batch: Batch;
  readonly messages: UploadMessages;
  readonly session: UploadSession;
  readonly journal: UploadJournal;
  readonly drafts: StoredDrafts;
  readonly sentFiles: SentFiles;
  readonly saves: DraftSaves;
  readonly files: ItemFiles;
  readonly lighting: LightingDiagrams;
  readonly tags: BatchTags;
  readonly automaticTags: AutomaticTags;
  readonly watch: StorageWatch;
  readonly left: LeftUploads;
  #submitting: UploadQueueItem | undefined;
  /** Ends when the queue has what another phone has chosen. */
  #following: Promise<unknown> = Promise.resolve();

  constructor(options: WorkOptions) {
    const { account, makePreview, onLost, phone, tokens } = options;
    this.api = options.api;
    this.artworks = options.artworks;
    this.batch = options.batch;
    this.messages = options.messages;
    this.session = new UploadSession(tokens, phone);
    this.journal = new UploadJournal(this.session, { journal: phone.journal, account, onLost });
    this.drafts = new StoredDrafts(this, (listed) => this.sentFiles.deleteCopies(listed));
    this.sentFiles = new SentFiles(this, phone.clock);
    this.saves = new DraftSaves(this, phone);
    this.files = new ItemFiles(this, makePreview);
    this.lighting = new LightingDiagrams(this);
    this.tags = new BatchTags(this.batch, this.saves);
    this.automaticTags = new AutomaticTags(this);
    this.watch = new StorageWatch(this);
    this.left = new LeftUploads(this);
    const undo = [
      phone.network.onBack(() => void this.left.retry()),
      phone.lifecycle.onResumed(() => this.batch.notDoneCount.peek() > 0 && this.followOtherPhones()),
    ];
    this.session.scope.signal.addEventListener('abort', () => undo.forEach((stop) => void stop()));
  }

  /**
   * For a return to the app and a tap that publishes: what another phone has chosen since is taken over before the next
   * picture goes out. If the service doesn't list its drafts, publishing goes on.
   */
  followOtherPhones(): void {
    this.#following = this.session.untilAnswered(() => this.drafts.syncQueueAnew()).catch(() => {});
  }

  /** Starts what can be started. Each step's end calls it again. */
  run(): void {
    const { batch, drafts, messages, session } = this;
    if (session.isOver) {
      messages.tellEnd(session.endReason);
      return;
    }
    for (const item of batch.items.peek()) {
      if (drafts.expectedCount >= lanes) break;
      if (item.now.stage === 'staging' && !drafts.expects(item)) void this.#stage(item);
    }
    const next = batch.items.peek().find(({ now }) => now.stage === 'uploading');
    if (next && !this.#submitting) void this.#submit(next);
  }

  async #stage(item: UploadQueueItem): Promise<void> {
    this.drafts.expect(item);
    try {
      await stageItem(this, item);
    } finally {
      this.drafts.expectNoLonger(item);
      // The picture may have been removed during the upload, and its file written to the journal after that.
      if (item.now.stage !== 'processing' && !this.batch.holds(item)) this.journal.forget(item);
      this.run();
      void this.automaticTags.run();
    }
  }

  async #submit(item: UploadQueueItem): Promise<void> {
    this.#submitting = item;
    try {
      await this.#following;
      await submitItem(this, item);
    } finally {
      this.#submitting = undefined;
      this.run();
    }
  }

  /** At the end of the batch, or in the place of another picture. */
  insert(added: readonly UploadQueueItem[], replaced?: UploadQueueItem): void {
    const { batch, journal } = this;
    batch.insert(added, replaced);
    for (const item of added) journal.follow(item, () => batch.orderOf(item));
    if (replaced) this.#saveOrderFrom(batch.orderOf(added.at(-1)!) + 1);
    this.run();
  }

  /** The service keeps the order of the drafts too. */
  #saveOrderFrom(place: number): void {
    for (const item of this.batch.items.peek().slice(place)) this.saves.schedule(item);
  }

  remove(removed: readonly UploadQueueItem[]): void {
    const { batch, journal, sentFiles } = this;
    const first = batch.items.peek().findIndex((item) => removed.includes(item));
    if (first < 0) return;
    batch.remove(removed);
    for (const item of removed) {
      const { draftId, replacedDraftId, stage } = item.now;
      const unwanted = stage === 'done' ? [] : [draftId, replacedDraftId].filter((id) => id !== undefined);
      journal.forget(item, unwanted);
      void sentFiles.lookForCopies(item);
      if (stage !== 'done') void this.#letGo(item, unwanted);
    }
    this.#saveOrderFrom(first);
  }

  /**
   * A removed picture may be published already, which the user has to know. Ask before deleting its drafts.
   */
  async #letGo(item: UploadQueueItem, draftIds: readonly string[]): Promise<void> {
    const { batch, drafts, messages, session } = this;
    for (const id of draftIds) drafts.markGone(id);
    const isPublished = await this.#wasPublished(item);
    if (session.scope.signal.aborted) return;
    if (isPublished) batch.bringBack(item);
    if (isPublished !== false)
      messages.say(
        isPublished ? '这张图在移出之前已经发布。' : '无法确认移出的图片是否已经发布，请到个人主页查看。',
      );
    for (const id of draftIds) {
      // Otherwise the other parts of a collage would think that another phone has removed the draft.
      if (isPublished === false) void dropFormer(this, id);
      else void drafts.deleteDraftQuietly(id);
    }
  }

  /** By a try whose reply was lost, or on another phone. `undefined` when nobody can tell. */
  async #wasPublished(item: UploadQueueItem): Promise<boolean | undefined> {
    const { drafts, session } = this;
    const { mayBePublished, sent } = item.now;
    const draftId = describedDraftId(item.now);
    if (sent.length > 0) {
      const isPublished = await takePublished(this, item).catch(() => undefined);
      if (isPublished !== false) return isPublished;
    }
    if (mayBePublished) return undefined;
    if (draftId === undefined) return false;
    // Without an answer the draft is taken to be there still: nothing was sent for publishing from here.
    return (await session.untilAnswered(() => drafts.has(draftId)).catch(() => true)) ? false : undefined;
  }
}
