/*
 * Draws the settings page and takes its forms for cities and avatar. Both forms answer with a
 * redirect back to the settings, so reloading the page afterwards does not send the form again.
 * Settings need a signed-in member, whereas the steps in `appSteps` are open to anyone and share
 * one page that points to the app. The city fields get their names from `slots`, which drawing and
 * saving both go through, so the two stay in step.
 */
import { activeRegions, mostCities, saveActiveRegions } from '../accounts/active-regions.ts';
import type { AccountDesk } from '../accounts/desk.ts';
import { saveAvatar } from '../accounts/settings.ts';
import { citiesByProvince } from '../catalog/regions.ts';
import { type Handler, openGet, openPost, type Route, redirect } from '../core/area.ts';
import { html, type Markup } from './markup.ts';
import { forMembers, rows, sitePage } from './site-page.ts';

/** Steps that only the app has a form for. */
const appSteps = {
  '/register': '注册',
  '/register/profile': '完善资料',
  '/recover': '找回密码',
  '/appeal': '申诉',
  '/account/phone': '绑定手机号',
  '/account/email': '绑定邮箱',
  '/account/consent': '协议更新',
  '/account/deletion': '注销账号',
  '/account/moderation': '我的举报与申诉',
};

/** The fields for an account's cities, the main one first. */
const slots = Array.from({ length: mostCities }, (_, index) => `city${index + 1}`);

/**
 * Draws one select per slot, whether or not the account has a city for it. With two codes and
 * three slots, the third select falls back to the empty code.
 */
const drawRegions = (codes: readonly string[]): Markup[] =>
  slots.map((slot, index) => {
    // The empty choice has the code `''`, which equals the fallback for a slot without a city, so
    // that choice is then the selected one.
    const option = (code: string, name: string) =>
      html`<option value="${code}"${code === (codes[index] ?? '') && html` selected`}>${name}</option>`;
    const groups = citiesByProvince().map(
      ({ name, cities }) =>
        html`<optgroup label="${name}">${cities.map((city) => option(city.code, city.name))}</optgroup>`,
    );
    return html`<select name="${slot}" aria-label="地区 ${index + 1}">${option('', '不选')}${groups}</select>`;
  });

export const accountPages = (desk: AccountDesk): Route[] => {
  const settings: Handler = (call) => {
    // The account is looked up on each request, so the page shows what the forms have just saved.
    const account = desk.of(call);
    const body = html`<h1>设置</h1>
${rows([
  ['昵称', '', account.displayName],
  ['识别码', '', `@${account.handle}`],
  ['手机号', '/account/phone', account.phone ? '已绑定' : '未绑定'],
  ['邮箱', '/account/email', account.email ? '已绑定' : '未绑定'],
  ['我的举报与申诉', '/account/moderation'],
  ['用户协议', '/user-agreement'],
  ['隐私政策', '/user-agreement/privacy'],
])}
<h2 id="regions">地区</h2>
<p class="note">第一个是账号所在地区。30 天内还能修改 ${activeRegions(account, desk.now).edits_left} 次。</p>
<form method="post" action="/settings">${drawRegions(account.regions)}<button>保存地区</button></form>
<h2>头像</h2>
<form method="post" action="/settings/avatar" enctype="multipart/form-data">
<input type="file" name="avatar" accept="image/png,image/jpeg,image/webp" aria-label="选择头像" required>
<button>更换头像</button></form>
<form method="post" action="/logout"><button class="plain">退出登录</button></form>`;
    return sitePage(call, '设置', body);
  };

  // Takes the title first and returns the handler, so that a single function serves each path in
  // `appSteps`.
  const inApp =
    (title: string): Handler =>
    (call) => {
      const body = html`<h1>${title}</h1><p class="lead">请在 Tavlo App 里完成这一步。</p>
<a class="button" href="/">回到首页</a>`;
      return sitePage(call, title, body);
    };

  return [
    openGet('/settings', forMembers(settings)),
    openPost(
      '/settings',
      forMembers((call) => {
        const account = desk.of(call);
        // Reads the fields in slot order, which keeps the main city first. Slots left empty are
        // dropped and later ones move up: `A`, empty, `B` is saved as `A`, `B`.
        const codes = slots.map((slot) => call.body[slot]).filter((code) => code !== '');
        // The form has no field for whether regions are public, so the present value is passed
        // along unchanged.
        saveActiveRegions(account, { codes, public: account.regionsPublic }, desk.now);
        return redirect('/settings#regions');
      }),
    ),
    openPost(
      '/settings/avatar',
      forMembers(async (call) => {
        // Waits for the picture to be stored, so the page after the redirect can show it and a
        // failure does not end in a redirect.
        await saveAvatar(desk, call);
        return redirect('/settings');
      }),
    ),
    ...Object.entries(appSteps).map(([path, title]) => openGet(path, inApp(title))),
  ];
};
