import { type ReadonlySignal, signal } from '@preact/signals';
import type { ArtworkApi } from '../../artwork/artwork-api.ts';
import type { AppDependencies, PickedImage } from '../../platform/dependencies.ts';
import type { UploadApi } from '../upload-api.ts';
import type { DraftEntry, DraftsSummary } from '../upload-draft.ts';
import type { MakePreview } from './item-files.ts';
import { ItemOperations, isReplaceable } from './item-operations.ts';
import { makeItem, newItem } from './new-items.ts';
import { keepPicked } from './picked-files.ts';
import { takePublished } from './published-work.ts';
import {
  type IncomingImage,
  isFinishedItem,
  type LightingDiagram,
  type SourceFile,
  type UploadQueueItem,
  wasSubmitted,
} from './upload-item.ts';
import type { SessionKeeper, UploadSession } from './upload-session.ts';
import { UploadWork } from './upload-work.ts';

export interface UploadSurroundings {
  readonly phone: Pick<AppDependencies, 'journal' | 'lifecycle' | 'network' | 'random'>;
  readonly tokens: SessionKeeper;
  /** The id of the account that is signed in; fails while nobody knows it. */
  account(): Promise<string>;
  readonly artworks: ArtworkApi;
  readonly makePreview: MakePreview;
}

/**
 * The pictures on their way to the service. It goes on while its page is closed: up to four files are stored as drafts
 * at a time, and one work after the other is published.
 */
export class UploadQueue extends ItemOperations {
  readonly #surroundings: UploadSurroundings;
  protected work: UploadWork;
  readonly #isElsewhere = signal(false);
  /** Another window has taken the uploads over; `pendingDrafts` and `keepFiles` bring them back to this one. */
  readonly isElsewhere: ReadonlySignal<boolean> = this.#isElsewhere;
  readonly #pickedIn = new WeakMap<SourceFile, UploadSession>();
  readonly #lightingDiagrams = signal<readonly LightingDiagram[]>([]);
  /** The distinct ones that came with pictures of this batch. */
  readonly lightingDiagrams: ReadonlySignal<readonly LightingDiagram[]> = this.#lightingDiagrams;

  constructor(api: UploadApi, surroundings: UploadSurroundings) {
    super(api, surroundings.phone.random);
    this.#surroundings = surroundings;
    this.work = this.#begin();
  }

  #begin(): UploadWork {
    return new UploadWork(this, this.#surroundings, () => {
      const hadItems = this.items.peek().length > 0;
      this.resetAll();
      this.#isElsewhere.value = hadItems;
    });
  }

  /** Somebody signs in or out: all that goes on stops, and nothing of the batch stays. */
  resetAll(): void {
    this.work.session.end();
    this.clear();
    this.#lightingDiagrams.value = [];
    this.work = this.#begin();
  }

  /** The app lets go of the queue. What is not saved yet stays marked in the journal; transfers end by themselves. */
  dispose(): void {
    this.work.saves.stop();
  }

  /** At the start of the app: what was under way is followed to its end, unless another window does so. */
  followFormerUploads(): Promise<void> {
    return this.work.unfinished.settle({ takesOver: false });
  }

  /**
   * Copies photos to where they stay readable. To be called straight after the picker has closed, before any
   * other wait: a phone may take them back. What it gives goes to `addPickedFiles`, or to `dropFiles`.
   */
  async keepFiles(files: readonly PickedImage[]): Promise<readonly PickedImage[]> {
    this.#isElsewhere.value = false;
    const { journal, session } = this.work;
    const kept: PickedImage[] = [];
    for (const file of files)
      kept.push(await keepPicked(journal, file, this.items.peek().length + kept.length));
    for (const file of kept) this.#pickedIn.set(file, session);
    return kept;
  }

  /**
   * The copies of photos that will not be added. Where the end of the session has closed the page they stay, and are
   * offered at the next sign-in.
   */
  dropFiles(files: readonly SourceFile[]): void {
    for (const file of files)
      if (file.keptId && !this.#pickedIn.get(file)?.isOver) this.work.journal.forgetKept(file.keptId);
  }

  /** Photos that can't be uploaded come in too, as refused items. */
  addPickedFiles(files: readonly SourceFile[]): UploadQueueItem[] {
    return this.#insert(files.map((file) => newItem(this, file)));
  }

  /** Those that the phone can't give out any more, as when it is full, stay away. */
  async addVideoFrames(frames: readonly IncomingImage[]): Promise<UploadQueueItem[]> {
    const { work } = this;
    const items: UploadQueueItem[] = [];
    for (const frame of frames) {
      const item = makeItem(this, frame);
      // Nobody else has them.
      const isReadable = await work.files.keepFile(item, frame.picture).then(
        () => true,
        () => false,
      );
      if (isReadable) items.push(item);
    }
    if (work !== this.work) return [];
    this.addLightingDiagrams(frames);
    return this.#insert(items);
  }

  /** The parts of a picture, in its place. None when it may no longer change. */
  async replaceWithPieces(
    item: UploadQueueItem,
    pieces: readonly IncomingImage[],
  ): Promise<UploadQueueItem[]> {
    if (!this.holds(item) || !isReplaceable(item) || pieces.length === 0) return [];
    const { files, journal, unfinished } = this.work;
    const parts = pieces.map((piece) => makeItem(this, piece, item));
    for (const part of parts) await files.keepFile(part, part.now.source.blob!);
    const isSafe = parts.every(({ now }) => now.source.isKept);
    if (!this.holds(item) || !isReplaceable(item)) {
      for (const part of parts) journal.forget(part);
      return [];
    }
    const { draftId, replacedDraftId } = item.now;
    if (isSafe) {
      parts[0]!.change({ replacedDraftId: draftId ?? replacedDraftId });
      // Before anything else is written about them.
      void journal.replace(item, this.orderOf(item), parts).catch(() => {});
    }
    // Without a copy of every part the whole stays with the service, and is offered again.
    else journal.forget(item);
    unfinished.giveUpLost(item);
    this.addLightingDiagrams(pieces);
    const added = this.#insert(parts, item);
    const whole = draftId ?? replacedDraftId;
    if (!isSafe && whole) void this.#dropOnceStored(whole, parts);
    return added;
  }

  /** The phone has no copies of the parts: the whole stays until the service has them all. */
  async #dropOnceStored(draftId: string, parts: readonly UploadQueueItem[]): Promise<void> {
    const { work } = this;
    // One that has failed may arrive by a later try.
    await this.waitUntil(() => parts.every((part) => part.now.draftId || !this.items.value.includes(part)));
    if (work === this.work && parts.every(({ now }) => now.draftId))
      await work.drafts.deleteDraftQuietly(draftId);
  }

  protected addLightingDiagrams(images: readonly Pick<IncomingImage, 'lighting'>[]): void {
    const known = this.#lightingDiagrams.peek();
    const added = images.flatMap(({ lighting }) => lighting ?? []);
    const isNew = (diagram: LightingDiagram) => known.every(({ picture }) => picture !== diagram.picture);
    this.#lightingDiagrams.value = [...known, ...added.filter(isNew)];
  }

  /** Whether an earlier run has left some on this phone. The service is not asked, so the answer comes at once. */
  hasUnfinishedUploads(): Promise<boolean> {
    this.#isElsewhere.value = false;
    return this.work.unfinished.hasAny();
  }

  /** Fails when it is no longer this user's turn. */
  listDrafts(): Promise<DraftsSummary> {
    return this.api.listDrafts(this.work.session.scope);
  }

  /** Of the drafts that the service lists, those that can be taken up again, and photos that never reached it. */
  pendingDrafts(listed: DraftsSummary): Promise<DraftsSummary> {
    this.#isElsewhere.value = false;
    return this.work.unfinished.pending(listed);
  }

  /** The picture of one that `pendingDrafts` gave. */
  readPendingFile(pending: DraftEntry): Promise<Blob> {
    return this.work.unfinished.readFile(pending);
  }

  /** Takes up what `pendingDrafts` gave. */
  addFromDrafts(pending: readonly DraftEntry[]): UploadQueueItem[] {
    const items = this.#insert(this.work.unfinished.takeUp(pending));
    for (const item of items) {
      if (!item.now.isDraftSaved) this.scheduleDraftSync(item);
      if (!item.now.draftEdited) this.work.automaticTags.askFor(item);
    }
    void this.work.automaticTags.run();
    return items;
  }

  /** Throws away what `pendingDrafts` gave. */
  discardDrafts(pending: readonly DraftEntry[]): Promise<void> {
    return this.work.unfinished.discard(pending);
  }

  /** At the end, or in the place of another one. */
  #insert(added: UploadQueueItem[], replaced?: UploadQueueItem): UploadQueueItem[] {
    const items = this.items.peek();
    const place = replaced ? items.indexOf(replaced) : items.length;
    this.setItems([...items.slice(0, place), ...added, ...items.slice(replaced ? place + 1 : place)]);
    for (const item of added) this.work.journal.follow(item, () => this.orderOf(item));
    if (replaced) this.#saveOrderFrom(place + added.length);
    this.work.run();
    return added;
  }

  /** The service keeps the order of the drafts too. */
  #saveOrderFrom(place: number): void {
    for (const item of this.items.peek().slice(place)) this.scheduleDraftSync(item);
  }

  /** Not while it is being published. */
  removeItem(item: UploadQueueItem): void {
    const { stage } = item.now;
    if (stage !== 'uploading' && stage !== 'processing') this.#remove([item]);
  }

  /** An addition is taken back. What the user has asked to be published by then stays. */
  removeItems(items: readonly UploadQueueItem[]): void {
    this.#remove(items.filter(({ now }) => !wasSubmitted(now)));
  }

  #remove(removed: readonly UploadQueueItem[]): void {
    const items = this.items.peek();
    const first = items.findIndex((item) => removed.includes(item));
    if (first < 0) return;
    this.setItems(items.filter((item) => !removed.includes(item)));
    const { drafts, journal, unfinished } = this.work;
    for (const item of removed) {
      journal.forget(item);
      unfinished.giveUpLost(item);
      const { draftId, replacedDraftId, sent, stage } = item.now;
      if (sent.length > 0 && stage !== 'done') void this.#tellIfPublished(item);
      for (const id of [draftId, replacedDraftId])
        if (id && stage !== 'done') void drafts.deleteDraftQuietly(id);
    }
    this.#saveOrderFrom(first);
  }

  /** The answer to a try was lost: a work that is public may not pass for a removed picture. */
  async #tellIfPublished(item: UploadQueueItem): Promise<void> {
    const { work } = this;
    const isPublished = await takePublished(work, item).catch(() => undefined);
    if (work !== this.work || isPublished === false) return;
    if (isPublished) this.bringBack(item);
    this.say(
      isPublished ? '这张图在移出之前已经发布。' : '无法确认移出的图片是否已经发布，请到个人主页查看。',
    );
  }

  /** The accepted ones go; one whose storing still fails comes back. */
  clearFinished(): void {
    this.setItems(this.items.peek().filter(({ now }) => !isFinishedItem(now)));
  }
}
