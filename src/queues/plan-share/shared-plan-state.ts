import type { AppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList } from '../../net/json.ts';
import { PageState } from '../../state/page-state.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { PictureColours } from '../picture-colours.ts';
import { PlansApi } from '../plans-api.ts';

/** Said by the service of the link itself: nothing leads on from there. */
const finalCodes = new Set(['plan_not_found', 'rate_limited']);

/** A plan that somebody has shared, read by whoever has its link. */
export class SharedPlanState extends PageState<JsonObject> {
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

  protected fetch(signal: AbortSignal): Promise<JsonObject> {
    return this.#api.fetchSharedPlan(this.#token, signal);
  }

  protected override accept(reply: JsonObject): void {
    void this.colours.find(asJsonMapList(asJsonMap(reply.plan).items), this.closed);
  }
}
