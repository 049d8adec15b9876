import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError, fateOf } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import type { SecureStorage } from '../../platform/secure-storage.ts';
import { MiniAppDraftStore, newFormId, readLeftDrafts, replaceLeftDraft } from '../../state/draft-store.ts';
import { type JsonObject, jsonIntOrNull } from '../../values/json.ts';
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

/** The result of one round of saving. */
export interface SaveOutcome {
  /** The service has saved or refused something: the card on the screen is outdated. */
  readonly isChanged: boolean;
  /** The service's message when something is only for members. */
  readonly membershipMessage?: string;
  /** The service's messages about what it has refused. */
  readonly refusals: readonly string[];
  /** Why some changes could not be sent. */
  readonly failure?: ApiError;
}

const pauseMs = 600;
const secondTryMs = 2000;

/**
 * Changes of the card's header as the service expects them: headline and bio stand beside the other fields.
 */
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
  /** Keeps the unsaved changes of this window on the phone. */
  readonly #draft: MiniAppDraftStore;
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
  /** Each finds out whether an action whose reply was lost was done. Typed changes wait for that. */
  readonly #doubts = new Set<() => Promise<void>>();
  /** Listeners to each round that began by itself. One editor may be open over another. */
  readonly onRound = new Set<(outcome: SaveOutcome) => Promise<void>>();
  /** Listeners to the newest card, where that is loaded before changes are sent. */
  readonly onLook = new Set<(data: CardEditorData) => void>();

  readonly state: ReadonlySignal<CardSaveState> = computed(() => {
    const isBusy = this.#isActing.value || this.#isUnderWay.value;
    const waiting = [...this.waiting.parts.value.keys()];
    if (isBusy || waiting.some((part) => !this.#failed.value.has(part))) return 'saving';
    return waiting.length > 0 ? 'failed' : 'saved';
  });
  readonly isOffered: ReadonlySignal<boolean> = computed(() => this.offered.parts.value.size > 0);
  /** Nothing waits, nothing is under way. */
  readonly isIdle: ReadonlySignal<boolean> = computed(() => this.state.value === 'saved');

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

  /** Call it when the app leaves the session: unsent changes stay on the phone. */
  stop(): void {
    this.#isOver = true;
    this.#undo();
    clearTimeout(this.#timer);
    this.#draft.close();
  }

  /** Call it when the editor opens: it offers the changes that could not be saved before. */
  async open(): Promise<void> {
    const stored = this.#isDraftRead ? [] : readLeftDrafts(this.#storage, 'creator', 'card', 'v1');
    // An editor that has just closed may still be saving.
    await this.#turn;
    batch(() => {
      for (const part of this.#failed.peek()) this.offered.add(part, this.waiting.take(part));
      this.#failed.value = new Set();
    });
    if (this.#isDraftRead) return;
    const drafts = (await stored).filter(({ key }) => key !== this.#draft.key);
    this.#isDraftRead = true;
    batch(() => {
      // The newest draft comes last: its values replace those of the others.
      for (const [key, changes] of drafts.toReversed().flatMap(({ data }) => Object.entries(data))) {
        const part = partOf(key);
        if (part !== undefined) this.offered.add(part, readChanges(changes));
      }
      this.#dropKnown();
    });
    // The old drafts are deleted only once their changes are stored in the new one: the app may end in
    // between, or the phone be full.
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
   * Offered and failed changes may have been saved all the same, here or on another phone: then they are
   * dropped. All others are about to be sent.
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

  /**
   * For an action whose reply was lost: typed changes are sent only once `settle` has found out whether it
   * was done.
   */
  doubt(settle: () => Promise<void>): void {
    this.#doubts.add(settle);
  }

  /** Fails when the service doesn't answer. */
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

  /**
   * Runs a request that changes the card in another way than by saving typed changes, such as adding a block.
   */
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

  override forget(id: number): void {
    batch(() => {
      super.forget(id);
      this.#settleFailures();
    });
    this.#keepDraft();
  }

  async #sendByItself(): Promise<void> {
    const outcome = await this.flush();
    await Promise.all([...this.onRound].map((listener) => listener(outcome)));
  }

  /** The network is back, but the first request may still fail: then there is a second try. */
  async #sendLeftOver(): Promise<void> {
    if (this.waiting.parts.peek().size === 0) return;
    await this.#sendByItself();
    if (this.#isOver || this.state.peek() !== 'failed') return;
    this.#timer = setTimeout(() => void this.#sendByItself(), secondTryMs);
  }

  /**
   * Sends all waiting changes, also those that failed before. Those that fail now wait for the next round.
   */
  flush(): Promise<SaveOutcome> {
    clearTimeout(this.#timer);
    this.#round ??= this.#inTurn(() => {
      this.#round = undefined;
      return this.#sendAll();
    });
    return this.#round;
  }

  /**
   * Runs another action of the user after a round that sends all typed changes. Later changes wait for its
   * end.
   */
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

  /** Loads the card before later changes are sent: another phone may have changed the same lists. */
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
      if (this.waiting.parts.peek().size > 0) failure = await failureOf(this.settleDoubts());
      if (failure) {
        for (const part of this.waiting.parts.peek().keys()) {
          this.markWaited(part);
          failed.add(part);
        }
      }
      for (;;) {
        const part = [...this.waiting.parts.peek().keys()].sort(pageFirst).find((one) => !failed.has(one));
        if (part === undefined || this.#session.over.aborted) break;
        // In the background the app may be closed at any time: the last changes are sent without loading the
        // card first.
        const needsLook = this.hasWaited(part) || (this.isSentWhole(part) && this.#lifecycle.isInForeground);
        const unseen = needsLook ? await failureOf(this.#look()) : undefined;
        if (unseen) this.markWaited(part);
        const values = unseen ? undefined : this.send(part);
        if (!values) {
          failed.add(part);
          failure = unseen ?? failure;
          // Another phone has saved newer values: the card loads again to show them.
          isChanged ||= !unseen;
          continue;
        }
        const error = await this.#send(part, values);
        isChanged ||= !error || fateOf(error) === 'refused';
        if (!error) continue;
        if (fateOf(error) !== 'refused') failed.add(part);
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
      // Written at once, so that unsent changes are offered the next time even if the user leaves now.
      if (this.waiting.parts.peek().size > 0) await this.#draft.flush();
    }
    return { isChanged, membershipMessage, refusals, failure };
  }

  /** Loads what other phones have changed in the card. */
  async #look(): Promise<void> {
    const mark = this.mark;
    const data = await fetchEditorData(this.#api, this.known);
    batch(() => {
      this.take(data, mark);
      for (const listener of this.onLook) listener(data);
    });
  }

  /** Returns the error when it has failed. */
  async #send(part: CardPart, values: JsonObject): Promise<unknown> {
    const error = await this.#request(part, values).then(
      () => undefined,
      (failure: unknown) => failure,
    );
    const fate = error ? fateOf(error) : 'arrived';
    this.settle(part, fate);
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

  /** For "恢复": brings back the offered changes, except where the user has typed something newer. */
  restore(): void {
    this.takeOffered();
    this.#keepDraft();
    this.#timer = setTimeout(() => void this.#sendByItself());
  }

  discard(): void {
    this.offered.clear();
    this.#keepDraft();
  }

  /** Stores all changes that the service may not have on the phone. */
  #keepDraft(): void {
    if (this.#isOver) return;
    const parts = this.unsent;
    const draft = Object.fromEntries([...parts].map(([part, changes]) => [part, writeChanges(changes)]));
    if (parts.size > 0) this.#draft.saveSoon(draft);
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

const pageFirst = (a: CardPart, b: CardPart) => Number(typeof a === 'number') - Number(typeof b === 'number');
