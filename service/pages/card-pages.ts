/*
 * Draws creators' cards as plain web pages, reached by handle or by a short code that redirects to
 * the handle's address. `CardDesk` finds the owner and describes the card for the reader at hand,
 * and `describeBlock` reduces each block to a heading, a link or lines of text. The creator's own
 * addresses lead to a page that links to the public card.
 */
import type { AccountDesk } from '../accounts/desk.ts';
import { linesOf } from '../cards/block-lines.ts';
import { CardDesk } from '../cards/shown-card.ts';
import { type Handler, type Json, openGet, type Route, redirect } from '../core/area.ts';
import { textOf } from '../core/values.ts';
import { html, type Markup } from './markup.ts';
import { addressOf, asPage, forMembers, sitePage } from './site-page.ts';

/**
 * Gives `false` for a block that has no text to show.
 */
function describeBlock(block: Json): Markup | false {
  const { title, label, platform_label, href } = block.config as Json;
  if (block.type === 'section') return html`<h2>${textOf(title)}</h2>`;
  const link = textOf(href);
  // Only web and mail addresses become links. A block with any other `href`, or none, goes on to
  // be drawn as text.
  if (/^(https?|mailto):/.test(link)) {
    return html`<p><a href="${link}">${textOf(label) || textOf(platform_label)}</a></p>`;
  }
  const lines = linesOf(block).filter((line) => line !== '');
  return lines.length > 0 && html`${lines.map((line) => html`<p>${line}</p>`)}`;
}

/** Creators' cards for those who open them in a browser. */
export function cardPages(accounts: AccountDesk): Route[] {
  const desk = new CardDesk(accounts.context);

  const card: Handler = (call) => {
    const owner = desk.book.ownerOf(call.params.handle ?? '');
    // Passes the reader's id along with the owner, as the description is made for a certain
    // reader.
    const { blocks, header } = desk.describe(owner, call.userId);
    const { headline, bio } = header as Json;
    const body = html`<h1>${owner.displayName || owner.handle}</h1><p class="lead">${textOf(headline)}</p>
<a class="button" href="${addressOf(call)}" data-opens-app hidden>打开完整卡片</a>
<p>${textOf(bio)}</p>${(blocks as Json[]).map(describeBlock)}
<a class="button" href="/profile/${owner.id}">看全部作品</a>`;
    const { title, description } = desk.shareTextsOf(owner);
    return sitePage(call, title, body, 200, description);
  };

  // Looks the handle up by the signed-in user's id, so the button leads to their own card,
  // whichever of the three paths they came by.
  const own = forMembers((call) => {
    const { handle } = desk.book.ownerById(call.userId);
    const body = html`<h1>我的创作者卡片</h1><p class="lead">网页上还不能编辑卡片。</p>
<a class="button" href="/u/${handle}">看我的卡片</a>`;
    return sitePage(call, '我的创作者卡片', body);
  });

  return [
    openGet('/u/:handle', asPage(card)),
    openGet(
      '/c/:code',
      asPage(({ params, query }) => {
        // Keeps the query in the redirect, so parameters on the short address arrive at the card
        // as well.
        const { handle } = desk.book.ownerByCode(params.code ?? '');
        return redirect(addressOf({ path: `/u/${handle}`, query }));
      }),
    ),
    openGet('/creator/home', own),
    openGet('/creator/edit', own),
    openGet('/style/:code', own),
  ];
}
