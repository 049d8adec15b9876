import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { AppealsApi, type ModerationOverview } from './appeals-api.ts';

/** What became of the user's reports and appeals. */
export class ModerationState extends ScreenState {
  readonly #app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;
  readonly #overview = signal<ModerationOverview | undefined>(undefined);
  readonly overview: ReadonlySignal<ModerationOverview | undefined> = this.#overview;

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>) {
    super();
    this.#app = app;
  }

  async load(): Promise<void> {
    await this.run(
      async () => {
        this.#overview.value = await new AppealsApi(this.#app.api).fetchModeration(this.closed);
      },
      async (error) => {
        // The message stays on the page, whatever the user does about the prompt.
        this.showError(error.message);
        await this.#app.handleApiErrorWithRecovery(error);
        return true;
      },
    );
  }
}
