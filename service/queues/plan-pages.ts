/*
 * Serves a plan as a web page at two addresses: one needs nothing but the token of a shared link,
 * the other a member who may use the queue. Both draw the same body with drawPlan, and the user id
 * given to it decides which pictures are shown. The shared page then gets stricter headers, the
 * member's page a print button or a note.
 */
import { readReferenceType, typeLooks } from '../../src/queues/reference-queue.ts';
import { openGet, RawReply, type Route } from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import { html, type Markup } from '../pages/markup.ts';
import { asPage, forMembers, sitePage } from '../pages/site-page.ts';
import { pictureUrl } from '../samples/pictures.ts';
import { type PlanDesk, type PlanItem, tagLines } from './plan-desk.ts';
import { fieldRows } from './plan-fields.ts';
import type { Queue } from './queue.ts';

function drawItem({ index, type, work, isVisible, tags }: PlanItem): Markup {
  const head = html`#${index} ${typeLooks[readReferenceType(type)].label}`;
  // Returns before anything else of the work is read, so neither its address nor its tags and
  // steps get into the page. The number stays, and the pictures after it keep theirs.
  if (!isVisible) return html`<div class="work">${head}<small>这张图不可见</small></div>`;
  const { id, width, height } = work.picture;
  // A work without a pose adds no steps; the tags still stand.
  const notes = [...tagLines(tags), ...(work.pose?.steps ?? [])];
  return html`<div class="work"><img src="${pictureUrl(id)}" width="${width}" height="${height}" alt="">${head}
${notes.map((note) => html`<small>${note}</small>`)}
${work.lightingUrl && html`<img src="${work.lightingUrl}" alt="灯位图">`}</div>`;
}

/**
 * The address alone lets anybody read the plan: it must not reach other sites as a referrer, and no cache may
 * keep the page after the link has ended.
 */
const keptSecret = { 'referrer-policy': 'no-referrer', 'cache-control': 'no-store' };

/** A plan in any browser: behind a shared link, and for those who print it. */
export const planPages = (plans: PlanDesk): Route[] => {
  const { queues, members, context } = plans.queues;

  const drawPlan = (queue: Queue, userId: number): Markup => {
    // These are the stored fields, so edits that were not saved yet do not appear on either page.
    const rows = fieldRows(plans.fieldsOf(queue), context.store);
    const items = plans.itemsOf(queue, userId);
    return html`<h1>${queue.name}</h1><p class="lead">拍摄策划单</p>
<dl>${rows.map(([label, text]) => html`<dt>${label}</dt><dd>${text}</dd>`)}</dl>
<h2>例图 ${items.length} 张</h2><div class="works numbered">${items.map(drawItem)}</div>`;
  };

  return [
    openGet(
      '/plan/:token',
      asPage((call) => {
        const queue = plans.behindLink(call.params.token ?? '');
        // User 0 is nobody: canSee in queue-desk.ts gives this id no maker's view, so a link shows
        // public works alone, whoever opens it.
        const body = html`${drawPlan(queue, 0)}<p class="note">只读分享 · 链接到期后自动失效</p>`;
        const { status, headers, body: page } = sitePage(call, queue.name, body);
        // The strict headers are spread last so that they win over those of the same name from
        // sitePage.
        return new RawReply(status, { ...headers, ...keptSecret }, page);
      }),
    ),
    openGet(
      '/mini-apps/reference-queues/:id/plan',
      forMembers((call) => {
        const queue = queues.get(idOf(call), call.userId);
        // The limit chooses between the button and the note; the plan above is the same for both.
        const print = members.limitsOf(call.userId).canPrint
          ? html`<button onclick="print()">打印 A4</button>`
          : html`<p class="note">A4 打印是会员功能，长图可以在 App 里免费导出。</p>`;
        return sitePage(call, queue.name, html`${drawPlan(queue, call.userId)}${print}`);
      }),
    ),
  ];
};
