import type { AppScope } from '../app-scope.ts';
import { copyTextWithSnack, showSnackMessage } from '../ui/layers/messages.tsx';

/** Hands a page's link to another app. Where the phone has no way to do that, it can be copied. */
export async function shareLink({ api, deps }: Pick<AppScope, 'api' | 'deps'>, path: string): Promise<void> {
  const link = api.hosts.canonicalSiteUrl(path);
  if (await deps.systemServices.shareText(link)) return;
  const copy = () => void copyTextWithSnack(deps.clipboard, link, '链接已复制');
  const action = { label: '复制', testId: 'copy-link', onTap: copy };
  showSnackMessage(`打不开系统分享，可以复制链接：${link}`, { action });
}
