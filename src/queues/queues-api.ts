import { type ApiClient, recordOf } from '../net/api-client.ts';
import { ApiError } from '../net/api-error.ts';
import { noteListed } from '../state/saving/seen-records.ts';
import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonIntOr,
  jsonIntOrNull,
  tells,
  textOrEmpty,
} from '../values/json.ts';
import { type QueueMembers, readQueueMembers, readQueueUser } from './members/queue-members.ts';
import { type ReferenceType, readPickerItem, readQueue, readQueueItem } from './reference-queue.ts';

const queuesEndpoint = '/api/reference-queues';
const zh = { lang: 'zh' };

const readLists = (reply: JsonObject) => ({
  /** The user's own queues, in the user's order. */
  own: asJsonMapList(reply.queues).map(readQueue),
  shared: asJsonMapList(reply.shared_queues).map(readQueue),
});
export type QueueLists = Readonly<ReturnType<typeof readLists>>;

const readWithItems = (reply: JsonObject) => ({
  queue: readQueue(recordOf(reply, 'queue')),
  items: asJsonMapList(reply.items).map(readQueueItem),
});
export type QueueWithItems = Readonly<ReturnType<typeof readWithItems>>;

const readPickerPage = (reply: JsonObject) => ({
  items: asJsonMapList(reply.items).map(readPickerItem),
  next: (reply.has_more === true && textOrEmpty(reply.next_cursor)) || undefined,
  /** How many more pictures the queue takes, when the service says so. */
  room: jsonIntOrNull(asJsonMap(reply.queue).remaining),
});

const membersIn = (reply: JsonObject): QueueMembers | undefined =>
  tells(reply, 'members') ? readQueueMembers(reply) : undefined;

export interface QueueChange {
  readonly name: string;
  /** The pictures that stay, in their new order. */
  readonly imageIds: readonly string[];
  readonly removedImageIds: readonly string[];
  readonly referenceTypes: Readonly<Record<string, ReferenceType>>;
}

/** The service's requests for reference queues. Failures arrive as ApiError. */
export class QueuesApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  async fetchReferenceQueues(signal?: AbortSignal): Promise<QueueLists> {
    const lists = readLists(await this.client.requestJson('GET', queuesEndpoint, { signal }));
    noteListed(this.client, 'queue', lists.own);
    return lists;
  }

  /** Returns the new queue's id. */
  async createReferenceQueue(name: string): Promise<number> {
    const reply = await this.client.requestJson('POST', queuesEndpoint, { body: { name } });
    const { id } = readQueue(recordOf(reply, 'queue'));
    if (id < 1) throw new ApiError(502, 'bad_response', '队列没有建好，请稍后重试。');
    return id;
  }

  async saveQueueOrder(queueIds: readonly number[], previousIds: readonly number[]): Promise<void> {
    const body = { queue_ids: queueIds, previous_queue_ids: previousIds };
    await this.client.requestJson('PUT', `${queuesEndpoint}/order`, { body });
  }

  async fetchReferenceQueue(queueId: number, signal?: AbortSignal): Promise<QueueWithItems> {
    const options = { query: zh, signal };
    return readWithItems(await this.client.requestJson('GET', `${queuesEndpoint}/${queueId}`, options));
  }

  async updateReferenceQueue(queueId: number, change: QueueChange): Promise<void> {
    const body = {
      name: change.name,
      image_ids: change.imageIds,
      removed_image_ids: change.removedImageIds,
      reference_types: change.referenceTypes,
    };
    await this.client.requestJson('PATCH', `${queuesEndpoint}/${queueId}`, { query: zh, body });
  }

  async deleteReferenceQueue(queueId: number): Promise<void> {
    await this.client.requestJson('DELETE', `${queuesEndpoint}/${queueId}`);
  }

  async fetchQueueMembers(queueId: number, signal?: AbortSignal) {
    const path = `${queuesEndpoint}/${queueId}/members`;
    return readQueueMembers(await this.client.requestJson('GET', path, { signal }));
  }

  /** Gives the members as they are now; `undefined` when the reply says only that it is done. */
  async addQueueMember(queueId: number, userId: number): Promise<QueueMembers | undefined> {
    const path = `${queuesEndpoint}/${queueId}/members`;
    return membersIn(await this.client.requestJson('POST', path, { body: { user_id: userId } }));
  }

  /** Gives the same as `addQueueMember`. */
  async removeQueueMember(queueId: number, userId: number): Promise<QueueMembers | undefined> {
    return membersIn(await this.#endMembership(queueId, userId));
  }

  /** Ends the user's own membership. */
  async leaveQueue(queueId: number, userId: number): Promise<void> {
    await this.#endMembership(queueId, userId);
  }

  #endMembership(queueId: number, userId: number): Promise<JsonObject> {
    return this.client.requestJson('DELETE', `${queuesEndpoint}/${queueId}/members/${userId}`);
  }

  async fetchQueueFans(queueId: number, search: string, signal?: AbortSignal) {
    const options = { ...(search && { query: { q: search } }), signal };
    const { fans } = await this.client.requestJson('GET', `${queuesEndpoint}/${queueId}/fans`, options);
    return asJsonMapList(fans).map(readQueueUser);
  }

  /** One page of pictures that can be added. `query` has the source, the filter and the cursor. */
  async fetchPickerPage(queueId: number, query: Readonly<Record<string, string>>, signal?: AbortSignal) {
    const options = { query, signal };
    return readPickerPage(
      await this.client.requestJson('GET', `${queuesEndpoint}/${queueId}/picker`, options),
    );
  }

  /**
   * Gives how many were added, and how many are no longer available. Pictures that were in the queue already
   * count as neither.
   */
  async addQueueItems(
    queueId: number,
    imageIds: readonly string[],
    type: ReferenceType,
  ): Promise<{ added: number; skipped: number }> {
    const body = { image_ids: imageIds, reference_type: type, ...zh };
    const reply = await this.client.requestJson('POST', `${queuesEndpoint}/${queueId}/items`, { body });
    return { added: jsonIntOr(reply.added, 0), skipped: asStringList(reply.skipped).length };
  }
}
