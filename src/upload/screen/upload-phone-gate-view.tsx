/*
 * Asks the user to bind a phone number, or to replace one that is bound but not accepted, and
 * leaves the binding to `screen.bindPhone`.
 */
import { FilledButton } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import type { BatchUploadState } from './batch-upload-state.ts';
import css from './upload-complete-view.module.css';

/** Shown to users without a bound phone number, who may not publish. */
export function UploadPhoneGateView({ screen }: { readonly screen: BatchUploadState }) {
  // While `phoneGate` holds nothing, the defaults treat the user as having no number.
  const { isPhoneVerified = false, maskedPhone = '' } = screen.setup.phoneGate.value ?? {};
  // Names the number only if it is verified and its masked form is known. Otherwise the general
  // text appears, whatever the button offers.
  const message =
    isPhoneVerified && maskedPhone
      ? `当前绑定的号码 ${maskedPhone} 不能用于在本站发布，请换绑中国大陆手机号。`
      : '按照网络实名要求，发布作品前需要先绑定手机号。';
  return (
    <MiniAppPageBody>
      <div class={css.view}>
        <PathIcon commands={icons.phone} size={56} strokeWidth={1.4} />
        <h2 class={css.title}>上传前需要绑定手机号</h2>
        <p class={css.summary}>{message}</p>
        <FilledButton
          label={isPhoneVerified ? '更换手机号' : '绑定手机号'}
          testId="upload-bind-phone"
          onTap={() => void screen.bindPhone()}
        />
      </div>
    </MiniAppPageBody>
  );
}
