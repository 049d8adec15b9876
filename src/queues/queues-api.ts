import { type ApiClient, recordOf } from '../net/api-client.ts';
import { ApiError, type JsonObject } from '../net/api-error.ts';
import { asJsonMap, asJsonMapList, asStringList, jsonIntOr, textOrEmpty } from '../net/json.ts';
import { queueIdOf, type ReferenceType } from './queue-items.ts';

const queuesPath = '/api/reference-queues';
const zh = { lang: 'zh' };
/** An AI needs longer than other requests: one that is given up may still have to be paid. */
const aiPatienceMs = 120_000;

export interface QueueLists {
  /** In the order that the user has given them. */
  readonly own: readonly JsonObject[];
  readonly shared: readonly JsonObject[];
}

export interface QueueWithItems {
  readonly queue: JsonObject;
  readonly items: readonly JsonObject[];
}

export interface QueueChange {
  readonly name: string;
  /** What stays, in its new order. */
  readonly imageIds: readonly string[];
  readonly removedImageIds: readonly string[];
  readonly referenceTypes: Readonly<Record<string, ReferenceType>>;
}

/** The service's requests for reference queues and their shoot plans. Failures arrive as ApiError. */
export class QueuesApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  async fetchReferenceQueues(signal?: AbortSignal): Promise<QueueLists> {
    const reply = await this.client.requestJson('GET', queuesPath, { signal });
    return { own: asJsonMapList(reply.queues), shared: asJsonMapList(reply.shared_queues) };
  }

  /** Gives the new queue's id. */
  async createReferenceQueue(name: string): Promise<number> {
    const reply = await this.client.requestJson('POST', queuesPath, { body: { name } });
    const id = queueIdOf(recordOf(reply, 'queue'));
    if (id < 1) throw new ApiError(502, 'bad_response', '队列没有建好，请稍后重试。');
    return id;
  }

  async saveQueueOrder(queueIds: readonly number[], previousIds: readonly number[]): Promise<void> {
    const body = { queue_ids: queueIds, previous_queue_ids: previousIds };
    await this.client.requestJson('PUT', `${queuesPath}/order`, { body });
  }

  async fetchReferenceQueue(queueId: number, signal?: AbortSignal): Promise<QueueWithItems> {
    const reply = await this.client.requestJson('GET', `${queuesPath}/${queueId}`, { query: zh, signal });
    return { queue: recordOf(reply, 'queue'), items: asJsonMapList(reply.items) };
  }

  async updateReferenceQueue(queueId: number, change: QueueChange): Promise<void> {
    const body = {
      name: change.name,
      image_ids: change.imageIds,
      removed_image_ids: change.removedImageIds,
      reference_types: change.referenceTypes,
    };
    await this.client.requestJson('PATCH', `${queuesPath}/${queueId}`, { query: zh, body });
  }

  async deleteReferenceQueue(queueId: number): Promise<void> {
    await this.client.requestJson('DELETE', `${queuesPath}/${queueId}`);
  }

  /** Who shares the queue, what the user is in it, and whom else it may be shared with. */
  fetchQueueMembers(queueId: number, signal?: AbortSignal): Promise<JsonObject> {
    return this.client.requestJson('GET', `${queuesPath}/${queueId}/members`, { signal });
  }

  /** Gives the members as they are now. */
  addQueueMember(queueId: number, userId: number): Promise<JsonObject> {
    const options = { body: { user_id: userId } };
    return this.client.requestJson('POST', `${queuesPath}/${queueId}/members`, options);
  }

  /** Also for somebody who leaves the queue himself. Gives the members as they are now. */
  removeQueueMember(queueId: number, userId: number): Promise<JsonObject> {
    return this.client.requestJson('DELETE', `${queuesPath}/${queueId}/members/${userId}`);
  }

  async fetchQueueFans(queueId: number, search: string, signal?: AbortSignal): Promise<JsonObject[]> {
    const options = { ...(search && { query: { q: search } }), signal };
    return asJsonMapList(
      (await this.client.requestJson('GET', `${queuesPath}/${queueId}/fans`, options)).fans,
    );
  }

  /** One page of what can be added; `query` says from where, by which filter, and after which page. */
  fetchPickerPage(
    queueId: number,
    query: Readonly<Record<string, string>>,
    signal?: AbortSignal,
  ): Promise<JsonObject> {
    return this.client.requestJson('GET', `${queuesPath}/${queueId}/picker`, { query, signal });
  }

  /** How many were added, and how many are no longer to be had. Those that were in already count as neither. */
  async addQueueItems(
    queueId: number,
    imageIds: readonly string[],
    type: ReferenceType,
  ): Promise<{ added: number; skipped: number }> {
    const body = { image_ids: imageIds, reference_type: type, ...zh };
    const reply = await this.client.requestJson('POST', `${queuesPath}/${queueId}/items`, { body });
    return { added: jsonIntOr(reply.added, 0), skipped: asStringList(reply.skipped).length };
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
    const reply = await this.client.withTimeout(aiPatienceMs).requestJson('POST', path, { query: zh });
    return asStringList(asJsonMap(reply.polished).items);
  }
}

const planPath = (queueId: number) => `${queuesPath}/${queueId}/plan`;
