import { type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMapList } from '../../net/json.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { NavLayoutState } from './nav-layout-state.ts';

type MoreScope = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery' | 'requireSignedIn'>;

/** The tools of the page "更多", and what the user does about their arrangement. */
export class MorePageState extends ScreenState {
  readonly #app: MoreScope;
  readonly #navLayout: NavLayoutState;
  readonly #catalogue: Signal<readonly JsonObject[] | undefined>;
  /** All tools that the service has; nothing until they are loaded. */
  readonly catalogue: ReadonlySignal<readonly JsonObject[] | undefined>;
  readonly #loadError = signal('');
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  readonly #isHiddenOpen = signal(false);
  readonly isHiddenOpen: ReadonlySignal<boolean> = this.#isHiddenOpen;

  constructor(app: MoreScope, navLayout: NavLayoutState) {
    super();
    this.#app = app;
    this.#navLayout = navLayout;
    this.#catalogue = signal(navLayout.lastCatalogue);
    this.catalogue = this.#catalogue;
  }

  toggleHidden(): void {
    this.#isHiddenOpen.value = !this.#isHiddenOpen.value;
  }

  async load(): Promise<void> {
    this.#loadError.value = '';
    const { api, handleApiErrorWithRecovery } = this.#app;
    const layout = this.#navLayout.load();
    try {
      const reply = await this.newest('tools', (signal) =>
        api.requestJson('GET', '/api/app/v1/mini-apps', { signal }),
      );
      await layout;
      if (!reply) return;
      this.#catalogue.value = asJsonMapList(reply.items);
      this.#navLayout.lastCatalogue = this.#catalogue.value;
    } catch (error) {
      this.#loadError.value = error instanceof ApiError ? error.message : '加载失败，请稍后重试。';
      if (!(error instanceof ApiError)) throw error;
      const isHandled = await handleApiErrorWithRecovery(error, { returnTo: '/mini-apps' });
      // What was there before stays, and says nothing of it.
      if (!isHandled && this.isShown && this.#catalogue.peek()) showSnackMessage(error.message);
    }
  }

  /** Saves a change of the arrangement, and says what came of it. */
  async change(save: () => Promise<boolean>, message = ''): Promise<void> {
    const { handleApiErrorWithRecovery, requireSignedIn } = this.#app;
    if (!(await requireSignedIn('mini_apps'))) return;
    try {
      if ((await save()) && this.isShown) showSnackMessage(message);
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      const isHandled = await handleApiErrorWithRecovery(error, { returnTo: '/mini-apps' });
      if (!isHandled && this.isShown) showSnackMessage(error.message);
    }
  }
}
