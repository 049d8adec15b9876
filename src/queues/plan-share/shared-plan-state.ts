import type { AppScope } from '../../app-scope.ts';
import { PageState } from '../../state/page-state.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { PictureColours } from '../picture-colours.ts';
import { PlansApi } from '../plans-api.ts';
import type { SharedPlan } from '../shoot-plan.ts';

/** Errors about the link itself: their message is shown, but no step that could help. */
const finalCodes = new Set(['plan_not_found', 'rate_limited']);

/** A plan that somebody has shared, read by whoever has its link. */
export class SharedPlanState extends PageState<SharedPlan> {
  readonly #token: string;
  readonly #api: PlansApi;
  readonly colours: PictureColours;

  constructor(app: Pick<AppScope, 'api' | 'images' | 'handleApiErrorWithRecovery'>, token: string) {
    const recover = handleMiniAppApiError(app);
    super((error) => finalCodes.has(error.code) || recover(error));
    this.#token = token;
    this.#api = new PlansApi(app.api);
    this.colours = new PictureColours(app);
  }

  protected fetch(signal: AbortSignal): Promise<SharedPlan> {
    return this.#api.fetchSharedPlan(this.#token, signal);
  }

  protected override accept({ items }: SharedPlan): void {
    void this.colours.find(items, this.closed);
  }
}
