import { batch, computed, type ReadonlySignal, signal, untracked } from '@preact/signals';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull } from '../../net/json.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { MiniAppDraftStore } from '../../state/draft-store.ts';
import {
  applied,
  type Change,
  type Changes,
  changeEach,
  layOver,
  noChanges,
  overlaid,
  readChanges,
  recordOf,
  stillNew,
  valuesByPath,
  without,
  withoutRow,
  writeChanges,
} from './card-changes.ts';
import { type CardPart, ChangeLayer } from './change-layer.ts';
import type { CreatorApi } from './creator-api.ts';
import type { CardEditorData } from './editor-data.ts';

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

/** What the service will refuse again, and the words were at fault; a lost session or a full service is no such thing. */
const isRefusal = (error: unknown): error is ApiError =>
  error instanceof ApiError &&
  error.status >= 400 &&
  error.status < 500 &&
  ![401, 408, 429].includes(error.status);

/** The changes of the head as the service takes them: the two texts stand beside the rest. */
export function splitCardPagePatch({ headline, bio, ...header }: JsonObject): JsonObject {
  const texts = { ...(headline !== undefined && { headline }), ...(bio !== undefined && { bio }) };
  return Object.keys(header).length > 0 ? { ...texts, header } : texts;
}

/**
 * Everything that the user has changed on the own card and the service may not have yet. It outlives the editor:
 * what was typed last is sent after the page has closed, or kept on the phone and offered the next time.
 */
export class CardSaves {
  readonly #api: CreatorApi;
  readonly #lifecycle: AppDependencies['lifecycle'];
  readonly #draft: MiniAppDraftStore;
  readonly #isSignedIn: () => boolean;
  readonly #undo: () => void;
  /** From the phone's storage, or failed before the editor was opened again: until the user decides. */
  readonly #offered = new ChangeLayer();
  /** The service has them; what is shown of it doesn't, or a form still stands open over them. */
  readonly #arrived = new ChangeLayer();
  readonly #sending = new ChangeLayer();
  readonly #waiting = new ChangeLayer();
  readonly #failed = signal<ReadonlySet<CardPart>>(new Set());
  readonly #isActing = signal(false);
  readonly #isUnderWay = signal(false);
  /** Parts whose form is open: nothing is to change under the writer's finger. */
  readonly #held = new Map<CardPart, number>();
  /** Those of `#arrived` that stand in an open form alone: the service won't have them. */
  readonly #refused = new ChangeLayer();
  readonly #data = signal<CardEditorData | undefined>(undefined);
  /** Parts of which the newest reply may not know the last save are read from the one before. */
  readonly #former = signal<ReadonlyMap<CardPart, CardEditorData>>(new Map());
  /** Counts what has arrived: a reply that was asked for earlier doesn't know of it. */
  #arrivals = 0;
  readonly #arrivedAs = new Map<CardPart, number>();
  #isChanging = false;
  #changedAs = 0;
  /** Another session has begun, and its draft is not this one's. */
  #isOver = false;
  #isDraftRead = false;
  #turn: Promise<unknown> = Promise.resolve();
  #round: Promise<SaveOutcome> | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Each finds out what has become of a request, and what is typed since then waits for it. */
  readonly #doubts = new Set<() => Promise<void>>();
  /** What runs after each round that began by itself. An editor may lie over another one. */
  readonly onRound = new Set<(outcome: SaveOutcome) => Promise<void>>();

  readonly state: ReadonlySignal<CardSaveState> = computed(() => {
    const isBusy = this.#isActing.value || this.#isUnderWay.value;
    const waiting = [...this.#waiting.parts.value.keys()];
    if (isBusy || waiting.some((part) => !this.#failed.value.has(part))) return 'saving';
    return waiting.length > 0 ? 'failed' : 'saved';
  });
  readonly isOffered: ReadonlySignal<boolean> = computed(() => this.#offered.parts.value.size > 0);
  /** Nothing waits, nothing is under way. */
  readonly isIdle: ReadonlySignal<boolean> = computed(() => this.state.value === 'saved');

  constructor(
    api: CreatorApi,
    deps: Pick<AppDependencies, 'secureStorage' | 'lifecycle'>,
    isSignedIn: () => boolean,
  ) {
    this.#api = api;
    this.#lifecycle = deps.lifecycle;
    this.#isSignedIn = isSignedIn;
    this.#draft = new MiniAppDraftStore(deps, 'creator', 'card', 'v1');
    this.#undo = deps.lifecycle.onPaused(() => void this.flush());
  }

  /** The session has ended: what was not sent waits on the phone. */
  stop(): void {
    this.#isOver = true;
    this.#undo();
    clearTimeout(this.#timer);
    this.#draft.close();
  }

  /** The editor opens: what could not be saved before is offered now. */
  async open(): Promise<void> {
    const stored = this.#draft.load();
    // The last words of the editor before may still be on their way.
    await this.#turn;
    batch(() => {
      for (const part of this.#failed.peek()) this.#offered.add(part, this.#waiting.take(part));
      this.#failed.value = new Set();
    });
    if (this.#isDraftRead) return;
    const left = Object.entries((await stored) ?? {});
    this.#isDraftRead = true;
    batch(() => {
      for (const [key, changes] of left) {
        const part = partOf(key);
        if (part !== undefined) this.#offered.add(part, readChanges(changes));
      }
      this.#dropKnown();
    });
  }

  /** To be had before a reply is asked for, and given with it. */
  get mark(): number {
    return this.#arrivals;
  }

  /** The newest reply of the service, and the `mark` from before it was asked for. */
  take(data: CardEditorData, mark: number): void {
    const isOld = (part: CardPart) =>
      this.#sending.peek(part).size > 0 || (this.#arrivedAs.get(part) ?? 0) > mark;
    batch(() => {
      const unsure = [...this.#arrivedAs.keys(), ...this.#sending.parts.peek().keys()].filter(isOld);
      this.#former.value = new Map(unsure.map((part) => [part, this.#dataOf(part) ?? data]));
      this.#data.value = data;
      for (const part of new Set([
        ...this.#arrived.parts.peek().keys(),
        ...this.#waiting.parts.peek().keys(),
      ])) {
        if (!isOld(part)) this.#goOnFrom(part);
      }
      this.#dropKnown();
    });
  }

  /** The reply holds all that has arrived of that part, and maybe more: lists that are being changed go on from it. */
  #goOnFrom(part: CardPart): void {
    const known = this.#serviceValues(part);
    const [arrived, waiting] = [this.#arrived.peek(part), this.#waiting.peek(part)];
    const all = layOver(arrived, waiting);
    const ground = this.#held.has(part) ? arrived : noChanges;
    this.#arrived.set(
      part,
      changeEach(ground, (change, path) => rebased(change, known.get(path))),
    );
    this.#waiting.set(
      part,
      changeEach(waiting, ({ tried }, path) => ({ ...rebased(all.get(path)!, known.get(path)), tried })),
    );
  }

  /**
   * What has failed may have arrived all the same, or was saved elsewhere: nobody needs to be asked about it. The
   * rest is about to be sent.
   */
  #dropKnown(): void {
    if (this.#data.peek()) {
      for (const part of this.#offered.parts.peek().keys()) this.#dropKnownOf(this.#offered, part);
      for (const part of this.#failed.peek()) this.#dropKnownOf(this.#waiting, part);
      this.#settleFailures();
    }
    this.#keepDraft();
  }

  /** Of a block that is no more, nothing stays. */
  #dropKnownOf(layer: ChangeLayer, part: CardPart): void {
    const isThere = typeof part === 'string' || this.#data.peek()?.blockById(part) !== undefined;
    layer.set(part, isThere ? stillNew(layer.peek(part), this.#serviceRecord(part)) : noChanges);
  }

  #settleFailures(): void {
    const waiting = this.#waiting.parts.peek();
    this.#failed.value = new Set([...this.#failed.peek()].filter((part) => waiting.has(part)));
  }

  #dataOf(part: CardPart): CardEditorData | undefined {
    return this.#former.value.get(part) ?? this.#data.value;
  }

  /** What the service last said of that part. */
  #serviceRecord(part: CardPart): JsonObject {
    const data = this.#dataOf(part);
    if (typeof part === 'number') return asJsonMap(data?.blockById(part)?.json);
    const page = asJsonMap(data?.page);
    if (part === 'share') return asJsonMap(page.share);
    const header = asJsonMap(page.header);
    return { ...header, headline: page.headline || header.headline, bio: page.bio || header.bio };
  }

  #serviceValues(part: CardPart): ReadonlyMap<string, unknown> {
    return untracked(() => new Map(valuesByPath(this.#serviceRecord(part))));
  }

  /** That part as the user has left it: what the service said, with all that was changed since. */
  recordOf(part: CardPart): JsonObject {
    const layers = [this.#arrived, this.#sending, this.#waiting].map((layer) => layer.of(part));
    return overlaid(this.#serviceRecord(part), layers.reduce(layOver));
  }

  /** While a form is open, its words stay as they were typed. Gives back what ends that. */
  hold(part: CardPart): () => void {
    this.#held.set(part, (this.#held.get(part) ?? 0) + 1);
    return () => {
      const left = this.#held.get(part)! - 1;
      if (left > 0) {
        this.#held.set(part, left);
        return;
      }
      this.#held.delete(part);
      // From here on the card shows what visitors get.
      this.#arrived.set(part, without(this.#arrived.peek(part), this.#refused.take(part)));
    };
  }

  /** Of "config", only the changed settings are given. */
  change(part: CardPart, values: JsonObject, { isImmediate = false } = {}): void {
    const changes = new Map<string, Change>(
      valuesByPath(values).map(([path, value]) => [
        path,
        { value, before: Array.isArray(value) ? this.#listBelow(part, path) : undefined },
      ]),
    );
    batch(() => {
      this.#waiting.add(part, changes);
      this.#failed.value = new Set([...this.#failed.peek()].filter((one) => one !== part));
    });
    this.#keepDraft();
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.#sendByItself(), isImmediate ? 0 : pauseMs);
  }

  /** The list that a change begins with. */
  #listBelow(part: CardPart, path: string): readonly unknown[] {
    for (const layer of [this.#sending, this.#arrived]) {
      const below = layer.peek(part).get(path)?.value;
      if (Array.isArray(below)) return below;
    }
    const known = this.#serviceValues(part).get(path);
    return Array.isArray(known) ? known : [];
  }

  /** The user has deleted a picture on the service: words at the others stay with them. */
  imageDeleted(id: number, place: number): void {
    batch(() => {
      // Whoever types before the next reply is there types into what is left.
      const data = untracked(() => this.#dataOf(id))?.withoutImage(id, place);
      if (data) this.#former.value = new Map(this.#former.peek()).set(id, data);
      for (const layer of [this.#offered, this.#arrived, this.#sending, this.#waiting]) {
        layer.set(id, withoutRow(layer.peek(id), 'config.images', place));
      }
    });
  }

  /** Nobody knows whether that was done: no words go out before it is clear. */
  doubt(settle: () => Promise<void>): void {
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
      this.#changedAs = ++this.#arrivals;
    }
  }

  /** The whole card was replaced: what was typed before it belongs to the card that was. */
  giveWay(): void {
    this.#arrived.clear();
  }

  /** The block is no more, and nothing is to be saved of it. */
  forget(id: number): void {
    batch(() => {
      for (const layer of [this.#offered, this.#arrived, this.#waiting]) layer.take(id);
      this.#settleFailures();
    });
    this.#keepDraft();
  }

  async #sendByItself(): Promise<void> {
    const outcome = await this.flush();
    await Promise.all([...this.onRound].map((listener) => listener(outcome)));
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
        if (this.#waiting.parts.peek().size > this.#failed.peek().size) {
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
      if (this.#waiting.parts.peek().size > 0) failure = await failureOf(this.settleDoubts());
      if (failure) for (const part of this.#waiting.parts.peek().keys()) failed.add(part);
      for (;;) {
        const part = [...this.#waiting.parts.peek().keys()].sort(pageFirst).find((one) => !failed.has(one));
        if (part === undefined || !this.#isSignedIn()) break;
        const error = await this.#send(part);
        isChanged ||= !error || isRefusal(error);
        if (!error) continue;
        if (!isRefusal(error)) {
          failed.add(part);
          if (!(error instanceof ApiError)) throw error;
          failure = error;
        } else if (error.code === 'membership_required') membershipMessage = error.message;
        else refusals.push(error.message);
      }
    } finally {
      batch(() => {
        this.#isUnderWay.value = false;
        this.#failed.value = new Set([...this.#failed.peek(), ...failed]);
        this.#settleFailures();
      });
      // Whoever leaves now comes back to all that the service doesn't have.
      if (this.#waiting.parts.peek().size > 0) await this.#draft.flush();
    }
    return { isChanged, membershipMessage, refusals, failure };
  }

  /** Gives why it failed. */
  async #send(part: CardPart): Promise<unknown> {
    const known = this.#serviceValues(part);
    const all = layOver(this.#arrived.peek(part), this.#waiting.peek(part));
    const sent = changeEach(this.#waiting.peek(part), (_, path) => asSent(all.get(path)!, known.get(path)));
    batch(() => {
      this.#waiting.take(part);
      this.#sending.set(part, sent);
    });
    const values = recordOf([...sent].map(([path, { value }]) => [path, value]));
    const error = await this.#request(part, values).then(
      () => undefined,
      (failure: unknown) => failure,
    );
    batch(() => {
      this.#sending.take(part);
      if (error && !isRefusal(error)) return this.#waiting.addBelow(part, sent);
      if (error && this.#held.has(part)) {
        this.#arrived.add(part, sent);
        this.#refused.add(part, sent);
      }
      if (!error) {
        this.#refused.set(part, without(this.#refused.peek(part), sent));
        this.#arrivedAs.set(part, ++this.#arrivals);
        const ground = changeEach(sent, (change, path) => asGround(change, known.get(path)));
        this.#arrived.set(part, new Map([...this.#arrived.peek(part), ...ground]));
      }
      this.#offered.set(part, without(this.#offered.peek(part), sent));
    });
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
    batch(() => {
      for (const [part, changes] of this.#offered.parts.peek()) this.#waiting.addBelow(part, changes);
      this.#offered.clear();
    });
    this.#keepDraft();
    this.#timer = setTimeout(() => void this.#sendByItself());
  }

  discard(): void {
    this.#offered.clear();
    this.#keepDraft();
  }

  /** The phone keeps everything that the service may not have. */
  #keepDraft(): void {
    if (this.#isOver) return;
    const parts = new Map<CardPart, Changes>();
    for (const layer of [this.#offered, this.#sending, this.#waiting]) {
      for (const [part, newer] of layer.parts.peek()) {
        parts.set(part, layOver(parts.get(part) ?? noChanges, newer));
      }
    }
    const draft = Object.fromEntries([...parts].map(([part, changes]) => [part, writeChanges(changes)]));
    if (parts.size > 0) this.#draft.saveSoon(draft);
    // Before it was read, nobody knows what the last run has left there.
    else if (this.#isDraftRead) void this.#draft.clear();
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

/** More than any of them that the service may still have. */
const mostTried = 20;

/** As it goes out: with what was changed elsewhere. From then on the service may have it. */
function asSent(change: Change, theirs: unknown): Change {
  const value = applied(change, theirs);
  if (!Array.isArray(value)) return change;
  return { value, before: change.before, tried: [...(change.tried ?? []), value].slice(-mostTried) };
}

/** The service has it: newer words begin with it, also while the known reply, `old`, is from before. */
const asGround = ({ value }: Change, old: unknown): Change =>
  Array.isArray(value) ? { value, before: value, tried: [old] } : { value };

/** The same wish, made of the newest list. */
const rebased = (change: Change, theirs: unknown): Change =>
  change.before ? { value: applied(change, theirs), before: Array.isArray(theirs) ? theirs : [] } : change;
