/*
 * Draws the general settings, which are language, photo folder and low-data mode, and the display
 * settings, which are character avatars, the tag picker mode and a way to the navigation bar view.
 * Low-data mode and the photo folder go through the app's own state, while language and display
 * choices are saved through the page state. Controls that depend on a loaded record stay without a
 * handler until it arrives, and the language box and mode tabs also lose theirs while their save
 * runs.
 */
import { useAppScope } from '../../../app-scope.ts';
import { useLoadedState } from '../../../state/use-screen-state.ts';
import { ToggleSwitch } from '../../../ui/inputs/switches.tsx';
import { LanguageBox, SettingsRow, TagPickerModeTabs } from '../../../ui/pages/settings-rows.tsx';
import { PhotoFolderState } from '../photo-folder-state.ts';
import { languageNames, showLanguageSheet } from './language-sheet.tsx';
import { type SettingsViewProps, SwitchSetting } from './view-parts.tsx';

export function GeneralView({ page }: SettingsViewProps) {
  const { deps, lowDataMode, setLowDataMode } = useAppScope();
  const folder = useLoadedState(() => new PhotoFolderState(deps.photoLibrary));
  // Undefined until the language is known: the box is then blank and cannot be tapped. A code with
  // no name in the map, such as 'fr', is shown as 中文.
  const code = page.languageCode.value;
  // A save needs a choice that differs from the current one. With 'ja' current, choosing 'ja' or
  // cancelling does nothing, and choosing 'en' saves 'en' if the page is still shown.
  const pickLanguage = async (current: string) => {
    const chosen = await showLanguageSheet(current);
    if (chosen !== undefined && chosen !== current && page.isShown) await page.saveLanguage(chosen);
  };
  // The change is noted only after the guarded call has finished.
  const setLowData = async (isOn: boolean) => {
    await page.runGuarded(() => setLowDataMode(isOn));
    page.noteChange();
  };
  return (
    <>
      <SettingsRow
        title="语言"
        trailing={
          <LanguageBox
            label={code === undefined ? '' : (languageNames.get(code) ?? '中文')}
            onTap={
              code === undefined || page.running.value.has('lang') ? undefined : () => void pickLanguage(code)
            }
          />
        }
      />
      {deps.photoLibrary.canChoose && (
        <SettingsRow
          title="从指定文件夹选图"
          testId="set-photo-folder"
          trailing={<ToggleSwitch value={folder.isChosen.value} onChange={(isOn) => void folder.use(isOn)} />}
        />
      )}
      <SettingsRow
        title="省流量"
        noDivider
        testId="set-lowdata"
        trailing={<ToggleSwitch value={lowDataMode.value} onChange={(isOn) => void setLowData(isOn)} />}
      />
    </>
  );
}

export function DisplayView({ page }: SettingsViewProps) {
  const settings = page.profileSettings.value;
  const running = page.running.value;
  // Until the settings load, the tabs show 'initials' but take no taps, so this fallback cannot be
  // saved by accident.
  const mode = settings?.tagPickerMode ?? 'initials';
  // The first argument must equal the saveKey of the switch below, which looks it up among the
  // running saves to show the chosen value and to block further taps.
  const saveAvatars = (isOn: boolean) =>
    void page.saveSettings('character_avatars', { character_avatars: isOn }, isOn);
  const saveMode = (chosen: string) => {
    // Tapping the mode already in force sends nothing. While a save runs, the tabs show the value
    // kept under the same key instead of this one.
    if (chosen !== mode) void page.saveSettings('tag_picker_mode', { tag_picker_mode: chosen }, chosen);
  };
  return (
    <>
      <SwitchSetting
        page={page}
        title="显示角色头像"
        value={settings?.characterAvatars ?? true}
        saveKey="character_avatars"
        onChange={settings && saveAvatars}
        testId="set-character-avatars"
      />
      <SettingsRow
        title="Tag 较多时"
        testId="set-tag-picker"
        trailing={
          <TagPickerModeTabs
            value={(running.get('tag_picker_mode') as string | undefined) ?? mode}
            onSelect={settings && !running.has('tag_picker_mode') ? saveMode : undefined}
          />
        }
      />
      <SettingsRow title="导航栏" chevron testId="settings-tab-nav" onTap={() => page.openView('nav')} />
    </>
  );
}
