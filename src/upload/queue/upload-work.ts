import type { ArtworkApi } from '../../artwork/artwork-api.ts';
import { AutomaticTags } from './automatic-tags.ts';
import { DraftSaves } from './draft-saves.ts';
import { ItemFiles } from './item-files.ts';
import { stageItem } from './stage-item.ts';
import { StorageWatch } from './storage-watch.ts';
import { StoredDrafts } from './stored-drafts.ts';
import { submitItem } from './submit-item.ts';
import { UnfinishedUploads } from './unfinished-uploads.ts';
import type { SourceFile, UploadQueueItem } from './upload-item.ts';
import { UploadJournal } from './upload-journal.ts';
import type { UploadQueue, UploadSurroundings } from './upload-queue.ts';
import { UploadSession } from './upload-session.ts';

const lanes = 4;

/** All that goes on for one account in this window. Its end stops every part of it, and the next one begins anew. */
export class UploadWork {
  readonly queue: UploadQueue;
  readonly artworks: ArtworkApi;
  readonly session: UploadSession;
  readonly journal: UploadJournal;
  readonly drafts = new StoredDrafts(this);
  readonly saves: DraftSaves;
  readonly files: ItemFiles;
  readonly watch = new StorageWatch(this);
  readonly automaticTags: AutomaticTags;
  readonly unfinished = new UnfinishedUploads(this);
  readonly #staging = new Set<UploadQueueItem>();
  #submitting: UploadQueueItem | undefined;

  constructor(queue: UploadQueue, surroundings: UploadSurroundings, onLost: () => void) {
    const { account, artworks, makePreview, phone, tokens } = surroundings;
    this.queue = queue;
    this.artworks = artworks;
    this.session = new UploadSession(tokens, phone);
    this.journal = new UploadJournal(this.session, { journal: phone.journal, account, onLost });
    this.saves = new DraftSaves(queue, this.session, phone);
    this.files = new ItemFiles(this, makePreview);
    this.automaticTags = new AutomaticTags(queue, this.session);
    const undo = phone.network.onBack(() => void this.unfinished.retry());
    this.session.scope.signal.addEventListener('abort', undo);
  }

  /** Starts what can be started. Each step's end calls it again. */
  run(): void {
    if (this.session.isOver) {
      this.queue.tellEnd(this.session.endReason);
      return;
    }
    for (const item of this.queue.items.peek()) {
      if (this.#staging.size >= lanes) break;
      if (item.now.stage === 'staging' && !this.#staging.has(item) && !this.isOnItsWay(item.now.source))
        void this.#stage(item);
    }
    const next = this.queue.items.peek().find(({ now }) => now.stage === 'uploading');
    if (next && !this.#submitting) void this.#submit(next);
  }

  /** Should an answer get lost, nobody could tell which of two alike the service has. */
  isOnItsWay({ name, size }: Pick<SourceFile, 'name' | 'size'>): boolean {
    return [...this.#staging].some(({ now: { source } }) => source.size === size && source.name === name);
  }

  async #stage(item: UploadQueueItem): Promise<void> {
    this.#staging.add(item);
    try {
      await stageItem(this, item);
    } finally {
      this.#staging.delete(item);
      // It may have been removed meanwhile, and written down again since.
      if (item.now.stage !== 'processing' && !this.queue.holds(item)) this.journal.forget(item);
      if (this.#staging.size === 0) this.drafts.forgetListing();
      this.run();
      void this.automaticTags.run();
    }
  }

  async #submit(item: UploadQueueItem): Promise<void> {
    this.#submitting = item;
    try {
      await submitItem(this, item);
    } finally {
      this.#submitting = undefined;
      this.run();
    }
  }
}
