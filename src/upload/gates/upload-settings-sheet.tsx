/*
 * Draws the questions about an upload's settings in a bottom sheet and resolves with the answers.
 * The sheet works on its own copy of the settings, which starts from the account's initial values
 * and changes with each toggle. Nothing is stored here: the confirm button closes the sheet with
 * the copy, the close button closes it without a value. The texts come from the preferences,
 * looked up by key.
 */
import { useState } from 'preact/hooks';
import {
  type UploadPreferences,
  type UploadSettings,
  uploadText,
  type Watermark,
} from '../../account/settings/upload-preferences.ts';
import { FilledButton, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { WatermarkModeChoice } from '../../ui/inputs/choices.tsx';
import { RoundCheckBox } from '../../ui/inputs/switches.tsx';
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { SheetBody, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { icons } from '../../ui/look/icons.tsx';
import css from './upload-settings-sheet.module.css';

interface UploadSettingsSheetProps {
  readonly preferences: UploadPreferences;
  /** Asks only about the photos' places; the rest was answered before. */
  readonly locationOnly: boolean;
}

/** Asks what an upload may do with the photos. `undefined` when the user closes it. */
export const showUploadSettingsSheet = (props: UploadSettingsSheetProps) =>
  showStyledBottomSheet<UploadSettings>((close) => <UploadSettingsSheet {...props} onClose={close} />, {
    testId: 'first-upload-sheet',
  });

/**
 * `onClose` gets the whole choice on confirming, including values whose questions were not shown.
 * With `locationOnly` these are still the ones from `dialogInitial`, so the caller has to pick out
 * what it sends.
 */
export function UploadSettingsSheet(
  props: UploadSettingsSheetProps & { readonly onClose: (choice?: UploadSettings) => void },
) {
  const { preferences, locationOnly, onClose } = props;
  const { photoLocationVisible, dialogInitial } = preferences;
  // If the question about places is hidden, its value starts as false. With
  // `dialogInitial.photoLocation` true and `photoLocationVisible` false, the result has
  // `photoLocation: false`, so nobody agrees to something they were not shown.
  const [choice, setChoice] = useState<UploadSettings>({
    ...dialogInitial,
    photoLocation: photoLocationVisible && dialogInitial.photoLocation,
  });
  const text = (key: string) => uploadText(preferences, key);
  // Builds on the choice of the current render. Fields that belong together have to go into one
  // call, since a second call from the same render would start from the old choice and drop the
  // first change.
  const change = (settings: Partial<UploadSettings>) => setChoice({ ...choice, ...settings });
  // Each mode has its text under a key made from its name: 'id' gets the one for 'watermark_id'.
  const labels = new Map(['none', 'nickname', 'id'].map((mode) => [mode, text(`watermark_${mode}`)]));
  return (
    <SheetBody
      footer={
        <FilledButton label={text('confirm')} testId="first-upload-confirm" onTap={() => onClose(choice)} />
      }
    >
      <div class={css.head}>
        <h2 class={css.title} id={useLayerTitleId()} data-testid="first-upload-title">
          {text(locationOnly ? 'location_title' : 'title')}
        </h2>
        <TopIconButton
          icon={icons.close}
          label={text('close')}
          testId="first-upload-close"
          onTap={() => onClose()}
        />
      </div>
      {photoLocationVisible && (
        <ToggleRow
          label={text('location_label')}
          hint={text('location_hint')}
          isOn={choice.photoLocation}
          onChange={(photoLocation) => change({ photoLocation })}
          testId="first-upload-location"
        />
      )}
      {!locationOnly && (
        <>
          <ToggleRow
            label={text('training_label')}
            hint={text('training_hint')}
            isOn={choice.training}
            onChange={(training) => change({ training })}
            testId="first-upload-training"
          />
          <ToggleRow
            label={text('shooting_public_label')}
            hint={text('shooting_public_hint')}
            isOn={choice.shootingParamsPublic}
            onChange={(shootingParamsPublic) => change({ shootingParamsPublic })}
            testId="first-upload-shooting"
          />
          <p class={css.watermark}>{text('watermark_label')}</p>
          <WatermarkModeChoice
            value={choice.watermark}
            labels={labels}
            onSelect={(watermark) => change({ watermark: watermark as Watermark })}
            keyPrefix="first-upload-wm"
            fillWidth
          />
          <p class={css.hint}>{text('watermark_hint')}</p>
        </>
      )}
    </SheetBody>
  );
}

interface ToggleRowProps {
  readonly label: string;
  readonly hint: string;
  readonly isOn: boolean;
  readonly onChange: (isOn: boolean) => void;
  readonly testId: string;
}

/**
 * The label encloses the words and the check box, so a tap on the words works the check box too.
 * An empty hint leaves no element behind.
 */
function ToggleRow({ label, hint, isOn, onChange, testId }: ToggleRowProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the check box is a button, which a label may name.
    <label class={css.row} data-testid={testId}>
      <span class={css.words}>
        <span class={css.label}>{label}</span>
        {hint && <span class={css.hint}>{hint}</span>}
      </span>
      <RoundCheckBox checked={isOn} label={label} onChange={onChange} />
    </label>
  );
}
