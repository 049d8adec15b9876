import { type Call, type Handler, page, type RawReply, Refusal, redirect } from '../core/area.ts';
import { html, Markup } from './markup.ts';
import styles from './site.css?raw';

const style = new Markup(`<style>${styles}</style>`);

/** The app draws its own bars around a page. */
export const isInApp = ({ headers }: Call): boolean => (headers['user-agent'] ?? '').includes('TavloApp/');

/** A page's path with its query. */
export const addressOf = ({ path, query }: Pick<Call, 'path' | 'query'>): string =>
  query.size > 0 ? `${path}?${query}` : path;

const siteBar = html`<nav class="site-bar"><a class="home" href="/">Tavlo</a><a href="/search">搜索</a>
<a href="/mini-apps">更多</a><a href="/settings">设置</a></nav>`;

// The app's bell clicks this element when it has no notifications page of its own.
const bell = html`<a id="topbarNotificationBtn" href="/notifications" hidden></a>`;

/** A browser's translator replaces the texts, and nobody would see what a script changes later. */
const untranslated = new Markup('<meta name="google" content="notranslate">');

/** A page of the site, in the look that all of them share. */
export function sitePage(call: Call, title: string, body: Markup, status = 200, description = ''): RawReply {
  const changes = body.text.includes('<script>');
  const whole = html`<html lang="zh-CN" translate="${changes ? 'no' : 'yes'}"><head><meta charset="utf-8">
${changes && untranslated}<title>${title} · Tavlo</title>
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover">
<meta name="description" content="${description}">${style}</head>
<body>${isInApp(call) ? bell : siteBar}<main>${body}</main></body></html>`;
  return page(`<!doctype html>${whole.text}`, status);
}

/** A refusal becomes a page that says why. */
export const asPage =
  (handler: Handler): Handler =>
  async (call) => {
    try {
      return await handler(call);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      const body = html`<h1>打不开这个页面</h1><p class="lead">${error.message}</p>
<a class="button" href="/">回到首页</a>`;
      return sitePage(call, '打不开', body, error.status);
    }
  };

/** Sends guests to the sign-in page, which leads back here. */
export const forMembers = (handler: Handler): Handler =>
  asPage((call) => {
    if (call.userId) return handler(call);
    const here = call.method === 'GET' ? addressOf(call) : '/';
    return redirect(`/login?next=${encodeURIComponent(here)}`);
  });

export const rows = (entries: readonly (readonly [label: string, path: string, value?: string])[]): Markup =>
  html`<div class="rows">${entries.map(([label, path, value]) =>
    path
      ? html`<a href="${path}">${label}<span>${value}</span></a>`
      : html`<div>${label}<span>${value}</span></div>`,
  )}</div>`;
