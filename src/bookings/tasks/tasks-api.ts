import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { jsonIntOrNull } from '../../net/json.ts';
import { savesEnded } from '../../state/saves-under-way.ts';

const root = '/api/app/v1/bookings';

/** The requests of the task list and of the user's own to-dos. */
export class TasksApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  /** An empty event or kind asks for all. */
  fetchTasks(today: string, event: string, kind: string, signal?: AbortSignal): Promise<JsonObject> {
    const query = { today, ...(kind && { kind }), ...(event && { event }) };
    return this.client.requestJson('GET', `${root}/tasks`, { query, signal });
  }

  async completeTask(body: JsonObject): Promise<JsonObject> {
    await savesEnded(this.client, 'order', [jsonIntOrNull(body.booking_id) ?? 0]);
    return this.client.requestJson('POST', `${root}/tasks/complete`, { body });
  }

  /** Takes the `undo` object that completing gave, unchanged. */
  undoTask(undo: JsonObject): Promise<JsonObject> {
    return this.client.requestJson('POST', `${root}/tasks/undo`, { body: undo });
  }

  /** Adds a to-do, or changes the one with that id. */
  saveTodo(todoId: number | undefined, body: JsonObject): Promise<JsonObject> {
    if (todoId === undefined) return this.client.requestJson('POST', `${root}/todos`, { body });
    return this.client.requestJson('PUT', `${root}/todos/${todoId}`, { body });
  }

  deleteTodo(todoId: number): Promise<JsonObject> {
    return this.client.requestJson('DELETE', `${root}/todos/${todoId}`);
  }
}
