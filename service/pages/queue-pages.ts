/*
 * Lists a member's reference queues, own and shared, and shows the works of a single one. Both
 * pages read from one `QueueBook` and are for members only. The count in a list and the grid of a
 * queue come from the same `worksIn`, so they agree.
 */
import type { AccountDesk } from '../accounts/desk.ts';
import { openGet, type Route } from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import type { Queue } from '../queues/queue.ts';
import { QueueBook } from '../queues/queue-book.ts';
import { html } from './markup.ts';
import { forMembers, rows, sitePage } from './site-page.ts';
import { workGrid } from './work-views.ts';

const path = '/mini-apps/reference-queues';

/** The queues and what is in them. They can't be arranged here yet. */
export const queuePages = ({ context, book }: AccountDesk): Route[] => {
  const queues = new QueueBook(context);
  // Lifts the grid's usual limit of 24, so that a queue is shown whole.
  const grid = workGrid(book, { most: Infinity });
  const list = (shown: readonly Queue[]) =>
    rows(
      shown.map((queue) => [queue.name, `${path}/${queue.queue_id}`, `${queues.worksIn(queue).length} 张`]),
    );

  return [
    openGet(
      path,
      forMembers((call) => {
        // Compared with 0 below because `html` leaves out `false` but would print a bare 0.
        const shared = queues.sharedWith(call.userId);
        const body = html`<h1>例图队列</h1><p class="lead">在作品页点“加入例图队列”，拍摄前就能在这里找到它。</p>
${list(queues.ownedBy(call.userId))}${shared.length > 0 && html`<h2>共享给我的</h2>${list(shared)}`}`;
        return sitePage(call, '例图队列', body);
      }),
    ),
    openGet(
      `${path}/:id`,
      forMembers((call) => {
        const queue = queues.get(idOf(call), call.userId);
        const body = html`<h1>${queue.name}</h1>${grid(queues.worksIn(queue), '这个队列还没有例图。')}`;
        return sitePage(call, queue.name, body);
      }),
    ),
  ];
};
