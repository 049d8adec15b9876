import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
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
import { Doubts, type Once } from './doubts.ts';
import { type CardEditorData, EditorCardBlock, fetchEditorData } from './editor-data.ts';
import { keepEqual } from './keep-equal.ts';

export const editorPath = '/creator/edit';

export type CardEditorApp = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery' | 'session'>;

export interface ActionOptions<T> {
  /** Said when all is done. */
  readonly success?: string | (() => string);
  /** It is about the whole card, as a version of it: without all words it must not begin. */
  readonly needsAllWords?: boolean;
  readonly once?: Once<T>;
  /** The user may ask for it after the editor has closed: says that it may not have been done, and what to do then. */
  readonly lateFailure?: string;
  /** Runs before the card is loaded again. */
  readonly onDone?: () => void;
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
      // Its page has gone; the words still go out.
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

  /** After a return, unless words are on their way: a reload follows those anyway. */
  async refresh(): Promise<void> {
    if (this.#data.peek() && this.saves.isIdle.peek())
      await this.saves.readFirst(async () => void (await this.reload()));
  }

  /** Gives whether it worked. */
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
      if (this.#data.peek() || error.isSessionEnded) await this.#present(error);
      return false;
    }
  }

  async #fetch(): Promise<void> {
    const loaded = await this.newest('card', async (signal) => {
      await this.saves.settleDoubts();
      const mark = this.saves.mark;
      this.#isStale = false;
      const data = await fetchEditorData(this.api, this.#data.peek(), signal);
      const address = { username: data.username, code: '', source: 'site' } as const;
      const card = await this.#cardApi.fetchCard(address, signal).catch((error: unknown) => {
        // Without one there is nothing to edit on.
        if (!(error instanceof ApiError) || !this.#card.peek()) throw error;
        return undefined;
      });
      return { data, card, mark };
    });
    if (!loaded) {
      // The card under the editor has to ask for itself what is new.
      if (!this.isShown) tellCardChanged();
      return;
    }
    const { data, mark } = loaded;
    if (!this.saves.isCurrent(mark)) {
      this.#isStale = true;
      // Else it is asked for again when the change is done.
      return this.saves.isChanging ? undefined : this.#fetch();
    }
    const shown = this.#card.peek();
    const card = loaded.card && shown ? this.#cardLike(shown, loaded.card) : (loaded.card ?? shown);
    batch(() => {
      this.saves.take(data, mark);
      this.#data.value = data;
      this.#card.value = card;
    });
    if (shown && card !== shown) tellCardChanged(card);
  }

  #cardLike(shown: CardView, { json, source, follow }: CardView): CardView {
    const kept = keepEqual(shown.json, json);
    return kept === shown.json ? shown : new CardView(kept, { source, follow });
  }

  async #afterRound(outcome: SaveOutcome): Promise<void> {
    this.#isStale ||= outcome.isChanged;
    // Whoever still types gets one reload, at the end.
    if (this.#isStale && this.saves.state.peek() !== 'saving') await this.reload();
    await this.#tell(outcome);
    // Nothing else may be asked for a long while: whoever types must hear that no word arrives any more.
    if (outcome.failure?.isSessionEnded) await this.#present(outcome.failure);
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
    return block && new EditorCardBlock(this.saves.recordOf(id), block.shown);
  }

  /** The same of the card's head: its texts, tags, alignment and avatar. */
  get header(): JsonObject {
    return this.saves.recordOf('header');
  }

  /** What the card's link says of it when it is shared. */
  get share(): JsonObject {
    return this.saves.recordOf('share');
  }

  queueBlockChange(id: number, changes: JsonObject, isImmediate = false): void {
    this.saves.change(id, changes, { isImmediate });
  }

  queueHeaderChange(changes: JsonObject): void {
    this.saves.change('header', changes);
  }

  /** Both texts go together. */
  queueShareChange(changes: JsonObject): void {
    const { title, description } = { ...this.share, ...changes };
    this.saves.change('share', { title: textOrEmpty(title), description: textOrEmpty(description) });
  }

  /** Sends what waits, and shows what came of it. */
  async flushSave(): Promise<void> {
    await this.#afterRound(await this.saves.flush());
  }

  markEditing(id: number | undefined): void {
    this.#editingBlock.value = id;
  }

  /**
   * Whatever else the user wants of the service, after all words have been sent. Gives what the action gave, or
   * nothing when it failed: the user has been told then.
   */
  async runAction<T>(
    action: (api: CreatorApi) => Promise<T>,
    { success, needsAllWords = false, once, lateFailure, onDone }: ActionOptions<T> = {},
  ): Promise<{ readonly value: T } | undefined> {
    try {
      const value = await this.saves.act(async (outcome) => {
        this.#isStale ||= outcome.isChanged;
        await this.#tell(outcome);
        const { failure } = outcome;
        if (needsAllWords && failure) throw failure;
        const done = await this.#doubts.run(action, once, onDone);
        if (this.isShown && (await this.reload()) && once) this.#doubts.isShown(once);
        return done;
      });
      if (success && (this.isShown || (lateFailure && !this.#session.over.aborted)))
        showSnackMessage(typeof success === 'string' ? success : success());
      return { value };
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      if (this.#isStale && this.isShown && error.fate !== 'unknown') void this.reload();
      if (this.isShown || error.isSessionEnded) await this.#present(error);
      // Who has signed in since did not ask for it.
      else if (!this.#session.over.aborted)
        tellUnsaved(error.fate === 'refused' ? error.message : lateFailure);
      return undefined;
    }
  }
}
