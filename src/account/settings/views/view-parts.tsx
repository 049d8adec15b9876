import { ToggleSwitch } from '../../../ui/inputs/switches.tsx';
import { NoticeBanner } from '../../../ui/layers/messages.tsx';
import { SettingsRow } from '../../../ui/pages/settings-rows.tsx';
import type { SettingsPageState } from '../settings-page-state.ts';
import css from './views.module.css';

export interface SettingsViewProps {
  readonly page: SettingsPageState;
}

interface SwitchSettingProps extends SettingsViewProps {
  readonly title: string;
  readonly value: boolean;
  /** Names the save, which runs once at a time. */
  readonly saveKey: string;
  /** Without it the switch only shows, as before its record has loaded. */
  readonly onChange?: (value: boolean) => void;
  /** What on and off mean, in words beside the switch. */
  readonly texts?: readonly [on: string, off: string];
  readonly noDivider?: boolean;
  readonly testId: string;
}

/** A setting that is on or off. While it is being saved it shows what was chosen. */
export function SwitchSetting(props: SwitchSettingProps) {
  const { page, value, saveKey, onChange, texts, ...row } = props;
  const running = page.running.value;
  const isSaving = running.has(saveKey);
  const shown = isSaving ? running.get(saveKey) === true : value;
  return (
    <SettingsRow
      {...row}
      value={onChange && texts?.[shown ? 0 : 1]}
      strongValue
      trailing={<ToggleSwitch value={shown} onChange={isSaving ? undefined : onChange} />}
    />
  );
}

/** What the row above means, within the same card. */
export function RowNotice({ text }: { text: string | undefined }) {
  if (!text) return null;
  return (
    <div class={css.notice}>
      <NoticeBanner message={text} />
    </div>
  );
}
