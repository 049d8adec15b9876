/*
 * Serves what a client needs before anyone has signed in: the switches and version limits, the
 * Android package and the texts that invite a guest to register. The bootstrap reply and the
 * download route both read the one release handed to the area. Without a release the minimum stays
 * at its floor, the latest version is the app's own and no package is announced.
 */
import { createHash } from 'node:crypto';
import { appVersion } from '../src/net/app-version.ts';
import { serviceAddress } from './core/address.ts';
import { type AppRelease, type CreateArea, notFound, openGet, RawReply } from './core/area.ts';
import { nothingToForget } from './core/leavers.ts';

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

/**
 * Both the announced address and the download route are built from this, so they cannot drift
 * apart.
 */
const packagePath = '/app/download/android';

/**
 * Size and checksum are taken from the file's bytes. The fields in announced are spread last, so
 * they replace computed ones of the same name.
 */
function announce({ version, file, announced }: AppRelease) {
  if (!file) return undefined;
  return {
    version,
    url: `${serviceAddress}${packagePath}/tavlo-${version}.apk`,
    sha256: createHash('sha256').update(file).digest('hex'),
    size: file.length,
    released_at: '2026-05-01',
    notes: '更新了策划单和创作者卡片。',
    ...announced,
  };
}

/** What the app asks for before anything else. */
export const createShell: CreateArea = ({ switches, release }) => ({
  forget: nothingToForget,
  routes: [
    openGet('/api/app/v1/bootstrap', () => ({
      features: switches,
      min_version: release?.isRequired ? release.version : '1.00.00',
      latest_version: release?.version ?? appVersion,
      package: release && announce(release),
      download_url: `${serviceAddress}/app/download`,
      // Pictures lie on the service's own hosts.
      media_origins: [],
    })),
    openGet(`${packagePath}/:name`, () => {
      // The name in the path is not looked at: whichever one is asked for, the current release is
      // sent.
      if (!release?.file) throw notFound();
      const type = 'application/vnd.android.package-archive';
      const length = String(release.file.length);
      return new RawReply(200, { 'content-type': type, 'content-length': length }, release.file);
    }),
    openGet('/api/app/v1/guest/prompts', () => guestPrompts),
  ],
});
