import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError, fateOf } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import type { SecureStorage } from '../../platform/secure-storage.ts';
import { MiniAppDraftStore, newFormId, readLeftDrafts, replaceLeftDraft } from '../../state/draft-store.ts';
import { asJsonMap, type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import { tellCardChanged } from '../service/card-news.ts';
import { readChanges, writeChanges } from './card-changes.ts';
import type { CardPart } from './change-layer.ts';
import { ChangedCard } from './changed-card.ts';
import type { CreatorApi } from './creator-api.ts';
import { type CardEditorData, fetchEditorData } from './editor-data.ts';

// The life of a change, from the tap to the service's answer; changed-card.ts has its states. `change` keeps
// it in a draft on the phone and waits for a pause in typing. `flush` then sends all that waits, one part of
// the card after another. For lists, and after a failure, `#look` first reads what another phone has saved
// meanwhile. `#send` makes the request, and the answer settles the change: saved, refused, or waiting for the
// next try.

export type CardSaveState = 'saved' | 'saving' | 'failed';

const partOf = (key: string): CardPart | undefined =>
  key === 'header' || key === 'share' ? key : jsonIntOrNull(key);

/** What a round of saving came to. */
export interface SaveOutcome {
  /** The service was changed, or refused something: what is shown of it is old. */
  readonly isChanged: boolean;
  /** Said when something is for members alone. */
  readonly membershipMessage?: string;
  /** In the service's words, why it refused something. */
  readonly refusals: readonly string[];
  /** Why something still waits. */
  readonly failure?: ApiError;
}

const pauseMs = 600;
const secondTryMs = 2000;

/** The changes of the head as the service takes them: the two texts stand beside the rest. */
export function splitCardPagePatch({ headline, bio, ...header }: JsonObject): JsonObject {
  const texts = { ...(headline !== undefined && { headline }), ...(bio !== undefined && { bio }) };
  return Object.keys(header).length > 0 ? { ...texts, header } : texts;
}

/**
 * Everything that the user has changed on the own card and the service may not have yet. It outlives the editor:
 * what was typed last is sent after the page has closed, or kept on the phone and offered the next time.
 */
export class CardSaves extends ChangedCard {
  readonly #api: CreatorApi;
  readonly #lifecycle: AppDependencies['lifecycle'];
  readonly #storage: SecureStorage;
  /** For the words of this window alone. */
  readonly #draft: MiniAppDraftStore;
  /** Each finds out what has become of a request. */
  readonly #doubts = new Set<() => Promise<unknown>>();
  readonly #session: Session;
  readonly #undo: () => void;
  readonly #failed = signal<ReadonlySet<CardPart>>(new Set());
  readonly #isActing = signal(false);
  readonly #isUnderWay = signal(false);
  #isChanging = false;
  #changedAs = 0;
  /** The app has left the session: the draft may be another user's. */
  #isOver = false;
  #isDraftRead = false;
  #turn: Promise<unknown> = Promise.resolve();
  #round: Promise<SaveOutcome> | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** What runs after each round that began by itself. An editor may lie over another one. */
  readonly onRound = new Set<(outcome: SaveOutcome) => Promise<void>>();
  /** Hears what the card is like before something is sent. */
  readonly onLook = new Set<(data: CardEditorData) => void>();

  readonly state: ReadonlySignal<CardSaveState> = computed(() => {
    const isBusy = this.#isActing.value || this.#isUnderWay.value;
    const waiting = [...this.waiting.parts.value.keys()];
    if (isBusy || waiting.some((part) => !this.#failed.value.has(part))) return 'saving';
    return waiting.length + this.lostBlocks.value.length > 0 ? 'failed' : 'saved';
  });
  /** Blocks that another phone has deleted, with words that it doesn't have. */
  readonly lostBlocks: ReadonlySignal<readonly number[]> = computed(() =>
    [...this.deleted.value].flatMap(([part, { hasWords }]) =>
      hasWords && typeof part === 'number' ? [part] : [],
    ),
  );
  readonly isOffered: ReadonlySignal<boolean> = computed(
    () => this.offered.parts.value.size + this.lostBlocks.value.length > 0,
  );

  constructor(
    api: CreatorApi,
    deps: Pick<AppDependencies, 'clock' | 'lifecycle' | 'network' | 'random' | 'secureStorage'>,
    session: Session,
  ) {
    super();
    this.#api = api;
    this.#lifecycle = deps.lifecycle;
    this.#session = session;
    this.#storage = deps.secureStorage;
    this.#draft = new MiniAppDraftStore(deps, 'creator', newFormId(deps, 'card'), 'v1');
    const undo = [
      deps.lifecycle.onPaused(() => void this.flush()),
      deps.network.onBack(() => void this.#sendLeftOver()),
    ];
    this.#undo = () => {
      for (const stop of undo) stop();
    };
  }

  /** The app has left the session: what was not sent waits on the phone. */
  stop(): void {
    this.#isOver = true;
    this.#undo();
    clearTimeout(this.#timer);
    this.#draft.close();
  }

  /** The editor opens: what could not be saved before is offered now. */
  async open(): Promise<void> {
    const stored = this.#isDraftRead ? [] : readLeftDrafts(this.#storage, 'creator', 'card', 'v1');
    // The last words of the editor before may still be on their way.
    await this.#turn;
    batch(() => {
      for (const part of this.#failed.peek()) this.offered.add(part, this.waiting.take(part));
      this.#failed.value = new Set();
    });
    if (this.#isDraftRead) return;
    const drafts = (await stored).filter(({ key }) => key !== this.#draft.key);
    this.#isDraftRead = true;
    batch(() => {
      // The newest words last: they go over the others.
      for (const [key, changes] of drafts.toReversed().flatMap(({ data }) => Object.entries(data))) {
        const part = partOf(key);
        const { deleted } = asJsonMap(changes);
        if (part === undefined) continue;
        if (deleted) this.setDeleted(part, asJsonMap(deleted), true);
        else this.offered.add(part, readChanges(changes));
      }
      this.#dropKnown();
    });
    // They have a new place first: the app may end between the two, or the phone be full.
    if (!(await this.#draft.flush())) return;
    for (const draft of drafts) void replaceLeftDraft(this.#storage, draft);
  }

  override take(data: CardEditorData, mark: number): void {
    batch(() => {
      super.take(data, mark);
      this.#dropKnown();
    });
  }

  /**
   * What has failed may have arrived all the same, or was saved elsewhere: nobody needs to be asked about it. The
   * rest is about to be sent.
   */
  #dropKnown(): void {
    this.dropKnown(this.#failed.peek());
    this.#settleFailures();
    this.#keepDraft();
  }

  #settleFailures(): void {
    const waiting = this.waiting.parts.peek();
    this.#failed.value = new Set([...this.#failed.peek()].filter((part) => waiting.has(part)));
  }

  override change(part: CardPart, values: JsonObject, { isImmediate = false } = {}): void {
    batch(() => {
      super.change(part, values);
      this.#failed.value = new Set([...this.#failed.peek()].filter((one) => one !== part));
    });
    this.#keepDraft();
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.#sendByItself(), isImmediate ? 0 : pauseMs);
  }

  /** Nobody knows whether that was done: no words go out before it is clear. */
  doubt(settle: () => Promise<unknown>): void {
    this.#doubts.add(settle);
  }

  /** Fails when nobody can be asked. */
  async settleDoubts(): Promise<void> {
    for (const settle of this.#doubts) {
      await settle();
      this.#doubts.delete(settle);
    }
  }

  get isChanging(): boolean {
    return this.#isChanging;
  }

  /** Whether a reply tells of the card as it is now, and not of one before the user's last request. */
  isCurrent(mark: number): boolean {
    return !this.#isChanging && mark >= this.#changedAs;
  }

  /** What is done to the card beside its words. */
  async changing<T>(work: () => Promise<T>): Promise<T> {
    this.#isChanging = true;
    try {
      return await work();
    } finally {
      this.#isChanging = false;
      this.#changedAs = this.countArrival();
      tellCardChanged();
    }
  }

  override forget(part: CardPart): void {
    batch(() => {
      super.forget(part);
      this.#settleFailures();
    });
    this.#keepDraft();
  }

  async #sendByItself(): Promise<void> {
    const outcome = await this.flush();
    await Promise.all([...this.onRound].map((listener) => listener(outcome)));
  }

  /** There is a network again, which may not carry the first request yet. */
  async #sendLeftOver(): Promise<void> {
    if (this.waiting.parts.peek().size === 0) return;
    await this.#sendByItself();
    if (this.#isOver || this.state.peek() !== 'failed') return;
    this.#timer = setTimeout(() => void this.#sendByItself(), secondTryMs);
  }

  /** Sends all that waits, what failed before included, and ends when nothing waits or runs. */
  flush(): Promise<SaveOutcome> {
    clearTimeout(this.#timer);
    this.#round ??= this.#inTurn(() => {
      this.#round = undefined;
      return this.#sendAll();
    });
    return this.#round;
  }

  /** The user's other requests wait until all words are sent, and the next words wait for them. */
  act<T>(action: (outcome: SaveOutcome) => Promise<T>): Promise<T> {
    clearTimeout(this.#timer);
    return this.#inTurn(async () => {
      this.#isActing.value = true;
      try {
        return await action(await this.#sendAll());
      } finally {
        this.#isActing.value = false;
        if (this.waiting.parts.peek().size > this.#failed.peek().size) {
          this.#timer = setTimeout(() => void this.#sendByItself(), pauseMs);
        }
      }
    });
  }

  /** The next words wait until this is known, for they may stand in a list that was changed elsewhere. */
  readFirst(read: () => Promise<void>): Promise<void> {
    return this.#inTurn(read);
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const mine = this.#turn.then(work);
    this.#turn = mine.catch(() => {});
    return mine;
  }

  async #sendAll(): Promise<SaveOutcome> {
    let isChanged = false;
    let membershipMessage: string | undefined;
    const refusals: string[] = [];
    let failure: ApiError | undefined;
    this.#isUnderWay.value = true;
    // What fails in this round waits for the next one.
    const failed = new Set<CardPart>();
    try {
      for (;;) {
        const part = [...this.waiting.parts.peek().keys()].sort(pageFirst).find((one) => !failed.has(one));
        if (part === undefined || this.#session.over.aborted) break;
        // Who leaves the app may close it: the last words go out at once.
        const isOld = this.#doubts.size > 0 || this.hasWaited(part);
        const needsLook = isOld || (this.isSentWhole(part) && this.#lifecycle.isInForeground);
        const unseen = needsLook ? await failureOf(this.#look()) : undefined;
        if (unseen) this.markWaited(part);
        const values = unseen ? undefined : this.send(part);
        if (!values) {
          failed.add(part);
          failure = unseen ?? failure;
          // Newer words stand there: they are to be seen.
          isChanged ||= !unseen;
          continue;
        }
        const error = await this.#send(part, values);
        isChanged ||= !error || fateOf(error) === 'refused';
        if (!error) continue;
        if (fateOf(error) !== 'refused' || isDeleted(part, error)) failed.add(part);
        if (!(error instanceof ApiError)) throw error;
        if (error.fate !== 'refused') failure = error;
        else if (error.code === 'membership_required') membershipMessage = error.message;
        else refusals.push(error.message);
      }
    } finally {
      batch(() => {
        this.#isUnderWay.value = false;
        this.#failed.value = new Set([...this.#failed.peek(), ...failed]);
        this.#settleFailures();
      });
      // Whoever leaves now comes back to all that the service doesn't have.
      if (this.waiting.parts.peek().size > 0) await this.#draft.flush();
    }
    return { isChanged, membershipMessage, refusals, failure };
  }

  /** What was done to the card elsewhere. */
  async #look(): Promise<void> {
    await this.settleDoubts();
    const mark = this.mark;
    const data = await fetchEditorData(this.#api, this.known);
    batch(() => {
      this.take(data, mark);
      for (const listener of this.onLook) listener(data);
    });
  }

  /** Gives why it failed. */
  async #send(part: CardPart, values: JsonObject): Promise<unknown> {
    const error = await this.#request(part, values).then(
      () => undefined,
      (failure: unknown) => failure,
    );
    const fate = error ? fateOf(error) : 'arrived';
    // Of a deleted block the words wait, until a new reply shows that it is gone.
    this.settle(part, isDeleted(part, error) ? 'later' : fate);
    if (fate !== 'refused') tellCardChanged();
    this.#keepDraft();
    return error;
  }

  async #request(part: CardPart, values: JsonObject): Promise<void> {
    // A browser that closes the page lets only small requests through.
    const isSmall = JSON.stringify(values).length < 20_000;
    const options = { keepalive: !this.#lifecycle.isInForeground && isSmall };
    if (typeof part === 'number') await this.#api.saveBlock(part, values, options);
    else if (part === 'share') await this.#api.savePage({ share: values }, options);
    else await this.#api.savePage(splitCardPagePatch(values), options);
  }

  /** "恢复": under what was typed since. */
  restore(): void {
    this.takeOffered();
    this.#keepDraft();
    this.#timer = setTimeout(() => void this.#sendByItself());
  }

  discard(): void {
    this.offered.clear();
    for (const part of this.lostBlocks.peek()) super.forget(part);
    this.#keepDraft();
  }

  /** The phone keeps everything that the service may not have. */
  #keepDraft(): void {
    if (this.#isOver) return;
    const changed = [...this.unsent].map(([part, changes]) => [part, writeChanges(changes)]);
    const deleted = this.lostBlocks.peek().map((part) => [part, { deleted: this.recordOf(part) }]);
    const parts = [...changed, ...deleted];
    if (parts.length > 0) this.#draft.saveSoon(Object.fromEntries(parts));
    else void this.#draft.clear();
  }
}

async function failureOf(work: Promise<void>): Promise<ApiError | undefined> {
  try {
    await work;
    return undefined;
  } catch (error) {
    if (error instanceof ApiError) return error;
    throw error;
  }
}

const isDeleted = (part: CardPart, error: unknown) =>
  typeof part === 'number' && error instanceof ApiError && error.isGone;

const pageFirst = (a: CardPart, b: CardPart) => Number(typeof a === 'number') - Number(typeof b === 'number');
