/*
 * Puts the app's message views on one page to be looked at: four buttons call up passing messages
 * on a tap, and below them notices, inline errors and a permission banner stand open, the first
 * two with a short and a long text.
 */
import { ActionPillButton, ChipWrap } from '../inputs/buttons.tsx';
import {
  copyTextWithSnack,
  InlineMessageBox,
  NoticeBanner,
  PermissionBanner,
  showSnackMessage,
  withPermissionBanner,
} from '../layers/messages.tsx';
import { longText, States } from './sample.tsx';

export const title = 'Messages';

/**
 * Spread as props into the banner below, so its keys must stay that component's prop names.
 */
const permission = {
  title: '相机权限使用说明',
  text: '用于拍照后上传作品、头像或灯位图。拍摄的照片只在你确认后才会上传。',
};
/**
 * Its write resolves to false rather than throwing, so the copy button gets a refusal without
 * touching the real clipboard.
 */
const refusing = { writeText: async () => false };
/**
 * The work handed over is just a wait of 2.5 seconds; no permission is really requested here.
 */
const askForPermission = () =>
  withPermissionBanner(
    permission.title,
    permission.text,
    () => new Promise((done) => setTimeout(done, 2500)),
  );

export default function Messages() {
  return (
    <States>
      <ChipWrap>
        <ActionPillButton compact label="Snack" onTap={() => showSnackMessage('已保存')} />
        <ActionPillButton compact label="Long snack" onTap={() => showSnackMessage(longText)} />
        <ActionPillButton compact label="Copy refused" onTap={() => copyTextWithSnack(refusing, 'x')} />
        <ActionPillButton compact label="Permission" onTap={askForPermission} />
      </ChipWrap>
      <NoticeBanner message="提示文字。" />
      <NoticeBanner message={longText} />
      <InlineMessageBox message="密码不正确" />
      <InlineMessageBox message={longText} />
      <PermissionBanner {...permission} />
    </States>
  );
}
