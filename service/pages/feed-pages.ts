import type { Account } from '../accounts/account.ts';
import type { AccountDesk } from '../accounts/desk.ts';
import { type Handler, notFound, openGet, type Route, redirect } from '../core/area.ts';
import { pictureUrl, type SampleWork, sampleWorks } from '../samples/works.ts';
import { html, type Markup } from './markup.ts';
import { asPage, forMembers, isInApp, sitePage } from './site-page.ts';

const avatar = ({ avatarUrl, displayName }: Account) =>
  avatarUrl
    ? html`<img class="avatar" src="${avatarUrl}" alt="">`
    : html`<span class="avatar">${[...displayName][0]}</span>`;

const who = (account: Account) =>
  html`<a class="who" href="/profile/${account.id}">${avatar(account)}<span>${account.displayName}
<small>@${account.handle}</small></span></a>`;

/** Hands the app what only it can do with a picture. */
const appScript = html`<script>
document.addEventListener('click', async ({ target }) => {
  const { action, id, picture } = target.closest('[data-action]')?.dataset ?? {};
  if (!action || !window.TavloApp) return;
  const message = { action, id, url: location.href };
  if (action === 'save_image') {
    const reader = new FileReader();
    reader.readAsDataURL(await (await fetch(picture)).blob());
    await new Promise((resolve) => { reader.onload = resolve; });
    Object.assign(message, { name: id, data_url: reader.result });
  }
  window.TavloApp.postMessage(JSON.stringify(message));
});
</script>`;

export const feedPages = (desk: AccountDesk): Route[] => {
  const ownerOf = ({ userId }: SampleWork) => desk.book.find(userId);

  const grid = (works: readonly SampleWork[]): Markup =>
    html`<div class="works">${works.map(
      (
        work,
      ) => html`<a class="work" href="/artwork/${work.id}"><img loading="lazy" src="${pictureUrl(work.id, 'thumb')}"
width="${work.width}" height="${work.height}" alt="">${work.title}<small>${ownerOf(work)?.displayName}</small></a>`,
    )}</div>`;

  const search: Handler = (call) => {
    const text = (call.query.get('q') ?? '').trim();
    const found = sampleWorks.filter((work) =>
      `${work.title} ${ownerOf(work)?.displayName}`.toLowerCase().includes(text.toLowerCase()),
    );
    const body = html`<h1>搜索</h1><form action="/search"><input type="search" name="q" value="${text}"
placeholder="作品或作者" aria-label="搜索"></form>
${found.length > 0 ? grid(found) : html`<p class="lead">没有找到“${text}”，换个关键字试试。</p>`}`;
    return sitePage(call, '搜索', body);
  };

  const artwork: Handler = (call) => {
    const work = sampleWorks.find(({ id }) => id === call.params.id);
    const owner = work && ownerOf(work);
    if (!work || !owner) throw notFound('作品不存在或已删除。');
    const picture = pictureUrl(work.id);
    const button = (action: string, label: string) =>
      html`<button class="plain" data-action="${action}" data-id="${work.id}" data-picture="${picture}">
${label}</button>`;
    const others = sampleWorks.filter((one) => one.userId === work.userId && one !== work);
    const body = html`<img class="picture" src="${picture}" width="${work.width}" height="${work.height}"
alt="${work.title}"><h1>${work.title}</h1>${who(owner)}
${
  isInApp(call) &&
  html`<div class="side-by-side">${button('view_image', '看大图')}${button('share', '分享')}
${button('save_image', '保存')}</div>${appScript}`
}
${others.length > 0 && html`<h2>${owner.displayName}的其他作品</h2>${grid(others)}`}`;
    return sitePage(call, work.title, body);
  };

  const profile: Handler = (call) => {
    const account = desk.book.find(Number(call.params.id ?? call.userId));
    if (!account || account.banned) throw notFound('用户不存在。');
    const works = sampleWorks.filter(({ userId }) => userId === account.id);
    const body = html`${who(account)}${account.bio && html`<p class="lead">${account.bio}</p>`}
${works.length > 0 ? grid(works) : html`<p class="note">还没有公开的作品。</p>`}`;
    return sitePage(call, account.displayName, body);
  };

  const home: Handler = (call) =>
    sitePage(call, '首页', html`<h1>找到下一场创作的灵感</h1>${grid(sampleWorks)}`);

  const ranking: Handler = (call) => {
    const body = html`<h1>排行榜</h1><p class="lead">大家最近喜欢的作品。</p>${grid(sampleWorks.toReversed())}`;
    return sitePage(call, '排行榜', body);
  };

  /** Lists of one's own that nothing has been put into yet. */
  const empty = (title: string, text: string) =>
    forMembers((call) =>
      sitePage(
        call,
        title,
        html`<h1>${title}</h1><p class="lead">${text}</p><a class="button" href="/">去看作品</a>`,
      ),
    );

  return [
    openGet('/', home),
    openGet('/search', search),
    openGet('/ranking', ranking),
    openGet('/artwork/:id', asPage(artwork)),
    openGet('/profile', forMembers(profile)),
    openGet('/profile/:id', asPage(profile)),
    openGet(
      '/u/:handle',
      asPage(({ params }) => {
        const account = desk.book.byHandle(params.handle ?? '');
        if (!account) throw notFound('用户不存在。');
        return redirect(`/profile/${account.id}`);
      }),
    ),
    openGet('/following', empty('关注', '还没有关注的人。关注后，他们的新作品会出现在这里。')),
    openGet('/favorites', empty('收藏', '还没有收藏。')),
    openGet('/history', empty('浏览记录', '还没有浏览记录。')),
    openGet('/library', empty('私人图库', '私人图库是高级会员功能，目前还没有开放。')),
  ];
};
