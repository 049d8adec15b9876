import type { AppDependencies } from '../../platform/dependencies.ts';
import type { DraftEntry, DraftsSummary } from '../upload-draft.ts';
import type { SentFile } from './kept-record.ts';
import type { StoredDrafts } from './stored-drafts.ts';
import type { UploadContext } from './upload-context.ts';
import { isFinishedItem, type UploadQueueItem } from './upload-item.ts';

/** A draft with the id under which its file was sent, for `close`. */
export interface ArrivedFile<Draft> {
  readonly draft: Draft;
  readonly sentAs: string;
}

interface SendingContext extends UploadContext {
  readonly drafts: StoredDrafts;
  /** Uploads of an earlier run that are not in the queue. */
  readonly left: {
    readonly draftIds: readonly string[];
    awaits(pictureKey: string): boolean;
  };
}

/** After that time the service is done with a file: a draft like it is another upload of the same photo. */
const patienceMs = 10 * 60_000;

/** Quotes and line breaks in a file name are escaped in a form's header, and a service may keep them so. */
const plainName = (name: string) => name.replaceAll(/["\r\n]|%22|%0D|%0A/gi, '');

/** Nobody has edited the draft yet. Otherwise another phone may have sent the same photo, and need it. */
export const isUntouched = ({ choices, hasLighting }: DraftEntry) =>
  !hasLighting &&
  !choices.draftEdited &&
  !choices.pose &&
  choices.rotationDegrees === 0 &&
  choices.selectedTagIds.length === 0;

/**
 * The files that were sent without a reply, also by an earlier run of the app. The service may make a draft of each,
 * even minutes later: it goes to the picture, or is deleted when that has another one by then, or was removed.
 */
export class SentFiles {
  readonly #context: SendingContext;
  readonly #clock: AppDependencies['clock'];
  readonly #open = new Map<string, SentFile>();

  constructor(context: SendingContext, clock: AppDependencies['clock']) {
    this.#context = context;
    this.#clock = clock;
  }

  takeFormer(files: ReadonlyMap<string, SentFile>): void {
    for (const [id, file] of files) this.#open.set(id, file);
  }

  get areAnyOpen(): boolean {
    return this.#open.size > 0;
  }

  #wasSent({ now }: UploadQueueItem): boolean {
    return [...this.#open.values()].some(({ pictureKey }) => pictureKey === now.idempotencyKey);
  }

  /** To be called before the request, so that a restart doesn't forget it. Returns an id for `close`. */
  async open(
    { now }: UploadQueueItem,
    size: number,
    draftsBefore: SentFile['draftsBefore'],
  ): Promise<string> {
    const { idempotencyKey: pictureKey, source } = now;
    const file = { pictureKey, name: source.name, size, draftsBefore, sentAt: this.#clock.now() };
    const id = crypto.randomUUID();
    this.#open.set(id, file);
    await this.#context.journal.noteSentFile(id, file);
    return id;
  }

  /** For a file that was refused, or whose draft its picture has by now. */
  close(id: string): void {
    this.#open.delete(id);
    this.#context.journal.forgetSentFile(id);
  }

  /** The draft that the service has made of the picture in an earlier try. */
  async fetchDraftOf(item: UploadQueueItem): Promise<ArrivedFile<DraftEntry> | undefined> {
    if (!this.#wasSent(item)) return undefined;
    const { entries } = await this.#context.drafts.syncQueueAnew();
    return this.findDraftOf(item.now.idempotencyKey, entries);
  }

  findDraftOf(
    pictureKey: string | undefined,
    listed: readonly DraftEntry[],
  ): ArrivedFile<DraftEntry> | undefined {
    for (const [sentAs, file] of this.#open) {
      const draft = file.pictureKey === pictureKey && listed.find((one) => this.#isOf(file, one));
      if (draft) return { draft, sentAs };
    }
    return undefined;
  }

  #isOf({ draftsBefore, name, size }: SentFile, draft: DraftEntry): boolean {
    const { batch, drafts, left } = this.#context;
    const { draftId } = draft;
    return (
      draftsBefore?.includes(draftId) === false &&
      draft.sizeBytes === size &&
      plainName(draft.name) === plainName(name) &&
      !drafts.isGone(draftId) &&
      !left.draftIds.includes(draftId) &&
      batch.items.peek().every(({ now }) => now.draftId !== draftId && now.replacedDraftId !== draftId)
    );
  }

  /** Whether the draft may belong to a picture of this phone, which must not be offered beside itself. */
  mayHaveMade(draft: DraftEntry): boolean {
    return [...this.#open.values()].some((file) => this.#isOf(file, draft));
  }

  /** For a picture that was stored, cut or removed: earlier tries may have made further drafts. */
  async lookForCopies(item: UploadQueueItem): Promise<void> {
    const { drafts, session } = this.#context;
    if (this.#wasSent(item)) await session.untilAnswered(() => drafts.syncQueueAnew()).catch(() => {});
  }

  /** Deletes one draft for each file that its picture no longer waits for. */
  deleteCopies({ entries }: DraftsSummary): void {
    const { drafts } = this.#context;
    for (const [id, file] of this.#open) {
      if (this.#isAwaited(file) || drafts.expectsOneLike(file)) continue;
      const copy = entries.find((draft) => this.#isOf(file, draft) && isUntouched(draft));
      if (copy) void drafts.deleteDraftQuietly(copy.draftId);
      if (copy || this.#clock.now() - file.sentAt > patienceMs) this.close(id);
    }
  }

  #isAwaited({ pictureKey }: SentFile): boolean {
    const { batch, left } = this.#context;
    const isOpen = ({ now }: UploadQueueItem) =>
      now.idempotencyKey === pictureKey && !now.draftId && !isFinishedItem(now);
    return batch.items.peek().some(isOpen) || left.awaits(pictureKey);
  }
}
