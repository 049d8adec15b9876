/*
 * Draws the pages that show works: home, search, rankings, single works, profiles and a member's
 * own lists. Handlers pick works from the shared `WorkDesk`, put them in order and pass them to a
 * grid along with the words for an empty list. Pages of a member's own go through `forMembers`, so
 * their handlers can count on a user id. Deleting is a form post to the profile path, followed by
 * a return to the managing page.
 */
import type { Account } from '../accounts/account.ts';
import type { AccountDesk } from '../accounts/desk.ts';
import { tagsOf } from '../catalog/tags.ts';
import { type Handler, notFound, openGet, openPost, type Route, redirect } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import { trimmed } from '../core/values.ts';
import { pictureUrl } from '../samples/pictures.ts';
import { WorkDesk } from '../works/desk.ts';
import { shownSize } from '../works/draw-picture.ts';
import { Library } from '../works/library.ts';
import { placeFor } from '../works/places.ts';
import { rank } from '../works/ranking.ts';
import type { DeedKind, Work } from '../works/work.ts';
import { searchFilter } from '../works/work-search.ts';
import { html } from './markup.ts';
import { asPage, forMembers, isInApp, sitePage } from './site-page.ts';
import { appButtons, workGrid } from './work-views.ts';

/**
 * Without a picture, the first character of the name stands in. Spreading the name splits it by
 * code points, so an emoji at the start is not cut in half.
 */
const avatar = ({ avatarUrl, displayName }: Account) =>
  avatarUrl
    ? html`<img class="avatar" src="${avatarUrl}" alt="">`
    : html`<span class="avatar">${[...displayName][0]}</span>`;

const who = (account: Account) =>
  html`<a class="who" href="/profile/${account.id}">${avatar(account)}<span>${account.displayName}
<small>@${account.handle}</small></span></a>`;

/**
 * Pairs of a `mode` in the address and its label; the first is also what the ranking page falls
 * back to.
 */
const boards = [
  ['likes_new_work', '新作榜'],
  ['likes_day', '日榜'],
  ['likes_week', '周榜'],
  ['likes_month', '月榜'],
  ['likes_newcomer', '新人榜'],
];

/**
 * Deletes without leaving the page: its scroll position stays, and the browser's history gets no further
 * step.
 */
const inPlace = html`<script>
document.addEventListener('submit', async (event) => {
  event.preventDefault();
  const fields = new URLSearchParams(new FormData(event.target, event.submitter));
  await fetch(event.target.action, { method: 'POST', body: fields }).catch(() => {});
  location.reload();
});
</script>`;

/**
 * Target of the delete forms and of the redirect after them: the post matches `/profile`, and the
 * query makes the following request show the managing page.
 */
const managePath = '/profile?manage=1';

/**
 * Sorts a copy, because `sort` changes its array and the lists passed in may be shared.
 */
const newest = (works: readonly Work[]) => [...works].sort((a, b) => b.createdAt - a.createdAt);

export const feedPages = (desk: AccountDesk): Route[] => {
  const shelf = new WorkDesk(desk.context);
  const { works, follows } = shelf;
  const library = new Library(shelf);
  // May find nobody, so callers have to allow for a missing owner.
  const ownerOf = ({ ownerId }: Work) => desk.book.find(ownerId);

  const grid = workGrid(desk.book);
  // Lifts the limit on the number of works, so that each can be reached for deleting. The id
  // travels as the value of the button pressed, which is why the script above hands
  // `event.submitter` to `FormData`.
  const managedGrid = workGrid(desk.book, {
    most: Infinity,
    // Asks in place: browsers block `confirm()` in an iframe of another origin, such as the app's.
    noteOf: ({ id }) => html`<details class="remove"><summary>删除</summary>
<form method="post" action="${managePath}">删除后无法恢复，确定删除这张图片吗？
<button name="id" value="${id}">删除</button></form></details>`,
  });

  const search: Handler = (call) => {
    const { query, userId } = call;
    const text = (query.get('q') ?? '').trim();
    const tags = tagsOf(desk.context.store);
    const fits = searchFilter(desk.context, desk.book, query, userId);
    const wanted = query.get('place');
    const place = placeFor(desk.context.store, wholeOf(wanted) ?? null, userId);
    // Combines three conditions: the place, if the address names one, the filter from the query,
    // and the text. Empty text is contained in any string, so a search without words keeps
    // whatever passes the other two.
    const found = works.published.filter((work) => {
      // A tag id that is no longer known gives `undefined`, which `join` turns into nothing.
      const names = work.tags.map((id) => tags.find((tag) => tag.tag_id === id)?.name);
      // Title, author and tags form one lower-case string, so `RAIN` finds a work titled `Rain` as
      // well as one tagged `rain`.
      const words = [work.title, ownerOf(work)?.displayName, ...names].join(' ').toLowerCase();
      if (wanted && work.placeId !== place?.place_id) return false;
      return fits(work) && words.includes(text.toLowerCase());
    });
    const body = html`<h1>搜索</h1><form action="/search"><input type="search" name="q" value="${text}"
placeholder="作品、作者或 Tag" aria-label="搜索"></form>
${grid(newest(found), text ? `没有找到“${text}”，换个关键字试试。` : '没有找到匹配的作品。')}`;
    return sitePage(call, '搜索', body);
  };

  const artwork: Handler = (call) => {
    const work = works.get(call.params.id ?? '', call.userId);
    const owner = ownerOf(work);
    // A work that was taken down gets the same answer as one without an owner, whoever asks.
    if (!owner || work.state === 'taken_down') throw notFound('作品不存在或已删除。');
    // Comes after the check, so a missing page leaves no trace. Guests have no id and are not
    // recorded; for members this feeds the history page.
    if (call.userId) works.do(work, 'views', call.userId);
    const { width, height, id } = work.picture;
    const picture = pictureUrl(id, 'high');
    const place = placeFor(desk.context.store, work.placeId, call.userId);
    // Asks as reader 0, not as the present one, so the owner sees the same list here as a guest.
    // The work itself is left out by identity, which relies on both calls giving the same object.
    const others = works.madeBy(owner.id, 0).filter((one) => one !== work);
    // The app comes here for what it lacks itself: the page must not pass for the work's own.
    const body = html`${isInApp(call) && html`<p class="lead">前置相机、分享海报、生成动作引导和新建地点还没有开放。</p>`}
<img class="picture" src="${picture}" width="${width}" height="${height}"
alt="${work.title}"><h1>${work.title}</h1>${who(owner)}
<p class="note">${work.likes.length} 个赞${place && html` · <a href="/search?place=${place.place_id}">${place.name}</a>`}</p>
${
  isInApp(call) &&
  appButtons(work, picture, [
    ['view_image', '看大图'],
    ['share', '分享'],
    ['save_image', '保存'],
  ])
}
${others.length > 0 && html`<h2>${owner.displayName}的其他作品</h2>${grid(newest(others), '')}`}`;
    return sitePage(call, work.title, body);
  };

  const original: Handler = (call) => {
    // Looks the work up together with the user's id, as originals are meant for their owner.
    const work = works.own(call.params.id ?? '', call.userId);
    const { id, hasOriginal } = work.picture;
    // Size and address must switch together: without an original, both describe the `high`
    // picture, so the size in the text matches what is downloaded. The preview uses `high` in
    // either case.
    const { width, height } = hasOriginal ? work.picture : shownSize(work.picture, 'high');
    const picture = pictureUrl(id, hasOriginal ? 'file' : 'high');
    const body = html`<h1>${work.title}</h1><img class="picture" src="${pictureUrl(id, 'high')}" width="${width}"
height="${height}" alt=""><p class="lead">${hasOriginal ? '无损原图' : '没有保存无损原图，可以下载展示图'}：${width} × ${height}</p>
${
  isInApp(call)
    ? appButtons(work, picture, [['save_image', '保存到手机']])
    : html`<a class="button" href="${picture}" download="${work.id}">下载</a>`
}`;
    return sitePage(call, '下载原图', body);
  };

  const profile: Handler = (call) => {
    // Serves two routes: `/profile/:id` gives an id, and `/profile` has none and falls back to the
    // signed-in user.
    const account = desk.book.find(Number(call.params.id ?? call.userId));
    // Banned accounts look the same as accounts that do not exist.
    if (!account || account.banned) throw notFound('用户不存在。');
    const counts = `${follows.followersOf(account.id).length} 粉丝 · ${follows.followedBy(account.id).length} 关注`;
    // The reader's id goes along, so the list can depend on who is looking.
    const made = newest(works.madeBy(account.id, call.userId));
    const body = html`${who(account)}${account.bio && html`<p class="lead">${account.bio}</p>`}
<p class="note">${counts} · <a href="/u/${account.handle}">创作者卡片</a></p>${grid(made, '还没有公开的作品。')}`;
    return sitePage(call, account.displayName, body);
  };

  const manage = forMembers((call) => {
    const made = newest(works.madeBy(call.userId, call.userId));
    // The script listens on the whole document, so any other form on this page would also be sent
    // in the background and followed by a reload.
    const body = html`<h1>管理作品</h1><p class="lead">${made.length} 张</p>
${managedGrid(made, '还没有作品。')}${inPlace}`;
    return sitePage(call, '管理作品', body);
  });

  const home: Handler = (call) =>
    sitePage(
      call,
      '首页',
      html`<h1>找到下一场创作的灵感</h1>${grid(newest(works.published), '还没有作品。')}`,
    );

  const ranking: Handler = (call) => {
    // A mode from the address is passed on as it is; one that is not among the boards leaves no
    // label in bold.
    const mode = call.query.get('mode') ?? 'likes_new_work';
    // Keeps the order that `rank` gives; sorting by date, as the other grids do, would undo the
    // ranking.
    const ranked = rank(shelf, mode).map(({ work }) => work);
    const links = boards.map(([key, label]) =>
      key === mode ? html`<b>${label}</b> ` : html`<a href="/ranking?mode=${key}">${label}</a> `,
    );
    const body = html`<h1>排行榜</h1><p class="lead">${links}</p>${grid(ranked, '暂时还没有作品。')}`;
    return sitePage(call, '排行榜', body);
  };

  /** A page with a list that belongs to the signed-in user. */
  const own = (title: string, ifEmpty: string, list: (userId: number) => readonly Work[]) =>
    forMembers((call) => sitePage(call, title, html`<h1>${title}</h1>${grid(list(call.userId), ifEmpty)}`));
  // Orders by when the member liked or viewed the work, not by when it was made, so the latest
  // deed comes first.
  const done = (kind: DeedKind) => (userId: number) =>
    works
      .doneBy(userId, kind)
      .sort((a, b) => b.at - a.at)
      .map(({ work }) => work);

  // `/profile` shows the managing page if the query has `manage`, with whatever value, and the
  // member's profile otherwise. Either way a sign-in is needed.
  return [
    openGet('/', home),
    openGet('/search', search),
    openGet('/ranking', asPage(ranking)),
    openGet('/artwork/:id', asPage(artwork)),
    openGet('/original-archive/:id', forMembers(original)),
    openGet('/profile', (call) => (call.query.has('manage') ? manage(call) : forMembers(profile)(call))),
    openPost(
      '/profile',
      forMembers(({ body, userId }) => {
        // The lookup by id and user comes first, so that `remove` receives a work found as this
        // user's own.
        works.remove(works.own(trimmed(body.id), userId));
        // Brings browsers without the script back to the managing page; with it, `fetch` follows
        // the redirect and the page reloads itself.
        return redirect(managePath);
      }),
    ),
    openGet('/profile/:id', asPage(profile)),
    openGet(
      '/following',
      own('关注', '还没有关注的人。关注后，他们的新作品会出现在这里。', (userId) =>
        newest(works.published.filter(({ ownerId }) => follows.isFollowing(userId, ownerId))),
      ),
    ),
    openGet('/favorites', own('收藏', '还没有收藏。', done('favorites'))),
    openGet('/history', own('浏览记录', '还没有浏览记录。', done('views'))),
    openGet(
      '/library',
      own('私人图库', '还没有图片。', (userId) => newest(library.of(userId))),
    ),
  ];
};
