import type { AccountDesk } from '../accounts/desk.ts';
import { saveAvatar } from '../accounts/settings.ts';
import { type Handler, openGet, openPost, type Route, redirect } from '../core/area.ts';
import { html } from './markup.ts';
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

export const accountPages = (desk: AccountDesk): Route[] => {
  const settings: Handler = (call) => {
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
<h2>头像</h2>
<form method="post" action="/settings/avatar" enctype="multipart/form-data">
<input type="file" name="avatar" accept="image/png,image/jpeg,image/webp" aria-label="选择头像" required>
<button>更换头像</button></form>
<form method="post" action="/logout"><button class="plain">退出登录</button></form>`;
    return sitePage(call, '设置', body);
  };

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
      '/settings/avatar',
      forMembers(async (call) => {
        await saveAvatar(desk, call);
        return redirect('/settings');
      }),
    ),
    ...Object.entries(appSteps).map(([path, title]) => openGet(path, inApp(title))),
  ];
};
