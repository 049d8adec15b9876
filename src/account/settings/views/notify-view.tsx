/*
 * Draws one switch for each kind of notification from a table, each saved separately under its own
 * key, so one running save does not block the other switches.
 */
import { SettingsRow } from '../../../ui/pages/settings-rows.tsx';
import { type SettingsViewProps, SwitchSetting } from './view-parts.tsx';

/**
 * The first word is the field name in both the loaded settings and the saved change; 'follows'
 * saves under notify-follows and sends only that field.
 */
const notificationKinds = [
  ['engagement', '点赞和收藏'],
  ['follows', '新关注'],
  ['announcements', '公告'],
  ['weather_alerts', '拍摄日天气提醒'],
  ['weather_morning', '当天早上天气摘要'],
] as const;

export function NotifyView({ page }: SettingsViewProps) {
  const settings = page.profileSettings.value;
  return (
    <>
      {notificationKinds.map(([kind, title]) => {
        const key = `notify-${kind}`;
        const save = (isOn: boolean) =>
          void page.saveSettings(key, { notifications: { [kind]: isOn } }, isOn);
        return (
          <SwitchSetting
            key={kind}
            page={page}
            title={title}
            value={settings?.notifications[kind] ?? true}
            saveKey={key}
            onChange={settings && save}
            testId={`set-${key}`}
          />
        );
      })}
      <SettingsRow title="评论" comingSoon noDivider />
    </>
  );
}
