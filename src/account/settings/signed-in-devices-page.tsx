/*
 * Lists the devices on which the account is signed in and lets the user sign out the others one by
 * one. SignedInDevicesState loads the list and does the signing out; the page reads its signals,
 * and each row calls back into it after a confirmation. The list, its loading and the failures are
 * therefore held in one place, and a row keeps no state of its own.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { SheetParagraph } from '../../ui/layers/sheets.tsx';
import { PathIcon } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { FeaturePage, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { SettingsGroup } from '../../ui/pages/settings-rows.tsx';
import type { SignedInDevice } from './security-records.ts';
import { formatRelativeTime } from './service-times.ts';
import css from './signed-in-devices-page.module.css';
import { SignedInDevicesState } from './signed-in-devices-state.ts';

export function SignedInDevicesPage({ onClose }: { onClose: () => void }) {
  const app = useAppScope();
  const state = useFollowingState(() => new SignedInDevicesState(app));
  // No list, an empty list and a filled one are three different cases. Without a list the loading
  // view stands in its place and offers to load again; an empty list is a real answer and gets a
  // sentence. A failed sign-out is reported above the list, which stays visible.
  const devices = state.reply.value;
  return (
    <FeaturePage title="登录设备" onBack={onClose} quiet testId="devices-page">
      <MiniAppPageBody>
        <div class={css.list}>
          <InlineMessageBox message={state.errorText.value} testId="devices-error" />
          {!devices && (
            <div data-testid={state.loadError.value && 'devices-error'}>
              <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
            </div>
          )}
          {devices?.length === 0 && <SheetParagraph text="当前没有记录到登录设备。" />}
          {devices && devices.length > 0 && (
            <SettingsGroup>
              {devices.map((device) => (
                <DeviceRow key={device.id} device={device} state={state} now={app.deps.clock.now()} />
              ))}
            </SettingsGroup>
          )}
        </div>
      </MiniAppPageBody>
    </FeaturePage>
  );
}

const phone = ['r:7,3,10,18,2', 'p:M11 18h2'];
const tablet = ['r:4,3,16,18,2', 'p:M11 18h2'];
const screen = ['r:3,4,18,12,2', 'p:M8 20h8M12 16v4'];

interface DeviceRowProps {
  readonly device: SignedInDevice;
  readonly state: SignedInDevicesState;
  readonly now: number;
}

function DeviceRow({ device, state, now }: DeviceRowProps) {
  const { displayName, id, isAdmin, isCurrent, lastSeenAt, location, type } = device;
  // Either part may be missing. Filtering before joining keeps the dot out when just one is left:
  // a place without a time reads as the place alone.
  const details = [location, formatRelativeTime(lastSeenAt, now)].filter(Boolean).join(' · ');
  const signOut = async () => {
    const isMeant = await showConfirmDialog({
      title: '退出这台设备',
      message: `让「${displayName}」上的登录退出？`,
      confirmLabel: '退出',
      confirmTestId: 'device-kick-confirm',
    });
    // The page may have been left while the dialog was open, so a yes that comes after that signs
    // nothing out.
    if (isMeant && state.isShown) await state.signOutDevice(device);
  };
  // A type other than phone or tablet gets the screen icon. The device in use is marked and has no
  // button, so it cannot be signed out from here. While another one is being signed out its button
  // loses its handler, which stops a second tap, and the remaining rows stay usable.
  return (
    <div class={css.device} data-testid={`device-${id}`}>
      <PathIcon commands={type === 'phone' ? phone : type === 'tablet' ? tablet : screen} />
      <div class={css.texts}>
        <p class={css.name}>
          {displayName}
          {isAdmin && '（后台）'}
        </p>
        {details && <p class={css.details}>{details}</p>}
      </div>
      {isCurrent ? (
        <b class={css.current}>本机</b>
      ) : (
        <span class={css.action}>
          <TextLinkButton
            label="退出"
            size={14}
            weight={800}
            testId={`device-kick-${id}`}
            onTap={state.leaving.value.includes(id) ? undefined : () => void signOut()}
          />
        </span>
      )}
    </div>
  );
}
