import { batch, computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError, fateOf } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import type { SecureStorage } from '../../platform/secure-storage.ts';
import { MiniAppDraftStore, newFormId, readLeftDrafts, replaceLeftDraft } from '../../state/draft-store.ts';
import { asJsonMap, type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import { tellCardChanged } from '../service/card-news.ts';
import { CardPart, type PartId } from './card-part.ts';
import type { CreatorApi } from './creator-api.ts';
import { type CardEditorData, fetchEditorData } from './editor-data.ts';

export type CardSaveState = 'saved' | 'saving' | 'failed';

/** What a round of saving came to. */
export interface SaveOutcome {
  /** The service was changed, or refused something: what is shown of it is old. */
  readonly isChanged: boolean;
  /** Why something was refused, or still waits. */
  readonly errors: readonly ApiError[];
}

const pauseMs = 600;
const secondTryMs = 2000;

/** The changes of the head as the service takes them: the two texts stand beside the rest. */
function splitCardPagePatch({ headline, bio, ...header }: JsonObject): JsonObject {
  const texts = { ...(headline !== undefined && { headline }), ...(bio !== undefined && { bio }) };
  return Object.keys(header).length > 0 ? { ...texts, header } : texts;
}

/**
 * Saves what is typed into the own card, without a button, and outlives the editor. `CardPart` holds the words, also
 * refused ones and those in a block that another phone has deleted; `OnlyOnce` sends what isn't typed, such as a new
 * block. Here is when they go out:
 * 1. `change` shows them at once, keeps them on the phone, and waits for a pause in typing.
 * 2. `act` sends all parts that wait, one after another, and then whatever else the user asks for. Whoever reads or
 *    changes the card waits for their turn: so each reply knows of all that was saved before it.
 * 3. Another phone may have changed a list, and after a lost answer nobody knows what has arrived (`isUnclear`): then
 *    the card is read first, and `take` lays the typed words over it.
 * 4. What fails is sent with the next words, or once there is a network again. When the editor is opened before that,
 *    it is offered.
 */
export class CardSaves {
  readonly #api: CreatorApi;
  readonly #lifecycle: AppDependencies['lifecycle'];
  readonly #storage: SecureStorage;
  readonly #session: Session;
  /** For the words of this window alone. */
  readonly #draft: MiniAppDraftStore;
  readonly #undo: readonly (() => void)[];
  readonly #data = signal<CardEditorData | undefined>(undefined);
  /** The card as the service last told it. */
  readonly data: ReadonlySignal<CardEditorData | undefined> = this.#data;
  /** The page, then all blocks that there were: what waits goes out in this order. */
  readonly #parts = signal([new CardPart('header'), new CardPart('share')]);
  readonly #timer = signal<ReturnType<typeof setTimeout> | undefined>(undefined);
  readonly #atWork = signal(0);
  #turn: Promise<unknown> = Promise.resolve();
  /** Set while nobody knows whether the last request was done. */
  #settle: ((now: CardEditorData) => unknown) | undefined;
  #isDraftRead = false;
  /** What runs after each round that began by itself. An editor may lie over another one. */
  readonly onRound = new Set<(outcome: SaveOutcome) => Promise<void>>();

  readonly #isUnsaved = computed(() => this.#parts.value.some(({ isUnsaved }) => isUnsaved.value));
  readonly state: ReadonlySignal<CardSaveState> = computed(() => {
    if (this.#timer.value !== undefined || this.#atWork.value > 0) return 'saving';
    return this.#isUnsaved.value ? 'failed' : 'saved';
  });
  readonly isOffered: ReadonlySignal<boolean> = computed(() =>
    this.#parts.value.some(({ isOffered }) => isOffered.value),
  );

  constructor(
    api: CreatorApi,
    deps: Pick<AppDependencies, 'clock' | 'lifecycle' | 'network' | 'random' | 'secureStorage'>,
    session: Session,
  ) {
    this.#api = api;
    this.#lifecycle = deps.lifecycle;
    this.#session = session;
    this.#storage = deps.secureStorage;
    this.#draft = new MiniAppDraftStore(deps, 'creator', newFormId(deps, 'card'), 'v1');
    this.#undo = [
      effect(() => this.#keepDraft()),
      deps.lifecycle.onPaused(() => void this.flush()),
      deps.network.onBack(() => void this.#sendLeftOver()),
    ];
  }

  /** The app has left the session: what was not sent waits on the phone. */
  stop(): void {
    for (const stop of this.#undo) stop();
    this.#stopTimer();
    this.#draft.close();
  }

  part(id: PartId): CardPart {
    const known = this.#parts.value.find((part) => part.id === id);
    if (known) return known;
    const part = new CardPart(id);
    this.#parts.value = [...this.#parts.peek(), part];
    return part;
  }

  change(id: PartId, values: JsonObject, { isImmediate = false } = {}): void {
    const part = this.part(id);
    if (this.#isOver(part)) return;
    part.change(values);
    this.#sendIn(isImmediate ? 0 : pauseMs);
  }

  /** The card as the service has it now. What was typed stays over it. */
  take(data: CardEditorData): void {
    batch(() => {
      const settle = this.#settle;
      this.#settle = undefined;
      settle?.(data);
      this.#data.value = data;
      const { page } = data;
      const header = asJsonMap(page.header);
      const texts = { headline: page.headline || header.headline, bio: page.bio || header.bio };
      this.part('header').take({ ...header, ...texts });
      this.part('share').take(asJsonMap(page.share));
      for (const { id } of data.blocks) this.part(id);
      for (const part of this.#parts.peek()) {
        if (typeof part.id !== 'number') continue;
        part.take(data.blockById(part.id)?.json);
        if (this.#isOver(part)) part.forget();
      }
    });
  }

  /** Another phone has deleted the block, and no new one can be made of it. */
  #isOver({ isDeleted, type }: CardPart): boolean {
    return isDeleted.peek() && (type === '' || this.#data.peek()!.catalog.noCopy.has(type));
  }

  /** Reads what was done to the card elsewhere. Only for whoever has their turn. */
  async look(): Promise<void> {
    this.take(await fetchEditorData(this.#api, this.#data.peek()));
  }

  /** An answer was lost: the card is read before anything else goes out. */
  get isUnclear(): boolean {
    return this.#settle !== undefined || this.#parts.peek().some(({ isUnanswered }) => isUnanswered);
  }

  /** The next card tells whether a request was done that isn't typed words. */
  settleLater(settle: (now: CardEditorData) => unknown): void {
    this.#settle = settle;
  }

  inTurn<T>(work: () => Promise<T>): Promise<T> {
    const mine = this.#turn.then(work);
    this.#turn = mine.catch(() => {});
    return mine;
  }

  /** The user's other requests wait until all words are sent, and the next words wait for them. */
  async act<T>(action: (outcome: SaveOutcome) => Promise<T>): Promise<T> {
    this.#atWork.value++;
    this.#stopTimer();
    try {
      return await this.inTurn(async () => action(await this.#sendAll()));
    } finally {
      this.#atWork.value--;
    }
  }

  /** Sends all that waits, what failed before included. */
  async flush(): Promise<SaveOutcome> {
    this.#stopTimer();
    if (this.state.peek() === 'saved') return { isChanged: false, errors: [] };
    return this.act(async (outcome) => outcome);
  }

  async #sendByItself(): Promise<void> {
    const outcome = await this.flush();
    await Promise.all([...this.onRound].map((listener) => listener(outcome)));
  }

  #sendIn(ms: number): void {
    this.#stopTimer();
    this.#timer.value = setTimeout(() => void this.#sendByItself(), ms);
  }

  #stopTimer(): void {
    clearTimeout(this.#timer.peek());
    this.#timer.value = undefined;
  }

  /** There is a network again, which may not carry the first request yet. */
  async #sendLeftOver(): Promise<void> {
    if (!this.#isUnsaved.peek()) return;
    await this.#sendByItself();
    if (this.state.peek() === 'failed' && !this.#session.over.aborted) this.#sendIn(secondTryMs);
  }

  async #sendAll(): Promise<SaveOutcome> {
    let isChanged = false;
    const errors = new Map<CardPart, ApiError>();
    for (;;) {
      const part = this.#parts
        .peek()
        .find((one) => one.isUnsaved.peek() && !one.needsNewBlock.peek() && !errors.has(one));
      if (!part || this.#session.over.aborted) return { isChanged, errors: [...errors.values()] };
      const error = await this.#send(part);
      if (error) errors.set(part, error);
      isChanged ||= !error || error.fate === 'refused';
    }
  }

  /** Gives why it failed. */
  async #send(part: CardPart): Promise<ApiError | undefined> {
    try {
      // Who leaves the app may close it: the last words go out at once.
      if (this.isUnclear || (part.isSentWhole && this.#lifecycle.isInForeground)) await this.look();
      if (part.isUnsaved.peek()) await this.#request(part);
      return undefined;
    } catch (error) {
      if (error instanceof ApiError) return error;
      throw error;
    }
  }

  async #request(part: CardPart): Promise<void> {
    const values = part.goOut();
    // A browser that closes the page lets only small requests through.
    const isSmall = JSON.stringify(values).length < 20_000;
    const options = { keepalive: !this.#lifecycle.isInForeground && isSmall };
    const request =
      typeof part.id === 'number'
        ? this.#api.saveBlock(part.id, values, options)
        : this.#api.savePage(part.id === 'share' ? { share: values } : splitCardPagePatch(values), options);
    try {
      await request;
      part.settle('arrived');
    } catch (error) {
      // The words of a block that is gone wait until the card is read again.
      const isGone = typeof part.id === 'number' && error instanceof ApiError && error.isGone;
      part.settle(isGone ? 'later' : fateOf(error));
      throw error;
    } finally {
      tellCardChanged();
    }
  }

  /** The editor opens: what could not be saved before is offered now. */
  async open(): Promise<void> {
    // What is still on its way stays on the card.
    if (this.state.peek() !== 'saving') this.#each((part) => part.offer());
    if (this.#isDraftRead) return;
    this.#isDraftRead = true;
    const all = await readLeftDrafts(this.#storage, 'creator', 'card', 'v1');
    const drafts = all.filter(({ key }) => key !== this.#draft.key);
    batch(() => {
      for (const [key, draft] of drafts.flatMap(({ data }) => Object.entries(data))) {
        const id = key === 'header' || key === 'share' ? key : jsonIntOrNull(key);
        if (id !== undefined) this.part(id).addDraft(draft);
      }
    });
    // They have a new place first: the app may end between the two, or the phone be full.
    if (!(await this.#draft.flush())) return;
    for (const draft of drafts) void replaceLeftDraft(this.#storage, draft);
  }

  /** "恢复" */
  restore(): void {
    this.#each((part) => part.restore());
    this.#sendIn(0);
  }

  /** "丢弃" */
  discard(): void {
    this.#each((part) => part.discard());
  }

  /** Blocks that another phone has deleted, with words that wait for a new one. */
  get blocksToRemake(): readonly number[] {
    const parts = this.#parts.peek().filter(({ needsNewBlock }) => needsNewBlock.peek());
    return parts.map(({ id }) => Number(id));
  }

  #each(change: (part: CardPart) => void): void {
    batch(() => {
      for (const part of this.#parts.peek()) change(part);
    });
  }

  /** The phone keeps everything that the service may not have. */
  #keepDraft(): void {
    const drafts = this.#parts.value.flatMap(({ id, draft }) => (draft.value ? [[id, draft.value]] : []));
    if (drafts.length > 0) this.#draft.saveSoon(Object.fromEntries(drafts));
    else void this.#draft.clear();
  }
}
