import { appVersion } from '../src/net/app-version.ts';
import { serviceAddress } from './core/address.ts';
import { type CreateArea, openGet } from './core/area.ts';

/** What a guest reads when something needs an account. */
const guestPrompts = {
  sheet: { login: '登录 / 注册', later: '暂不登录' },
  actions: {
    favorite: '登录后可以收藏喜欢的作品',
    like: '登录后可以给作品点赞',
    follow: '登录后可以关注创作者',
    queue: '登录后可以把作品加入例图队列',
    upload: '登录后可以上传作品',
    report: '登录后可以举报',
    following: '登录后可以看到关注的人的新作品',
    mini_apps: '登录后可以使用排单表、例图队列等工具',
    notifications: '登录后可以查看通知',
    page: '这个页面需要先登录',
  },
};

/** What the app asks for before anything else. */
export const createShell: CreateArea = ({ switches }) => ({
  routes: [
    openGet('/api/app/v1/bootstrap', () => ({
      features: switches,
      min_version: '1.00.00',
      latest_version: appVersion,
      download_url: `${serviceAddress}/app/download`,
      // Pictures lie on the service's own hosts.
      media_origins: [],
    })),
    openGet('/api/app/v1/guest/prompts', () => guestPrompts),
  ],
});
