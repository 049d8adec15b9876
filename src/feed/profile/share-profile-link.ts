import type { AppScope } from '../../app-scope.ts';
import { copyTextWithSnack } from '../../ui/layers/messages.tsx';

/** Shares the link of the user's page with another app. If that fails, it copies the link. */
export async function shareProfileLink({ api, deps }: Pick<AppScope, 'api' | 'deps'>, userId: number) {
  const link = api.hosts.canonicalSiteUrl(`/profile/${String(userId).padStart(10, '0')}`);
  if (await deps.systemServices.shareText(link)) return;
  await copyTextWithSnack(deps.clipboard, link, '主页链接已复制');
}
