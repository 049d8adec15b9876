/*
 * Draws who may see the favorites, the clearing of the browsing history, and the consents the user
 * has given. Favorites belong to the profile settings, whereas consents come from a separate
 * record of grants with texts of their own, so the two parts can load at different times. The
 * training consent has a row from the start; the overseas and photo-location rows appear only when
 * the grants mark them visible.
 */
import { showConfirmDialog } from '../../../ui/layers/dialogs.tsx';
import { SettingsActionButton, SettingsRow } from '../../../ui/pages/settings-rows.tsx';
import type { ConsentKind } from '../consent-kinds.ts';
import { RowNotice, type SettingsViewProps, SwitchSetting } from './view-parts.tsx';

/**
 * On comes first, as SwitchSetting takes index 0 for on and 1 for off.
 */
const onOrOff = ['已开启', '已关闭'] as const;

export function PrivacyView({ page }: SettingsViewProps) {
  const settings = page.profileSettings.value;
  const grants = page.privacyGrants.value;
  // True means private, which is why the first text of this switch is "only me". Until the
  // settings load it shows private and cannot be changed.
  const saveFavorites = (isPrivate: boolean) =>
    void page.saveSettings('favorites_private', { favorites_private: isPrivate }, isPrivate);
  // While the history is being cleared the button has no handler, so a second tap cannot start
  // another round.
  const isClearing = page.running.value.has('history');
  const clearHistory = async () => {
    const isMeant = await showConfirmDialog({
      title: '清空浏览历史',
      message: '清空全部浏览历史？清空后无法恢复。',
      confirmLabel: '清空',
    });
    // Clearing cannot be undone, so it needs both an explicit yes and a page that is still shown.
    if (isMeant && page.isShown) await page.clearHistory();
  };
  return (
    <>
      <SwitchSetting
        page={page}
        title="收藏"
        value={settings?.favoritesPrivate ?? true}
        saveKey="favorites_private"
        onChange={settings && saveFavorites}
        texts={['仅自己', '所有人可见']}
        testId="set-favorites-private"
      />
      <SettingsRow
        title="浏览历史"
        trailing={
          <SettingsActionButton
            label="清空历史"
            testId="set-history-clear"
            onTap={isClearing ? undefined : () => void clearHistory()}
          />
        }
      />
      <SettingsRow title="公开关注列表" comingSoon />
      <Consent page={page} kind="training" value={grants?.trainingGranted} />
      {grants?.overseasVisible && <Consent page={page} kind="overseas" value={grants.overseasGranted} />}
      {grants?.photoLocationVisible && (
        <Consent page={page} kind="photo-location" value={grants.photoLocationGranted} />
      )}
    </>
  );
}

interface ConsentProps extends SettingsViewProps {
  readonly kind: ConsentKind;
  /**
   * Undefined until the grants load. The switch then shows off but takes no taps, which keeps "not
   * known yet" apart from a refusal.
   */
  readonly value: boolean | undefined;
}

/** A consent in the service's own words, with what it means below it. */
function Consent({ page, kind, value }: ConsentProps) {
  const texts = page.consentTexts.value;
  // Text keys use underscores: 'photo-location' becomes photo_location, giving
  // photo_location_label and photo_location_hint. A string pattern replaces only the first hyphen,
  // so a kind with two would need more.
  const name = kind.replace('-', '_');
  const save = (granted: boolean) => void page.setConsent(kind, granted);
  return (
    <>
      <SwitchSetting
        page={page}
        title={texts[`${name}_label`] ?? ''}
        value={value ?? false}
        saveKey={kind}
        onChange={value === undefined ? undefined : save}
        texts={onOrOff}
        noDivider
        testId={`set-${kind}`}
      />
      <RowNotice text={texts[`${name}_hint`]} />
    </>
  );
}
