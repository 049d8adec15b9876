/*
 * Carries out what a web page asks of the app by posting a message. The parser turns the text into
 * a known action with checked fields, and the switch hands that to the controller, the page, its
 * owner or one of the helpers below. Viewing, sharing and saving need the `viewer` feature;
 * without it the user gets a placeholder or a message.
 */
import { shareLink } from '../../artwork/share-link.ts';
import { PictureSaving } from '../../images/picture-saving.tsx';
import { savedImageFileName } from '../../images/saved-image-name.ts';
import type { SaveResult } from '../../platform/dependencies.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { AppController } from '../app-controller.ts';
import { isUnder } from '../navigation/links.ts';
import type { ShellWebPage, WebPageOwner } from '../navigation/shell-web-page.ts';
import { type BridgeMessage, decodeImageDataUrl, parseBridgeMessage } from './bridge-message.ts';

interface BridgeContext {
  readonly controller: AppController;
  readonly owner: WebPageOwner;
  readonly page: Pick<ShellWebPage, 'reload'>;
}

/** Does what a page asks of the app. */
export async function runBridgeMessage(text: string, context: BridgeContext): Promise<void> {
  const { controller, owner, page } = context;
  const message = parseBridgeMessage(text, controller.api.hosts);
  if (!message) return;
  const { action, id: workId, link } = message;
  const hasViewer = controller.isNativeFeatureOn('viewer');
  switch (action) {
    case 'logout':
      await controller.logout();
      break;
    case 'pullRefresh':
      page.reload();
      break;
    // The owner gets only path and query, so the link's host and fragment fall away.
    case 'upload':
      // The page may name any address with it: only one below "/upload" counts.
      owner.open(link && isUnder(link.pathname, '/upload') ? link.pathname + link.search : '/upload');
      break;
    case 'scan':
      owner.scan();
      break;
    case 'viewImage':
      // The parser drops a `viewImage` without an id, so testing `workId` here mainly narrows its
      // type.
      if (hasViewer && workId) owner.viewImage(workId);
      else owner.showPlaceholder({ feature: action, workId, link });
      break;
    case 'share':
      if (hasViewer) await share(message, controller);
      else owner.showPlaceholder({ feature: action, workId, link });
      break;
    case 'saveImage':
      if (hasViewer) await saveImage(message, controller);
      else showSnackMessage('保存功能即将上线。');
      break;
    case 'download':
      await download(link, controller);
      break;
  }
}

async function download(link: URL | undefined, { deps }: AppController): Promise<void> {
  const domain = deps.service.primary.host;
  if (link) await deps.openExternalUrl(link);
  else showSnackMessage(`这个文件暂时不能在 App 里保存，可以在浏览器打开 ${domain} 下载。`);
}

async function share({ id, link }: BridgeMessage, controller: AppController): Promise<void> {
  // The page's own link goes first; with only the id 42, `/artwork/42` is shared.
  if (link || id) await shareLink(controller, link?.href ?? `/artwork/${id}`);
  else showSnackMessage('这个页面暂时不能分享。');
}

/**
 * The key type covers each result but 'saved', so a new member of `SaveResult` won't compile until
 * it has its words here.
 */
const failures: Readonly<Record<Exclude<SaveResult, 'saved'>, string>> = {
  denied: '没有存储权限，无法保存。可以在系统设置里允许后再试。',
  failed: '保存失败，请稍后重试。',
};

async function saveImage({ id = '', dataUrl }: BridgeMessage, { deps }: AppController): Promise<void> {
  // A missing picture and one that can't be decoded both give undefined, and so the same message.
  const image = decodeImageDataUrl(dataUrl);
  if (!image) {
    showSnackMessage('图片格式不对，保存失败。');
    return;
  }
  const { bytes, mime } = image;
  const saving = new PictureSaving(deps.systemServices);
  const result = await saving.add({ bytes, name: savedImageFileName(id, mime), type: mime });
  // `finish` may give no words, and then nothing is shown, not even after a failure. Its words are
  // used for a success only.
  const words = await saving.finish();
  if (words) showSnackMessage(result === 'saved' ? words.done + words.place : failures[result]);
}
