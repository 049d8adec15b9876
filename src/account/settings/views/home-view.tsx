/*
 * Draws the first settings screen: cards of rows that each open a view, then help and about, then
 * sign-out. The order of the rows comes from a table of groups, while titles and icons are looked
 * up by view name, so adding a view mostly means adding data. A tap either changes the view
 * through the page state, closes the settings with a route, or asks before signing out.
 */
import { useAppScope } from '../../../app-scope.ts';
import { appVersion } from '../../../net/app-version.ts';
import { type IconCommands, icons } from '../../../ui/look/icons.tsx';
import { SettingsGroup, SettingsNavRow } from '../../../ui/pages/settings-rows.tsx';
import { AccountAvatar } from '../../avatar/account-avatar.tsx';
import type { SettingsView } from '../settings-frame-state.ts';
import { confirmLogout } from './account-view.tsx';
import { languageNames } from './language-sheet.tsx';
import type { SettingsViewProps } from './view-parts.tsx';

/**
 * A full Record, so a view added to SettingsView does not compile until it has a title.
 */
export const settingsViewTitles: Readonly<Record<SettingsView, string>> = {
  profile: '个人资料',
  account: '账号与安全',
  pref: '通用设置',
  display: '显示设置',
  nav: '导航栏',
  notify: '通知设置',
  privacy: '隐私设置',
  upload: '上传设置',
  storage: '存储空间',
  about: '关于 Tavlo',
};

/**
 * Partial, unlike the titles: the navigation bar view has no row on this screen, as it is opened
 * from the display settings, and so needs no icon.
 */
const settingsIcons: Partial<Record<SettingsView, IconCommands>> = {
  profile: icons.person,
  account: ['p:M12 3 5 6v5c0 4.4 3 8.3 7 10 4-1.7 7-5.6 7-10V6Z', 'p:m9 12 2 2 4-4'],
  pref: icons.gear,
  display: ['r:3,4,18,13,2', 'p:M8 21h8M12 17v4'],
  notify: icons.bell,
  privacy: icons.lock,
  upload: icons.upload,
  storage: icons.trash,
  about: icons.info,
};

/**
 * Each inner list becomes one card, keyed by its first view; lists must not be empty or share a
 * first entry. The about view is absent because its card also holds the help row and is drawn by
 * hand.
 */
const groups: readonly (readonly SettingsView[])[] = [
  ['profile', 'account'],
  ['pref', 'display', 'notify', 'privacy', 'upload'],
  ['storage'],
];

export function HomeView({ page }: SettingsViewProps) {
  const app = useAppScope();
  const account = app.account.value;
  // Short text for the rows that have some. While the language is unknown the lookup uses an empty
  // code, finds no name, and the row shows no value.
  const values: Partial<Record<SettingsView, string>> = {
    pref: languageNames.get(page.languageCode.value ?? ''),
    about: `v${appVersion}`,
  };
  // The profile row alone gets the avatar; for the others the condition gives false, which draws
  // nothing.
  const tile = (view: SettingsView) => (
    <SettingsNavRow
      key={view}
      icon={settingsIcons[view]}
      title={settingsViewTitles[view]}
      value={values[view]}
      trailing={view === 'profile' && <AccountAvatar size={28} account={account} />}
      testId={`settings-tab-${view}`}
      onTap={() => page.openView(view)}
    />
  );
  return (
    <>
      {groups.map((views) => (
        <SettingsGroup key={views[0]}>{views.map(tile)}</SettingsGroup>
      ))}
      <SettingsGroup>
        <SettingsNavRow
          icon={icons.help}
          title="帮助与客服"
          testId="settings-help"
          onTap={() => page.closeWithRoute('/about')}
        />
        {tile('about')}
      </SettingsGroup>
      <SettingsGroup>
        <SettingsNavRow
          title="退出登录"
          centred
          testId="settings-logout"
          onTap={() => void confirmLogout(app)}
        />
      </SettingsGroup>
    </>
  );
}
