/*
 * Shows the list of articles and single articles, which it turns from stored blocks into markup.
 * `blockOf` picks the element for a block and calls itself for quotes, while `inline` draws the
 * spans of text inside. Both lists and articles take their dates from `Editorial`.
 */
import type { AccountDesk } from '../accounts/desk.ts';
import { Editorial } from '../articles/editorial.ts';
import type { Block, Span } from '../articles/sample-articles.ts';
import { openGet, type Route } from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import { html, type Markup } from './markup.ts';
import { asPage, rows, sitePage } from './site-page.ts';

/**
 * An image span returns at once, so its text, marks and link are not drawn. Otherwise each mark
 * wraps what is there so far and the link goes outermost: bold code with a link becomes a link
 * around `code` around `b`.
 */
function inline({ text = '', img, href, ...marks }: Span): Markup {
  if (img) return html`<img src="${img.src}" height="120" alt="">`;
  let marked = html`${text}`;
  if (marks.bold) marked = html`<b>${marked}</b>`;
  if (marks.italic) marked = html`<i>${marked}</i>`;
  if (marks.strike) marked = html`<s>${marked}</s>`;
  if (marks.code) marked = html`<code>${marked}</code>`;
  return href ? html`<a href="${href}">${marked}</a>` : marked;
}

/**
 * Has no default case, so a new block type needs its own case here.
 */
function blockOf(block: Block): Markup {
  switch (block.type) {
    case 'h':
      return html`<h2>${block.spans.map(inline)}</h2>`;
    case 'p':
      return html`<p>${block.spans.map(inline)}</p>`;
    case 'list': {
      const items = block.items.map((spans) => html`<li>${spans.map(inline)}</li>`);
      // A numbered list without a start begins at 1; one that resumes after a break can carry on
      // from, say, 4.
      return block.ordered ? html`<ol start="${block.start ?? 1}">${items}</ol>` : html`<ul>${items}</ul>`;
    }
    case 'quote':
      return html`<blockquote>${block.blocks.map(blockOf)}</blockquote>`;
    case 'code':
      return html`<pre>${block.text}</pre>`;
    case 'hr':
      return html`<hr>`;
    case 'img':
      return html`<img class="picture" src="${block.src}" alt="${block.alt}">`;
  }
}

export const articlePages = ({ context }: AccountDesk): Route[] => {
  const editorial = new Editorial(context);
  return [
    openGet('/articles', (call) => {
      const list = editorial.articles.map(
        (one) => [one.title, `/articles/${one.id}`, editorial.dayOf(one)] as const,
      );
      return sitePage(call, '文章', html`<h1>文章</h1>${rows(list)}`);
    }),
    openGet(
      '/articles/:id',
      asPage((call) => {
        const article = editorial.get(idOf(call));
        const body = html`<h1>${article.title}</h1><p class="note">${editorial.dayOf(article)}</p>
${article.blocks.map(blockOf)}<a class="button plain" href="/articles">返回文章列表</a>`;
        return sitePage(call, article.title, body);
      }),
    ),
  ];
};
