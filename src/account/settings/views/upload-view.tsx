/*
 * Draws the upload settings: the watermark, whether shooting parameters are public, and, where the
 * service shows it, a link to the photo-location switch in the privacy view. Labels go through
 * uploadText, so the rows have words even before the preferences load, though their controls take
 * no input until then. Saves go through the page state, whose running entries decide what is shown
 * meanwhile.
 */
import { WatermarkModeChoice } from '../../../ui/inputs/choices.tsx';
import { SettingsRow } from '../../../ui/pages/settings-rows.tsx';
import { uploadText, type Watermark } from '../upload-preferences.ts';
import { RowNotice, type SettingsViewProps, SwitchSetting } from './view-parts.tsx';

export function UploadView({ page }: SettingsViewProps) {
  const preferences = page.uploadPreferences.value;
  const running = page.running.value;
  const text = (key: string) => uploadText(preferences, key);
  const watermark = preferences?.settings.watermark ?? 'none';
  // Maps each mode to its label, for example 'id' to the text under watermark_id. Built on each
  // draw, so labels from the service replace the built-in ones once loaded.
  const labels = new Map(['none', 'nickname', 'id'].map((mode) => [mode, text(`watermark_${mode}`)]));
  const saveWatermark = (mode: string) => {
    // Choosing the mode in force saves nothing. During a save the control shows the running value
    // and has no handler.
    if (mode !== watermark) void page.saveUploadSetting({ watermark: mode as Watermark });
  };
  // Sends one field; its name is also the saveKey by which the switch finds its running save.
  const savePublic = (shootingParamsPublic: boolean) => void page.saveUploadSetting({ shootingParamsPublic });
  return (
    <>
      <SettingsRow
        title={text('watermark_label')}
        testId="set-upload-watermark"
        trailing={
          <WatermarkModeChoice
            value={(running.get('watermark') as string | undefined) ?? watermark}
            labels={labels}
            onSelect={preferences && !running.has('watermark') ? saveWatermark : undefined}
            keyPrefix="set-upload-wm"
          />
        }
      />
      <SwitchSetting
        page={page}
        title={text('shooting_public_label')}
        value={preferences?.settings.shootingParamsPublic ?? false}
        saveKey="shootingParamsPublic"
        onChange={preferences && savePublic}
        noDivider
        testId="set-upload-shooting-public"
      />
      <RowNotice text={text('shooting_public_hint')} />
      {preferences?.photoLocationVisible && (
        <SettingsRow
          title={text('location_label')}
          value={text('location_link')}
          chevron
          testId="set-upload-location-link"
          onTap={() => page.openView('privacy')}
        />
      )}
    </>
  );
}
