/*
 * Lists the profile fields with their present values and opens an editor page for each. Values
 * come from several signals that load independently, namely the name, the handle, the regions and
 * the settings record, and a row other than the avatar or nickname can be tapped only once its own
 * source has arrived. The editors read that source again without subscribing and hand the new
 * value to a save method of the page state. The avatar is the exception: it is replaced in place,
 * without an editor page pushed from here.
 */
import { useAppScope } from '../../../app-scope.ts';
import { pushPage } from '../../../ui/layers/layers.tsx';
import { SettingsRow } from '../../../ui/pages/settings-rows.tsx';
import { AccountAvatar } from '../../avatar/account-avatar.tsx';
import { changeAvatar } from '../../avatar/change-avatar.ts';
import { GenderEditorPage, IdentityEditorPage } from '../../editors/choice-editor-pages.tsx';
import { HandleEditorPage } from '../../editors/handle-editor-page.tsx';
import { genderLabels, identitiesText } from '../../editors/profile-choices.ts';
import { RegionEditorPage } from '../../editors/region-editor-page.tsx';
import { activeRegionsText } from '../../editors/regions.ts';
import { TextFieldEditorPage } from '../../editors/text-editor-page.tsx';
import type { SettingsPageState } from '../settings-page-state.ts';
import type { SettingsViewProps } from './view-parts.tsx';

export function ProfileView({ page }: SettingsViewProps) {
  const app = useAppScope();
  const account = app.account.value;
  const settings = page.profileSettings.value;
  const handle = page.handleStatus.value;
  const regions = page.regionSettings.value;
  // Set while a replacement runs under the 'avatar' key, and shown as the busy mark on that row.
  const isChangingAvatar = page.running.value.has('avatar');
  // Runs under one key, so the avatar row shares the page's record of running saves. The second
  // argument is undefined, as there is no chosen value to show meanwhile.
  const replaceAvatar = () =>
    page.saveOnce('avatar', undefined, async () => {
      // The page's closed state goes along with the request. A change is noted only when
      // changeAvatar reports one, so a false result leaves the page as it was.
      if (await changeAvatar(app, page.closed)) page.noteChange(true);
    });
  /** A field of the settings record; one without a value says so. */
  const field = (text: string | undefined, none: string) => ({
    value: settings && (text || none),
    placeholderValue: !text,
    strongValue: true,
    chevron: true,
  });
  return (
    <>
      <SettingsRow
        title="头像"
        trailing={<AccountAvatar size={44} account={account} />}
        chevron
        busy={isChangingAvatar}
        testId="set-avatar"
        onTap={() => void replaceAvatar()}
      />
      <SettingsRow
        title="昵称"
        value={page.displayName.value}
        strongValue
        chevron
        testId="set-nickname"
        onTap={() => editNickname(page)}
      />
      <SettingsRow
        title="识别码"
        value={handle && `@${handle.handle}`}
        strongValue
        chevron
        testId="set-handle"
        onTap={handle && (() => editHandle(page))}
      />
      <SettingsRow
        title="简介"
        {...field(settings?.bio, '未填写')}
        testId="set-bio"
        onTap={settings && (() => editBio(page))}
      />
      <SettingsRow
        title="性别"
        {...field(genderLabels.get(settings?.gender ?? ''), '未设置')}
        testId="set-gender"
        onTap={settings && (() => editGender(page))}
      />
      <SettingsRow
        title="身份"
        {...field(identitiesText(settings?.identities ?? []), '未设置')}
        testId="set-identities"
        onTap={settings && (() => editIdentities(page))}
      />
      <SettingsRow
        title="活动城市"
        value={regions && activeRegionsText(regions)}
        placeholderValue={!regions?.regions.length}
        strongValue
        chevron
        testId="set-regions"
        onTap={regions && (() => editRegions(page))}
      />
      <SettingsRow title="主页封面" value="最近的作品" comingSoon noDivider />
    </>
  );
}

/**
 * Can open at any time, since its row does not wait for a record. The name is read inside the
 * drawing function, with peek, so the editor starts from the name held when it is drawn and does
 * not follow later changes.
 */
function editNickname(page: SettingsPageState): void {
  void pushPage(
    (close) => (
      <TextFieldEditorPage
        title="昵称"
        initial={page.displayName.peek()}
        maxLength={20}
        save={(name) => page.updateDisplayName(name)}
        onClose={() => close()}
        testId="edit-nickname"
      />
    ),
    { label: '昵称' },
  );
}

/**
 * Relies on the handle status being loaded: the row offers this only then, and a new caller must
 * make the same check. The status is read once, before the page is pushed, so the editor keeps it
 * while open.
 */
function editHandle(page: SettingsPageState): void {
  const status = page.handleStatus.peek()!;
  void pushPage(
    (close) => (
      <HandleEditorPage
        status={status}
        save={(handle) => page.changeHandle(handle)}
        onClose={() => close()}
      />
    ),
    { label: '识别码' },
  );
}

/**
 * Needs the loaded settings, as its row ensures. Unlike the nickname, an empty text is allowed
 * here, and it clears the bio: the row then shows the words for "not filled in". Only the bio is
 * sent, so the other profile fields are not part of the change.
 */
function editBio(page: SettingsPageState): void {
  const { bio } = page.profileSettings.peek()!;
  void pushPage(
    (close) => (
      <TextFieldEditorPage
        title="简介"
        initial={bio}
        maxLength={80}
        multiline
        allowEmpty
        save={(text) => page.updateProfile({ bio: text })}
        onClose={() => close()}
        testId="edit-bio"
      />
    ),
    { label: '简介' },
  );
}

/**
 * The settings must be loaded, since the assertion would otherwise let undefined through and the
 * destructuring would throw. The row guards this by having no handler before then.
 */
function editGender(page: SettingsPageState): void {
  const { gender } = page.profileSettings.peek()!;
  void pushPage(
    (close) => (
      <GenderEditorPage
        current={gender}
        save={(value) => page.updateProfile({ gender: value })}
        onClose={() => close()}
      />
    ),
    { label: '性别' },
  );
}

/**
 * Hands over the whole list of identities and saves the chosen list in its place, rather than
 * single additions or removals. Its row opens it only after the settings have loaded.
 */
function editIdentities(page: SettingsPageState): void {
  const { identities } = page.profileSettings.peek()!;
  void pushPage(
    (close) => (
      <IdentityEditorPage
        current={identities}
        save={(chosen) => page.updateProfile({ identities: chosen })}
        onClose={() => close()}
      />
    ),
    { label: '身份' },
  );
}

/**
 * Works on the region settings, which load apart from the profile record, so the row waits for
 * those instead. The regions and whether they are public are saved in one call, which keeps the
 * pair consistent.
 */
function editRegions(page: SettingsPageState): void {
  const settings = page.regionSettings.peek()!;
  void pushPage(
    (close) => (
      <RegionEditorPage
        settings={settings}
        save={(regions, isPublic) => page.saveRegions(regions, isPublic)}
        onClose={() => close()}
      />
    ),
    { label: '活动城市' },
  );
}
