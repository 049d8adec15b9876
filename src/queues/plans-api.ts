import { aiPatienceMs } from '../billing/ai-patience.ts';
import type { ApiClient } from '../net/api-client.ts';
import type { JsonObject } from '../net/api-error.ts';
import { asJsonMap, asStringList, textOrEmpty } from '../net/json.ts';

const zh = { lang: 'zh' };

const planPath = (queueId: number) => `/api/reference-queues/${queueId}/plan`;

/** The service's requests for the shoot plans of reference queues. Failures arrive as ApiError. */
export class PlansApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  fetchShootPlan(queueId: number, signal?: AbortSignal): Promise<JsonObject> {
    return this.client.requestJson('GET', planPath(queueId), { query: zh, signal });
  }

  /** Saves over the revision that the form was read from; the reply brings the new one. */
  saveShootPlan(queueId: number, fields: JsonObject, revision: number): Promise<JsonObject> {
    return this.client.requestJson('PUT', planPath(queueId), { body: { fields, revision } });
  }

  /** The only time that the link's address is told. */
  async createPlanShare(queueId: number, days: number): Promise<JsonObject> {
    const path = `${planPath(queueId)}/share`;
    return asJsonMap((await this.client.requestJson('POST', path, { body: { days } })).share);
  }

  async revokePlanShare(queueId: number): Promise<JsonObject> {
    return asJsonMap((await this.client.requestJson('DELETE', `${planPath(queueId)}/share`)).share);
  }

  /** What stands behind a shared link; nobody has to sign in for it. */
  fetchSharedPlan(token: string, signal?: AbortSignal): Promise<JsonObject> {
    const path = `/api/app/v1/plans/${encodeURIComponent(token)}`;
    return this.client.requestJson('GET', path, { signal });
  }

  fetchConditions(query: Readonly<Record<string, string>>, signal?: AbortSignal): Promise<JsonObject> {
    const options = { query: { ...query, ...zh }, signal };
    return this.client.requestJson('GET', '/api/shoot-plans/conditions', options);
  }

  /** What better advice costs, as a sentence. */
  async fetchPolishPrice(signal?: AbortSignal): Promise<string> {
    const options = { query: { task: 'shoot_plan_polish' }, signal };
    const reply = await this.client.requestJson('GET', '/api/app/v1/billing/ai/estimate', options);
    return textOrEmpty(reply.sentence);
  }

  /** Has an AI write the plan's advice anew, for credits. */
  async polishPlan(planId: string): Promise<string[]> {
    const path = `/api/shoot-plans/${encodeURIComponent(planId)}/polish`;
    const options = { query: zh, body: {} };
    const reply = await this.client.withTimeout(aiPatienceMs).requestJson('POST', path, options);
    return asStringList(asJsonMap(reply.polished).items);
  }
}
