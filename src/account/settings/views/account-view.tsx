/*
 * Draws the rows for phone, email, password, devices, sign-out and account deletion, and runs what
 * each one starts. Contacts and devices come from signals of the page state, so the rows redraw
 * when these load or change. Rows that edit something push a page and wait for its result; those
 * that sign out ask for confirmation first. After each wait, code that goes on to use the page
 * state checks that the page is still shown.
 */
import { type AppScope, useAppScope } from '../../../app-scope.ts';
import { showConfirmDialog } from '../../../ui/layers/dialogs.tsx';
import { pushPage } from '../../../ui/layers/layers.tsx';
import { SettingsRow } from '../../../ui/pages/settings-rows.tsx';
import { AccountDeletionPage } from '../account-deletion-page.tsx';
import { ContactBindingPage } from '../contact-binding-page.tsx';
import { PasswordChangePage } from '../password-change-page.tsx';
import type { ContactEntry, ContactKind } from '../security-records.ts';
import { SignedInDevicesPage } from '../signed-in-devices-page.tsx';
import type { SettingsViewProps } from './view-parts.tsx';

/**
 * The drawing function that pushPage takes for a page that closes with a boolean, derived from
 * pushPage so that the two cannot drift apart.
 */
type AccountPage = Parameters<typeof pushPage<boolean>>[0];

export function AccountView({ page }: SettingsViewProps) {
  const app = useAppScope();
  const contacts = page.contactSettings.value;
  const devices = page.devices.value;
  // Waits until the pushed page closes. Only a true result marks a change: the contact and
  // password pages hand their result to close, whereas the devices page calls close without one
  // and so never reports a change here.
  const open = async (label: string, draw: AccountPage) => {
    const isChanged = await pushPage<boolean>(draw, { label });
    if (isChanged && page.isShown) page.noteChange();
  };
  /**
   * Not by `open`: a deletion request changes nothing that other pages show, and the service refuses to
   * reload them until it is withdrawn.
   */
  const openDeletion = () =>
    pushPage((close) => <AccountDeletionPage onClose={() => close()} />, { label: '注销账号' });
  // The kind tells the shared binding page which contact it handles, and the label names the
  // pushed page.
  const bind = (kind: ContactKind, label: string) =>
    open(label, (close) => <ContactBindingPage kind={kind} onClose={close} />);
  const signOutOthers = async () => {
    const isMeant = await showConfirmDialog({
      title: '退出其他所有设备',
      message: '除这台手机外，其他设备上的登录都会退出。',
      confirmLabel: '全部退出',
      confirmTestId: 'devices-out-confirm',
    });
    // The dialog may be answered after the settings page has gone, so both the answer and the page
    // are checked before anything is signed out.
    if (isMeant && page.isShown) await page.signOutOtherDevices();
  };
  return (
    <>
      <SettingsRow
        title="手机号"
        value={boundText(contacts?.phone)}
        strongValue
        chevron
        testId="set-phone"
        onTap={() => void bind('phone', '手机号')}
      />
      <SettingsRow
        title="邮箱"
        value={boundText(contacts?.email)}
        strongValue
        chevron
        testId="set-email"
        onTap={() => void bind('email', '邮箱')}
      />
      <SettingsRow
        title="密码"
        value="已设置"
        chevron
        testId="set-password"
        onTap={() => void open('修改密码', (close) => <PasswordChangePage onClose={close} />)}
      />
      <SettingsRow
        title="登录设备"
        value={devices?.length ? `${devices.length} 台` : ''}
        chevron
        testId="set-devices"
        onTap={() => void open('登录设备', (close) => <SignedInDevicesPage onClose={() => close()} />)}
      />
      <SettingsRow title="退出其他所有设备" testId="set-devices-out" onTap={() => void signOutOthers()} />
      <SettingsRow title="退出登录" testId="set-logout" onTap={() => void confirmLogout(app)} />
      <SettingsRow title="注销账号" danger chevron testId="set-deletion" onTap={() => void openDeletion()} />
    </>
  );
}

/**
 * Three outcomes: no text while the contacts are not loaded, the masked contact once it is
 * verified, and the words for "not bound" when an entry exists but is unverified.
 */
const boundText = (entry: ContactEntry | undefined) => entry && (entry.verified ? entry.masked : '未绑定');

/** The whole app goes to its sign-in page, and this page with it. */
export async function confirmLogout(app: Pick<AppScope, 'logout'>): Promise<void> {
  // Shared by the account view and the home view. It takes just the logout method, and needs no
  // check that a page is still shown, because it touches no page state after the answer.
  const isMeant = await showConfirmDialog({
    title: '退出登录',
    message: '退出后需要重新登录才能使用收藏、上传等功能。',
    confirmLabel: '退出',
    confirmTestId: 'settings-logout-confirm',
  });
  if (isMeant) await app.logout();
}
