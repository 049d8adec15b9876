import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import { savesEnded } from '../../state/saving/saves-under-way.ts';
import { noteListed } from '../../state/saving/seen-records.ts';
import { asJsonMap, type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import { formatCentsAsYuan } from '../../values/money.ts';
import { type ListedOrder, readListedOrder } from '../common/listed-order.ts';
import type { ListedTodo } from '../common/listed-todo.ts';
import { OrdersApi } from '../orders/orders-api.ts';
import { readTaskList, type Task, type TaskList } from './task.ts';

const root = '/api/app/v1/bookings';

const todosOf = ({ groups }: TaskList): readonly ListedTodo[] =>
  groups.flatMap(({ tasks }) => tasks.flatMap(({ todo }) => todo ?? []));

/** The requests of the task list and of the user's own to-dos. */
export class TasksApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  /** An empty event or kind asks for all. */
  async fetchTasks(today: string, event: string, kind: string, signal?: AbortSignal): Promise<TaskList> {
    const query = { today, ...(kind && { kind }), ...(event && { event }) };
    const list = readTaskList(await this.client.requestJson('GET', `${root}/tasks`, { query, signal }));
    noteListed(this.client, 'todo', todosOf(list));
    return list;
  }

  /** The user's own to-dos that are not done. */
  async fetchTodos(today: string): Promise<readonly ListedTodo[]> {
    return todosOf(await this.fetchTasks(today, '', 'todo'));
  }

  /** Ticks the task off; gives the request that takes it back. */
  async completeTask({ kind, order, orderId, todo }: Task, today: string): Promise<() => Promise<unknown>> {
    await savesEnded(this.client, 'order', [orderId]);
    if (kind === 'balance' && order) await this.#checkBalance(order, orderId);
    const body = todo ? { kind, todo_id: todo.id } : { kind, booking_id: orderId, today };
    const reply = await this.client.requestJson('POST', `${root}/tasks/complete`, { body });
    // Sent back unchanged: the service undoes the task only if the order has not been changed since.
    const undo = asJsonMap(reply.undo);
    return () => this.client.requestJson('POST', `${root}/tasks/undo`, { body: undo });
  }

  /** The request names no amount: a balance that another phone has changed would count as paid unseen. */
  async #checkBalance({ balance }: ListedOrder, orderId: number): Promise<void> {
    const now = readListedOrder(await new OrdersApi(this.client).fetchOrder(orderId)).balance;
    if (now === balance) return;
    throw new ApiError(0, 'arrived', `尾款已改为 ¥${formatCentsAsYuan(now)}，请核对后再勾选。`);
  }

  /** Adds a to-do, or changes the one with that id; gives the id where the service tells it. */
  async saveTodo(todoId: number | undefined, body: JsonObject): Promise<number | undefined> {
    const [method, path] = todoId === undefined ? ['POST', 'todos'] : ['PUT', `todos/${todoId}`];
    const { todo } = await this.client.requestJson(method!, `${root}/${path}`, { body });
    return jsonIntOrNull(asJsonMap(todo).todo_id);
  }

  deleteTodo(todoId: number): Promise<JsonObject> {
    return this.client.requestJson('DELETE', `${root}/todos/${todoId}`);
  }
}
