import { batch, computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError, fateOf } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
import { isSameValue } from '../../state/merge-rows.ts';
import { generalFailure } from '../../state/page-state.ts';
import { perUser } from '../../state/per-session.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { tellUnsaved } from '../../state/tell-unsaved.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { type JsonObject, textOrEmpty } from '../../values/json.ts';
import { CardView } from '../model/card-view.ts';
import { tellCardChanged } from '../service/card-news.ts';
import { CreatorCardApi } from '../service/creator-card-api.ts';
import { platformIcons } from '../service/platform-icons.ts';
import { type CardSaveState, CardSaves, type SaveOutcome } from './card-saves.ts';
import { CreatorApi } from './creator-api.ts';
import { LooksDraft } from './design/looks-draft.ts';
import { type CardEditorData, EditorCardBlock, fetchEditorData } from './editor-data.ts';
import { keepEqual } from './keep-equal.ts';
import { blocksSince, type OnceOptions, OnlyOnce } from './only-once.ts';

export const editorPath = '/creator/edit';

export type CardEditorApp = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery' | 'session'>;

export interface ActionOptions<T> extends OnceOptions<T> {
  /** The message after the action has succeeded. */
  readonly success?: string | (() => string);
  /** For actions on the whole card, such as storing a version: they fail if typed changes can't be sent. */
  readonly needsAllSaved?: boolean;
  /** The message when the action fails after the editor has closed. With it, `success` is shown then too. */
  readonly lateFailure?: string;
}

interface NewBlockOptions extends Pick<ActionOptions<number>, 'success' | 'onDone'> {
  /** The formatted text. */
  readonly content?: JsonObject | undefined;
}

/** What the signed-in user has changed on the own card, whether the editor is open or not. */
const cardSavesOf = perUser(
  ({ api, deps }: CardEditorApp, register) => {
    const { session } = api.tokens;
    const saves = new CardSaves(new CreatorApi(api, { session }), deps, session);
    register(() => saves.stop());
    return saves;
  },
  { boundToSession: true },
);

/** The own card while it is edited: what the service says of it, and the way to change it. */
export class CardEditorState extends ScreenState {
  readonly #app: CardEditorApp;
  readonly api: CreatorApi;
  readonly #cardApi: CreatorCardApi;
  readonly saves: CardSaves;
  /** Nothing before the card has loaded. */
  readonly data: ReadonlySignal<CardEditorData | undefined> = computed(() =>
    this.#card.value ? this.saves.data.value : undefined,
  );
  readonly #card = signal<CardView | undefined>(undefined);
  /** As visitors see it. */
  readonly card: ReadonlySignal<CardView | undefined> = this.#card;
  readonly #loadError = signal('');
  /** Why there is nothing to edit yet. */
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  readonly #editingBlock = signal<number | undefined>(undefined);
  /** The block whose form is open. */
  readonly editingBlock: ReadonlySignal<number | undefined> = this.#editingBlock;
  readonly status: ReadonlySignal<CardSaveState>;
  readonly looksDraft = new LooksDraft();
  #styleCode: string;
  /** What is shown of the card is older than what was saved. */
  #isStale = false;
  readonly #onlyOnce: OnlyOnce;
  readonly #session: Session;

  constructor(app: CardEditorApp, styleCode = '') {
    super();
    this.#app = app;
    this.#styleCode = styleCode;
    this.saves = cardSavesOf(app);
    this.#onlyOnce = new OnlyOnce(this.saves);
    this.status = this.saves.state;
    this.#session = app.api.tokens.session;
    this.api = new CreatorApi(app.api, { session: this.#session });
    this.#cardApi = new CreatorCardApi(app.api);
    const afterRound = (outcome: SaveOutcome) => this.#afterRound(outcome);
    this.saves.onRound.add(afterRound);
    this.register(effect(() => this.#breakOffLoad()));
    this.register(() => {
      this.saves.onRound.delete(afterRound);
      // The editor closes: changes that still wait are sent now.
      void this.saves.flush();
    });
  }

  async load(): Promise<void> {
    await this.saves.open();
    await Promise.all([this.#showKnown(), this.reload()]);
  }

  /** The last words of the editor before may take long to go out: the card shows with them until it has loaded again. */
  async #showKnown(): Promise<void> {
    const known = this.saves.data.peek();
    if (!known || this.saves.state.peek() !== 'saving') return;
    const card = await this.newestIfAny('card', (signal) => this.#fetchCard(known.username, signal));
    if (card) this.#card.value = card;
  }

  get hasStyleCode(): boolean {
    return this.#styleCode !== '';
  }

  /** The style code that the page was opened with: handed out once. */
  takeStyleCode(): string {
    const code = this.#styleCode;
    this.#styleCode = '';
    return code;
  }

  /** Reloads when the user returns to the editor, unless changes are being saved: a reload follows those. */
  async refresh(): Promise<void> {
    if (this.data.peek() && this.saves.state.peek() !== 'saving') await this.reload();
  }

  /** Typed words don't wait for a reload, which would bring the card as it was before them. It follows their round. */
  #breakOffLoad(): void {
    // Another load of the same name ends it.
    if (this.status.value === 'saving' && this.data.peek()) void this.newest('card', async () => undefined);
  }

  /** `false` when loading failed. */
  reload(): Promise<boolean> {
    this.#loadError.value = '';
    void platformIcons.loadPlatformIconsOnce(this.#app.api);
    return this.saves.inTurn(() => this.#load());
  }

  /** After another failure its own needs no message: `isQuiet`. */
  async #load({ isQuiet = false } = {}): Promise<boolean> {
    try {
      await this.#fetch();
      return true;
    } catch (error) {
      const isFirst = !this.data.peek();
      if (isFirst) this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
      // Nothing waits for what the user does about it.
      if (!isFirst && !isQuiet) void this.#present(error);
      return false;
    }
  }

  async #fetch(): Promise<void> {
    this.#isStale = false;
    const loaded = await this.newest('card', async (signal) => {
      const before = this.saves.data.peek();
      const [data, card] = await Promise.all([
        fetchEditorData(this.api, before, signal),
        before && this.#fetchCard(before.username, signal),
      ]);
      const isRenamed = data.username !== before?.username;
      return { data, card: isRenamed ? await this.#fetchCard(data.username, signal) : card };
    });
    if (!loaded) {
      this.#isStale = true;
      // The editor has closed before the reply came: the card page below it has to reload by itself.
      if (!this.isShown) tellCardChanged();
      return;
    }
    const shown = this.#card.peek();
    const card = loaded.card && shown ? this.#cardLike(shown, loaded.card) : (loaded.card ?? shown);
    batch(() => {
      this.saves.take(loaded.data);
      this.#card.value = card;
    });
    if (shown && card !== shown) tellCardChanged(card);
  }

  #fetchCard(username: string, signal: AbortSignal): Promise<CardView | undefined> {
    const address = { username, code: '', source: 'site' } as const;
    return this.#cardApi.fetchCard(address, signal).catch((error: unknown) => {
      // The first load needs the card. Later the former one can stay on the screen.
      if (!(error instanceof ApiError) || !this.#card.peek()) throw error;
      return undefined;
    });
  }

  #cardLike(shown: CardView, { json, source, follow }: CardView): CardView {
    const kept = keepEqual(shown.json, json);
    return kept === shown.json ? shown : new CardView(kept, { source, follow });
  }

  async #afterRound(outcome: SaveOutcome): Promise<void> {
    this.#isStale ||= outcome.isChanged;
    // While the user types on, more saves follow: the card reloads once, after the last.
    if (this.#isStale && this.saves.state.peek() !== 'saving') await this.reload();
    await this.#tell(outcome);
  }

  async #tell({ errors }: SaveOutcome): Promise<void> {
    const refusals = errors.filter(({ fate }) => fate === 'refused');
    const isForMembers = ({ code }: ApiError) => code === 'membership_required';
    const forMembers = refusals.findLast(isForMembers);
    const other = refusals.findLast((refusal) => !isForMembers(refusal));
    if (other && this.isShown) showSnackMessage(other.message);
    if (forMembers && this.isShown) await this.showMembershipPrompt(forMembers.message);
  }

  async showMembershipPrompt(message: string): Promise<void> {
    const text = message || '这是会员功能，开通会员后才能保存。';
    await this.#app.handleApiErrorWithRecovery(new ApiError(403, 'membership_required', text), {
      returnTo: editorPath,
    });
  }

  async #present(error: ApiError): Promise<void> {
    if (error.code === 'membership_required') return this.showMembershipPrompt(error.message);
    const isHandled = await this.#app.handleApiErrorWithRecovery(error, { returnTo: editorPath });
    if (!isHandled && this.isShown) showSnackMessage(error.message);
  }

  /** A block as the user has left it: what the service said, with what was typed since. */
  blockById(id: number): EditorCardBlock {
    return new EditorCardBlock(this.saves.part(id).record.value, this.data.value?.blockById(id)?.shown);
  }

  /** Adds a block, and gives its id. Until it is shown, another tap means the same one. */
  async addBlock(
    type: string,
    config: JsonObject,
    { content, ...options }: NewBlockOptions = {},
  ): Promise<number | undefined> {
    const { catalog } = this.data.peek()!;
    const isIt = (block: EditorCardBlock) =>
      block.type === type && (catalog.hasPictures(type) || isSameValue(config, block.config));
    const added = await this.runAction((api) => api.createBlock(type, config, content), {
      ...options,
      once: {
        what: `add ${type} ${JSON.stringify(config)}`,
        find: (now, shown) => blocksSince(shown, now).findLast(isIt)?.id,
      },
    });
    return added?.value;
  }

  /** Adds a block like that one; in its place, if another phone has deleted it. */
  async copyBlock({ id, type, config, content: { body } }: EditorCardBlock): Promise<void> {
    const part = this.saves.part(id);
    const isDeleted = part.isDeleted.peek();
    await this.addBlock(type, config, {
      content: type === 'text' && body ? { body } : undefined,
      success: isDeleted ? '已新建' : '已复制',
      onDone: () => isDeleted && part.forget(),
    });
  }

  /** "恢复": what was typed into deleted blocks makes new ones. */
  async restore(): Promise<void> {
    this.saves.restore();
    for (const id of this.saves.blocksToRemake) await this.copyBlock(this.blockById(id));
  }

  /** The card's head as the user has left it: its texts, tags, alignment and avatar. */
  get header(): JsonObject {
    return this.saves.part('header').record.value;
  }

  queueBlockChange(id: number, changes: JsonObject, isImmediate = false): void {
    this.saves.change(id, changes, { isImmediate });
  }

  queueHeaderChange(changes: JsonObject): void {
    this.saves.change('header', changes);
  }

  /** Both texts are always sent, also when only one has changed. */
  queueShareChange(changes: JsonObject): void {
    const { title, description } = { ...this.saves.part('share').inForm.value, ...changes };
    this.saves.change('share', { title: textOrEmpty(title), description: textOrEmpty(description) });
  }

  /** Sends all waiting changes now, reloads the card if they have changed it, and tells what was refused. */
  async flushSave(): Promise<void> {
    await this.#afterRound(await this.saves.flush());
  }

  markEditing(id: number | undefined): void {
    this.#editingBlock.value = id;
  }

  /**
   * Runs a request that isn't a typed change, after all typed changes have been sent. Gives the action's
   * value, or `undefined` when it failed and the user has been told.
   */
  async runAction<T>(
    action: (api: CreatorApi) => Promise<T>,
    options: ActionOptions<T> = {},
  ): Promise<{ readonly value: T } | undefined> {
    const { success, needsAllSaved = false, lateFailure } = options;
    const send = this.#onlyOnce.prepare(() => action(this.api), options);
    try {
      const value = await this.saves.act(async (outcome) => {
        this.#isStale ||= outcome.isChanged;
        await this.#tell(outcome);
        const waits = outcome.errors.find(({ fate }) => fate !== 'refused');
        if (needsAllSaved && waits) throw waits;
        const done = await send().catch(async (error: unknown) => {
          // The card tells whether it was done. With `once` the next tap asks, as if nothing was shown yet.
          if (fateOf(error) === 'unknown' && !options.once && this.isShown)
            await this.#load({ isQuiet: true });
          throw error;
        });
        if (this.isShown && (await this.#load())) this.#onlyOnce.forget(options);
        return done;
      });
      if (success && (this.isShown || (lateFailure && !this.#session.over.aborted)))
        showSnackMessage(typeof success === 'string' ? success : success());
      return { value };
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      if (this.#isStale && this.isShown && error.fate !== 'unknown') void this.reload();
      if (this.isShown) await this.#present(error);
      // Another user who has signed in since must not hear of this failure.
      else if (!this.#session.over.aborted)
        tellUnsaved(error.fate === 'refused' ? error.message : lateFailure);
      return undefined;
    }
  }
}
