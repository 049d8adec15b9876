import { aiPatienceMs } from '../billing/ai-patience.ts';
import type { ApiClient } from '../net/api-client.ts';
import { asJsonMap, asStringList, jsonIntOrNull, textOrEmpty } from '../values/json.ts';
import { readConditions } from './plan/conditions.ts';
import {
  type PlanFields,
  readPlanShare,
  readSharedPlan,
  readShootPlan,
  writePlanFields,
} from './shoot-plan.ts';

const zh = { lang: 'zh' };

const planPath = (queueId: number) => `/api/reference-queues/${queueId}/plan`;

/** The service's requests for the shoot plans of reference queues. Failures arrive as ApiError. */
export class PlansApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  async fetchShootPlan(queueId: number, signal?: AbortSignal) {
    return readShootPlan(await this.client.requestJson('GET', planPath(queueId), { query: zh, signal }));
  }

  /** Replaces the revision that the form was read from, and returns the new one. */
  async saveShootPlan(queueId: number, plan: PlanFields, revision: number): Promise<number> {
    const body = { fields: writePlanFields(plan), revision };
    const reply = await this.client.requestJson('PUT', planPath(queueId), { body });
    return jsonIntOrNull(reply.revision) ?? revision;
  }

  /** Makes a new link, and gives its address: no later reply tells that. */
  async createPlanShare(queueId: number, days: number) {
    const path = `${planPath(queueId)}/share`;
    const share = asJsonMap((await this.client.requestJson('POST', path, { body: { days } })).share);
    return { url: textOrEmpty(share.url), share: readPlanShare({ ...share, active: true }) };
  }

  async revokePlanShare(queueId: number) {
    const { share } = await this.client.requestJson('DELETE', `${planPath(queueId)}/share`);
    return readPlanShare(asJsonMap(share));
  }

  /** The plan behind a shared link; it can be read without signing in. */
  async fetchSharedPlan(token: string, signal?: AbortSignal) {
    const path = `/api/app/v1/plans/${encodeURIComponent(token)}`;
    return readSharedPlan(await this.client.requestJson('GET', path, { signal }));
  }

  async fetchConditions(query: Readonly<Record<string, string>>, signal?: AbortSignal) {
    const options = { query: { ...query, ...zh }, signal };
    return readConditions(await this.client.requestJson('GET', '/api/shoot-plans/conditions', options));
  }

  /** What the AI's advice costs, as a sentence. */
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
