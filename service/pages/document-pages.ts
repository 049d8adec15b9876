/*
 * Serves the legal texts, the manual with its checklist, the help page and the download page.
 * Agreements are parsed from their source text into blocks at each request, while the other
 * documents come as ready sections of headings and paragraphs. Both tables are keyed by path, and
 * routes are made from their entries.
 */
import { appVersion } from '../../src/net/app-version.ts';
import { type LegalBlock, parseLegalText, splitBoldRuns } from '../../src/shell/startup/legal-text.ts';
import { openGet, RawReply, type Route } from '../core/area.ts';
import { agreements, checklist, documents } from './documents.ts';
import { html, type Markup } from './markup.ts';
import { rows, sitePage } from './site-page.ts';

/**
 * Bold runs become markup and the rest stay plain strings, so the result is a list that mixes
 * both.
 */
const rich = (text: string) =>
  splitBoldRuns(text).map((run) => (run.isBold ? html`<b>${run.text}</b>` : run.text));

/**
 * Bold is drawn in paragraphs and in the detail of a row; headings and row terms show their text
 * as it is.
 */
function drawBlock({ kind, text, detail }: LegalBlock): Markup {
  switch (kind) {
    case 'title':
      return html`<h1>${text}</h1>`;
    case 'heading':
      return html`<h2>${text}</h2>`;
    case 'subheading':
      return html`<h3>${text}</h3>`;
    case 'paragraph':
      return html`<p>${rich(text)}</p>`;
    case 'row':
      return html`<dl><dt>${text}</dt><dd>${rich(detail)}</dd></dl>`;
  }
}

export const documentPages = (): Route[] => [
  ...Object.entries(agreements).map(([path, { title, text }]) =>
    openGet(path, (call) => sitePage(call, title, html`${parseLegalText(text).map(drawBlock)}`)),
  ),

  ...Object.entries(documents).map(([path, { title, lead, sections }]) =>
    openGet(path, (call) => {
      // The first entry of a section is its heading, and whatever follows becomes one paragraph
      // each.
      const parts = sections.map(
        ([heading, ...paragraphs]) =>
          html`<h2>${heading}</h2>${paragraphs.map((text) => html`<p>${text}</p>`)}`,
      );
      return sitePage(call, title, html`<h1>${title}</h1><p class="lead">${lead}</p>${parts}`);
    }),
  ),

  openGet('/manual', (call) => {
    const body = html`<h1>使用手册</h1><p class="lead">从接单到交付，用 Tavlo 这样做。</p>
<h2>接单</h2><p>客人发来的信息可以整段粘贴到<a href="/mini-apps/bookings/new">新订单</a>，日期、角色和价格会自动填好。</p>
<h2>排期</h2><p><a href="/mini-apps/bookings">日历</a>里能看到每天的单子和交付日期；有空的日子可以在
<a href="/mini-apps/bookings/availability">档期</a>里标出来，生成图片发给客人。</p>
<h2>拍摄</h2><p>出门前看一眼检查清单，可以保存到手机。</p>
<a class="button plain" href="/manual/checklist.txt" download="拍摄前检查清单.txt">下载检查清单</a>
<h2>交付</h2><p><a href="/mini-apps/bookings/tasks">我的任务</a>会按截止日期提醒修图、交付和收尾款。</p>`;
    return sitePage(call, '使用手册', body);
  }),

  openGet('/manual/checklist.txt', () => {
    // Header values cannot carry Chinese characters as they are, so the name is percent-encoded
    // and sent as `filename*`, which states its charset.
    const name = encodeURIComponent('拍摄前检查清单.txt');
    const headers = {
      'content-type': 'text/plain; charset=utf-8',
      'content-disposition': `attachment; filename*=UTF-8''${name}`,
    };
    // Replies with the bare text, since the layout of a page has no place in a download.
    return new RawReply(200, headers, checklist);
  }),

  openGet('/about', (call) => {
    // The legal links at the bottom are built from the same two tables as the routes, so a
    // document added there gets its page and its link together.
    const body = html`<h1>帮助与客服</h1><p class="lead">先看看手册；没有找到答案，就写信给我们。</p>
${rows([
  ['使用手册', '/manual'],
  ['申诉', '/appeal'],
])}
<a class="button" href="mailto:support@tavlo.test">写信给客服</a>
<h2>经营者与法律信息</h2><p>这里是 Tavlo 本地服务，由启动它的人在自己的设备上经营。数据保存在那台设备上，服务不收取任何费用。</p>
${rows([
  ...[...Object.entries(agreements), ...Object.entries(documents)].map(
    ([path, { title }]) => [title, path] as const,
  ),
])}`;
    return sitePage(call, '帮助与客服', body);
  }),

  openGet('/app/download', (call) =>
    sitePage(
      call,
      '下载 App',
      html`<h1>下载 App</h1><p class="lead">当前版本 ${appVersion}，你用的就是最新版本。</p>
<a class="button" href="/">回到首页</a>`,
    ),
  ),
];
