/*
 * Puts the sheet's outcome into one request to the account's settings: a dismissal, or the values
 * chosen. Both kinds carry the same `source`, which tells the two forms of the question apart.
 */
import { SettingsApi } from '../../account/settings/settings-api.ts';
import type { UploadPreferences } from '../../account/settings/upload-preferences.ts';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { showUploadSettingsSheet } from './upload-settings-sheet.tsx';

/** Asks for the account's upload settings before the first upload. True once the answer is saved. */
export async function showUploadSettingsPrompt(
  { api }: Pick<AppScope, 'api'>,
  preferences: UploadPreferences,
  closed: AbortSignal,
): Promise<boolean> {
  const locationOnly = !preferences.firstPromptNeeded;
  const source = locationOnly ? 'location_prompt' : 'first_prompt';
  const settings = new SettingsApi(api);
  const choice = await showUploadSettingsSheet({ preferences, locationOnly });
  if (!choice) {
    // Not awaited, and a failure is swallowed: closing the sheet gives `false` at once, whether or
    // not the dismissal gets stored.
    settings.saveUploadSettings({ source, dismissed: true }).catch(() => {});
    return false;
  }
  const { photoLocation, ...others } = choice;
  try {
    // Sends only answers to questions that were shown. With `locationOnly`, the sheet's other
    // values are left out.
    await settings.saveUploadSettings({
      source,
      ...(preferences.photoLocationVisible && { photoLocation }),
      ...(!locationOnly && others),
    });
    return true;
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    if (!closed.aborted) showSnackMessage(error.message);
    return false;
  }
}
