import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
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
import { addedOnce, Doubts, type Once } from './doubts.ts';
import { type CardEditorData, EditorCardBlock, fetchEditorData } from './editor-data.ts';
import { keepEqual } from './keep-equal.ts';

export const editorPath = '/creator/edit';

export type CardEditorApp = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery' | 'session'>;

export interface ActionOptions<T> {
  /** The message after the action has succeeded. */
  readonly success?: string | (() => string);
  /** For actions on the whole card, such as storing a version: they fail if typed changes can't be sent. */
  readonly needsAllSaved?: boolean;
  readonly once?: Once<T>;
  /**
   * Gives the action's value if the card shows that it is done: after a lost reply, or for another tap before the
   * result was shown.
   */
  readonly find?: (data: CardEditorData) => T | undefined;
  /** The message when the action fails after the editor has closed. With it, `success` is shown then too. */
  readonly lateFailure?: string;
  /** Runs once the action is known to be done, before the card reloads. */
  readonly onDone?: () => void;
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
  readonly #data = signal<CardEditorData | undefined>(undefined);
  readonly data: ReadonlySignal<CardEditorData | undefined> = this.#data;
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
  /** A request may have been done that the card doesn't show: it couldn't be loaded since. */
  #isUnclear = false;
  readonly #doubts: Doubts;
  readonly #session: Session;

  constructor(app: CardEditorApp, styleCode = '') {
    super();
    this.#app = app;
    this.#styleCode = styleCode;
    this.saves = cardSavesOf(app);
    this.status = computed(() => this.saves.state.value);
    this.#session = app.api.tokens.session;
    this.api = new CreatorApi(app.api, { session: this.#session });
    this.#cardApi = new CreatorCardApi(app.api);
    this.#doubts = new Doubts(this.api, this.saves);
    const afterRound = (outcome: SaveOutcome) => this.#afterRound(outcome);
    this.saves.onRound.add(afterRound);
    const show = (data: CardEditorData) => {
      if (this.#data.peek()) this.#data.value = data;
    };
    this.saves.onLook.add(show);
    this.register(() => {
      this.saves.onRound.delete(afterRound);
      this.saves.onLook.delete(show);
      // The editor closes: changes that still wait are sent now.
      void this.saves.flush();
    });
  }

  async load(): Promise<void> {
    await Promise.all([this.saves.open(), this.reload()]);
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
    if (this.#data.peek() && this.saves.state.peek() !== 'saving')
      await this.saves.readFirst(async () => void (await this.reload()));
  }

  /** `false` when loading failed. */
  async reload(): Promise<boolean> {
    this.#loadError.value = '';
    void platformIcons.loadPlatformIconsOnce(this.#app.api);
    try {
      await this.#fetch();
      return true;
    } catch (error) {
      if (!this.#data.peek())
        this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
      if (this.#data.peek()) await this.#present(error);
      return false;
    }
  }

  async #fetch(): Promise<void> {
    const loaded = await this.newest('card', async (signal) => {
      await this.saves.settleDoubts();
      const mark = this.saves.mark;
      this.#isStale = false;
      const before = this.#data.peek();
      const [data, card] = await Promise.all([
        fetchEditorData(this.api, before, signal),
        before && this.#fetchCard(before.username, signal),
      ]);
      const isRenamed = data.username !== before?.username;
      return { data, card: isRenamed ? await this.#fetchCard(data.username, signal) : card, mark };
    });
    if (!loaded) {
      // The editor has closed before the reply came: the card page below it has to reload by itself.
      if (!this.isShown) tellCardChanged();
      return;
    }
    const { data, mark } = loaded;
    if (!this.saves.isCurrent(mark)) {
      this.#isStale = true;
      // The reply is older than the user's last change. If that one still runs, a reload follows it.
      return this.saves.isChanging ? undefined : this.#fetch();
    }
    this.#isUnclear = false;
    const shown = this.#card.peek();
    const card = loaded.card && shown ? this.#cardLike(shown, loaded.card) : (loaded.card ?? shown);
    batch(() => {
      this.saves.take(data, mark);
      this.#data.value = data;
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

  async #tell({ refusals, membershipMessage }: SaveOutcome): Promise<void> {
    if (!this.isShown) return;
    if (refusals.length > 0) showSnackMessage(refusals.at(-1)!);
    if (membershipMessage !== undefined) await this.showMembershipPrompt(membershipMessage);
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

  /** A block as the user has left it: what the service said, with what was changed since. */
  blockById(id: number): EditorCardBlock | undefined {
    const block = this.#data.value?.blockById(id);
    if (!block && !this.saves.isDeleted(id)) return undefined;
    return new EditorCardBlock(this.saves.recordOf(id), block?.shown);
  }

  /** Adds a block, and gives its id. Until it is shown, another tap means the same one. */
  async addBlock(
    type: string,
    config: JsonObject,
    { content, ...options }: NewBlockOptions = {},
  ): Promise<number | undefined> {
    const shown = this.#data.peek()!;
    const isIt = (block: EditorCardBlock) =>
      block.type === type && !shown.blockById(block.id) && isSameValue(config, block.config);
    const once = addedOnce(shown, type, JSON.stringify(config), ({ id }) => id);
    const added = await this.runAction((api) => api.createBlock(type, config, content), {
      ...options,
      ...(shown.catalog.hasPictures(type) ? { once } : { find: ({ blocks }) => blocks.find(isIt)?.id }),
    });
    return added?.value;
  }

  /** Adds a block like that one; in its place, if another phone has deleted it. */
  async copyBlock({ id, type, config, content: { body } }: EditorCardBlock): Promise<void> {
    const isDeleted = this.saves.isDeleted(id);
    await this.addBlock(type, config, {
      content: type === 'text' && body ? { body } : undefined,
      success: isDeleted ? '已新建' : '已复制',
      onDone: () => isDeleted && this.saves.forget(id),
    });
  }

  /** "恢复": what was typed into deleted blocks makes new ones. */
  async restore(): Promise<void> {
    this.saves.restore();
    for (const id of this.saves.lostBlocks.peek()) await this.copyBlock(this.blockById(id)!);
  }

  /** The same of the card's head: its texts, tags, alignment and avatar. */
  get header(): JsonObject {
    return this.saves.recordOf('header');
  }

  /** The title and description that a link to the card shows. */
  get share(): JsonObject {
    return this.saves.recordOf('share');
  }

  queueBlockChange(id: number, changes: JsonObject, isImmediate = false): void {
    this.saves.change(id, changes, { isImmediate });
  }

  queueHeaderChange(changes: JsonObject): void {
    this.saves.change('header', changes);
  }

  /** Both texts are always sent, also when only one has changed. */
  queueShareChange(changes: JsonObject): void {
    const { title, description } = { ...this.share, ...changes };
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
   * Nothing is asked before. After a lost reply the card is loaded; if that fails too, before the next try, unless it
   * shows by then that the action is done: typed words that waited have the card read, too.
   */
  async #send<T>(send: () => Promise<T>, { find, onDone }: ActionOptions<T>): Promise<T> {
    const look = async () => {
      const shown = find?.(this.#data.peek()!);
      if (shown !== undefined || !this.#isUnclear) return shown;
      await this.#fetch();
      return find?.(this.#data.peek()!);
    };
    const findLost = async (error: unknown) => {
      if (fateOf(error) !== 'unknown') throw error;
      this.#isUnclear = true;
      const lost = await look();
      if (lost !== undefined) return lost;
      // The service may still be at it.
      this.#isUnclear = true;
      throw error;
    };
    const value = (find && (await look())) ?? (await this.saves.changing(send).catch(findLost));
    onDone?.();
    return value;
  }

  /**
   * Runs a request that isn't a typed change, after all typed changes have been sent. Gives the action's
   * value, or `undefined` when it failed and the user has been told.
   */
  async runAction<T>(
    action: (api: CreatorApi) => Promise<T>,
    options: ActionOptions<T> = {},
  ): Promise<{ readonly value: T } | undefined> {
    const { success, needsAllSaved = false, once, lateFailure, onDone } = options;
    try {
      const value = await this.saves.act(async (outcome) => {
        this.#isStale ||= outcome.isChanged;
        await this.#tell(outcome);
        const { failure } = outcome;
        if (needsAllSaved && failure) throw failure;
        const send = () => action(this.api);
        const done = once
          ? await this.saves.changing(() => this.#doubts.run(once, send, onDone))
          : await this.#send(send, options);
        this.#isUnclear = true;
        if (this.isShown && (await this.reload()) && once) this.#doubts.forget(once);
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
