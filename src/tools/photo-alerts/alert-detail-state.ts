/*
 * Loads one alert by its id and, beside it, the feed notice from the options. `alert` prefers the
 * loaded reply and falls back to the record that the caller passed in, so there may be something
 * to show before a load succeeds or without one. An alert that is gone and a reply without an
 * alert end in the same error.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { PageState } from '../../state/page-state.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import type { PhotoAlert } from './photo-alert.ts';
import { PhotoAlertsApi } from './photo-alerts-api.ts';

const gone = () => new ApiError(404, 'not_found', '这条资讯不存在或已撤下。');

/** One alert. The record from the list stays visible when loading it again fails. */
export class AlertDetailState extends PageState<PhotoAlert> {
  readonly #api: PhotoAlertsApi;
  readonly #id: number;
  readonly alert: ReadonlySignal<PhotoAlert | undefined>;
  readonly #notice = signal('');
  readonly notice: ReadonlySignal<string> = this.#notice;

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>, id: number, known?: PhotoAlert) {
    super(handleMiniAppApiError(app), known);
    this.#api = new PhotoAlertsApi(app.api);
    this.#id = id;
    this.alert = computed(() => this.reply.value ?? known);
  }

  override async load(): Promise<void> {
    await Promise.all([super.load(), this.#loadNotice()]);
  }

  async #loadNotice(): Promise<void> {
    const options = await this.newestIfAny('options', (signal) => this.#api.fetchOptions(signal));
    // When no options come, the former notice stays.
    if (options) this.#notice.value = options.feedNotice;
  }

  protected async fetch(signal: AbortSignal): Promise<PhotoAlert> {
    try {
      const alert = await this.#api.fetchAlert(this.#id, signal);
      // A reply without an item still reads as a record of empty texts, so the id tells whether
      // there is an alert.
      if (alert.id) return alert;
    } catch (error) {
      if (!(error instanceof ApiError && error.isGone)) throw error;
    }
    throw gone();
  }

  protected override tellFailure(): void {
    // The alert from the list is still on display: nobody misses anything.
  }
}
