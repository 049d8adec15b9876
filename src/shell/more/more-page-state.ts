import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { PageState } from '../../state/page-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { asJsonMapList, type JsonObject } from '../../values/json.ts';
import type { NavLayoutState } from './nav-layout-state.ts';

type MoreScope = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery' | 'requireSignedIn'>;

/** The tools of the page "更多", and what the user does about their arrangement. */
export class MorePageState extends PageState<readonly JsonObject[]> {
  readonly #app: MoreScope;
  readonly #navLayout: NavLayoutState;
  readonly #isHiddenOpen = signal(false);
  readonly isHiddenOpen: ReadonlySignal<boolean> = this.#isHiddenOpen;

  constructor(app: MoreScope, navLayout: NavLayoutState) {
    super(
      (error) => app.handleApiErrorWithRecovery(error, { returnTo: '/mini-apps' }),
      navLayout.lastCatalogue,
    );
    this.#app = app;
    this.#navLayout = navLayout;
  }

  toggleHidden(): void {
    this.#isHiddenOpen.value = !this.#isHiddenOpen.value;
  }

  /** All tools that the service has, and how the user has arranged them. */
  protected async fetch(signal: AbortSignal): Promise<readonly JsonObject[]> {
    const request = this.#app.api.requestJson('GET', '/api/app/v1/mini-apps', { signal });
    const [reply] = await Promise.all([request, this.#navLayout.load()]);
    return asJsonMapList(reply.items);
  }

  protected override accept(catalogue: readonly JsonObject[]): void {
    this.#navLayout.lastCatalogue = catalogue;
  }

  /** Saves a change of the arrangement, and says what came of it. */
  async change(save: () => Promise<boolean>, message = ''): Promise<void> {
    await this.arrange(save, message, showSnackMessage);
  }

  /** The same for a sheet that tells its failures itself. True when the service has the change. */
  async arrange(
    save: () => Promise<boolean>,
    message: string,
    tellFailure: (message: string) => void,
  ): Promise<boolean> {
    if (!(await this.#app.requireSignedIn('mini_apps'))) return false;
    try {
      if ((await save()) && this.isShown) showSnackMessage(message);
      return true;
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      if (!(await this.recover(error)) && this.isShown) tellFailure(error.message);
      return false;
    }
  }
}
