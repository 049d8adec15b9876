import { computed, effect, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { deleteWork, type FailedDeletion } from '../../artwork/delete-work.ts';
import { tellWorksPublished } from '../../artwork/published-works.ts';
import { worksOf } from '../../artwork/work-store.ts';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { ProfileApi } from '../profile-api.ts';
import type { LibraryState } from './library-state.ts';

/** Messages about failed deletions and releases stay longer, as neither can be undone. */
const outcomeMs = 10_000;

/** The works picked in the library, and what is done with them: one thing at a time, until it has ended. */
export class LibrarySelection extends ScreenState {
  readonly #app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;
  readonly #library: LibraryState;
  /** The picked works, in the order of the taps. */
  readonly #picked = signal<readonly string[] | undefined>(undefined);
  /** The picked works; `undefined` outside the selection mode, where a tap opens a work. */
  readonly selectedIds = computed<ReadonlySet<string> | undefined>(() => {
    const isShown = !this.#library.isLocked.value && !!this.#library.works.value?.length;
    return isShown && this.#picked.value ? new Set(this.#picked.value) : undefined;
  });
  readonly #deed = signal('');
  /** The action that runs; empty when none does. */
  readonly progress = computed(() => (this.busy.value ? this.#deed.value : ''));

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>, library: LibraryState) {
    super();
    this.#app = app;
    this.#library = library;
    this.register(effect(() => this.#dropMissing()));
  }

  /**
   * Once the whole library has loaded, works that it doesn't hold are no longer picked. An empty one ends the
   * picking.
   */
  #dropMissing(): void {
    const { items, hasMore } = this.#library;
    if (!items.value || hasMore.value) return;
    const held = new Set(items.value.map(({ imageId }) => imageId));
    const picked = this.#picked.peek()?.filter((id) => held.has(id));
    this.#picked.value = held.size > 0 ? picked : undefined;
  }

  toggleManaging(): void {
    this.#picked.value = this.#picked.peek() ? undefined : [];
  }

  selectAll(): void {
    this.#picked.value = this.#library.works.peek()?.map(({ imageId }) => imageId);
  }

  toggle(imageId: string): void {
    const picked = this.#picked.peek() ?? [];
    if (this.busy.peek()) return;
    this.#picked.value = picked.includes(imageId)
      ? picked.filter((id) => id !== imageId)
      : [...picked, imageId];
  }

  async deleteSelected(): Promise<void> {
    const ids = this.#picked.peek() ?? [];
    const question = `删除选中的 ${ids.length} 张？删除后无法恢复。`;
    if (await this.#confirmAction('删除图片', question, '删除'))
      await this.#act('正在删除…', (isOurs) => this.#deleteEach(ids, isOurs));
  }

  async releaseSelected(): Promise<void> {
    const ids = this.#picked.peek() ?? [];
    const question = `释放 ${ids.length} 张到公共图库？释放后所有人都能看到，不能撤回。`;
    if (await this.#confirmAction('释放到公共图库', question, '释放'))
      await this.#act('正在释放…', (isOurs) => this.#release(ids, isOurs));
  }

  /** Names the picked works that the list doesn't show at present, as after a change of its order. */
  #confirmAction(title: string, question: string, confirmLabel: string): Promise<boolean> {
    const shown = new Set(this.#library.works.peek()?.map(({ imageId }) => imageId));
    const unseen = this.#picked.peek()?.filter((id) => !shown.has(id)).length;
    const message = unseen ? `${question}其中 ${unseen} 张不在当前显示的列表里。` : question;
    return showConfirmDialog({
      title,
      message,
      confirmLabel,
      danger: true,
      confirmTestId: 'library-confirm-ok',
    });
  }

  /** `isOurs` turns false once somebody else may have signed in. */
  async #act(deed: string, action: (isOurs: () => boolean) => Promise<void>): Promise<void> {
    const { session } = this.#app.api.tokens;
    await this.run(
      async () => {
        this.#deed.value = deed;
        await action(() => !session.over.aborted);
        if (this.isShown) await this.#library.follow();
      },
      async (error) => {
        const isHandled = await this.#app.handleApiErrorWithRecovery(error, { returnTo: '/library' });
        if (!isHandled) showSnackMessage(error.message);
        return true;
      },
    );
  }

  async #deleteEach(ids: readonly string[], isOurs: () => boolean): Promise<void> {
    const works = worksOf(this.#app.api);
    let failure: FailedDeletion | undefined;
    let done = 0;
    for (const id of ids) {
      this.#deed.value = `正在删除，已删除 ${done} / ${ids.length} 张`;
      failure = await deleteWork(this.#app.api, works.ofId(id));
      if (!isOurs()) return;
      if (failure) break;
      done++;
      this.#picked.value = this.#picked.peek()?.filter((one) => one !== id);
    }
    if (failure) showSnackMessage(tellDeletion(failure, done, ids.length), { ms: outcomeMs });
    else showSnackMessage('已删除');
  }

  async #release(ids: readonly string[], isOurs: () => boolean): Promise<void> {
    try {
      const message = await new ProfileApi(this.#app.api).releaseToPublic(ids);
      if (!isOurs()) return;
      this.#picked.value = [];
      showSnackMessage(message || '已释放到公共图库');
    } catch (error) {
      // The reply was lost, or some works are gone: the library tells which ones were released.
      if (!(error instanceof ApiError && (error.fate === 'unknown' || error.status === 404))) throw error;
      const kept = await this.#library.stillKept(ids).catch(() => undefined);
      if (isOurs()) this.#tellRelease(ids, kept, error);
    }
    tellWorksPublished();
  }

  /**
   * `kept` are the works that are still in the library, so that they were not released; `undefined` when that
   * is unknown.
   */
  #tellRelease(ids: readonly string[], kept: readonly string[] | undefined, error: ApiError): void {
    if (kept) this.#picked.value = kept;
    if (kept?.length === 0 && error.fate === 'unknown') {
      showSnackMessage('已释放到公共图库');
      return;
    }
    const doubt = `不确定这 ${ids.length} 张是否已释放。`;
    const left = kept?.length ? `还有 ${kept.length} 张没有释放。` : '';
    showSnackMessage(asSentence(error.message) + (kept ? left : doubt), { ms: outcomeMs });
  }
}

function tellDeletion({ error, isDoubtful }: FailedDeletion, done: number, all: number): string {
  const left = all - done - (isDoubtful ? 1 : 0);
  const parts = [`已删除 ${done} 张`];
  if (isDoubtful) parts.push('1 张不确定是否已删除');
  if (left > 0) parts.push(`还有 ${left} 张没有删除`);
  return `${asSentence(error.message)}${parts.join('，')}。`;
}

/** Ends the service's message with a full stop, as more text follows. */
const asSentence = (text: string) => (/[。！？.!?]$/.test(text) ? text : `${text}。`);
