/*
 * Lists the tools, stands in for those without a page, and answers paths that no other route has
 * taken. The catch-all must stay the last route.
 */
import { type Handler, notFound, openGet, type Route } from '../core/area.ts';
import { type MiniApp, miniApps } from '../mini-apps.ts';
import { html } from './markup.ts';
import { asPage, forMembers, rows, sitePage } from './site-page.ts';

const tools = miniApps.filter(({ group }) => group === 'mini_app' || group === 'bookings');
const list = (apps: readonly MiniApp[]) =>
  rows(apps.map(({ label, path, subs = [] }) => [label, path, subs.join(' · ')]));

const more: Handler = (call) =>
  sitePage(call, '更多', html`<h1>更多</h1><p class="lead">拍摄前后用得到的工具。</p>${list(tools)}`);

/** Stands in where a tool has no page of its own yet. */
const tool: Handler = (call) => {
  // The slash keeps `/a/bc` from counting as part of `/a/b`. Where several tools match, the
  // longest path wins, so `/a/b/7` belongs to `/a/b` and not to `/a`.
  const app = tools
    .filter(({ path }) => call.path === path || call.path.startsWith(`${path}/`))
    .sort((a, b) => b.path.length - a.path.length)[0];
  if (!app) throw notFound('没有这个工具。');
  const body = html`<h1>${app.label}</h1><p class="lead">网页版还没有开放，请先用其他工具。</p>
${list(tools.filter((one) => one !== app))}`;
  return sitePage(call, app.label, body);
};

const missing = asPage(() => {
  throw notFound('页面不存在，可能已经移走。');
});

export const toolPages = (): Route[] => [
  openGet('/mini-apps', more),
  openGet('/mini-apps/*', forMembers(tool)),
  openGet('/*', (call) => {
    // Thrown outside `asPage`, so that API clients get the refusal as JSON instead of a page.
    if (call.path.startsWith('/api/')) throw notFound('接口不存在。');
    return missing(call);
  }),
];
