/*
 * Shows and saves what an account allows to be done with its pictures, along with its upload
 * defaults. The consent routes each set a single preference, while the upload settings save
 * several at once and also record that the prompts were seen. Both work on the same preferences
 * object, so a choice made in one place shows in the other. Each save answers with the state as it
 * is afterwards.
 */
import { badRequest, get, type Json, post, type Route } from '../core/area.ts';
import { type Account, type Watermark, watermarks } from './account.ts';
import type { AccountDesk } from './desk.ts';
import { trainingTexts } from './sign-up.ts';

const locationTexts = {
  photo_location_label: '上传时读取照片位置',
  photo_location_hint: '用来自动填写拍摄地点；照片里的位置信息不会公开。',
};

const consentsOf = ({ preferences }: Account): Json => ({
  training_granted: preferences.training,
  overseas_visible: true,
  overseas_granted: preferences.overseas,
  photo_location_visible: true,
  photo_location_granted: preferences.photoLocation,
  texts: {
    ...trainingTexts,
    overseas_label: '向海外用户展示我的作品',
    overseas_hint: '开启后，你的公开作品会存到境外服务器，海外用户也能看到。',
    ...locationTexts,
  },
});

/**
 * The names are the same ones that saveUploadSettings reads from a request, so the app can send
 * the object back as it came.
 */
const fourSettings = ({ preferences }: Account) => ({
  photo_location: preferences.photoLocation,
  training: preferences.training,
  shooting_params_public: preferences.shootingParamsPublic,
  watermark: preferences.watermark,
});

function uploadSettingsOf(account: Account): Json {
  const { uploadPromptSeen, locationPromptSeen, photoLocation } = account.preferences;
  // The two prompts never fall together: the one about location waits until the upload prompt was
  // seen, and is skipped if reading the location is already on.
  return {
    settings: fourSettings(account),
    dialog_initial: fourSettings(account),
    photo_location_visible: true,
    first_prompt_needed: !uploadPromptSeen,
    location_prompt_needed: uploadPromptSeen && !locationPromptSeen && !photoLocation,
    // Switches that the privacy settings have too are called the same in both.
    texts: {
      ...trainingTexts,
      location_label: locationTexts.photo_location_label,
      location_hint: locationTexts.photo_location_hint,
      location_link: '隐私设置',
    },
  };
}

function saveUploadSettings({ preferences }: Account, body: Json): void {
  const isWatermark = (value: unknown): value is Watermark => watermarks.some((one) => one === value);
  // The default applies only to a missing value; null goes on to the check and is refused.
  const { watermark = preferences.watermark } = body;
  // Has to come before the first assignment, so that a refused request changes none of the
  // settings.
  if (!isWatermark(watermark)) throw badRequest('没有这种水印。');
  // A missing switch, or one that isn't a boolean, keeps its present value, so a request may carry
  // just some of them.
  const on = (key: string, now: boolean) => (typeof body[key] === 'boolean' ? body[key] : now);
  preferences.watermark = watermark;
  preferences.photoLocation = on('photo_location', preferences.photoLocation);
  preferences.training = on('training', preferences.training);
  preferences.shootingParamsPublic = on('shooting_params_public', preferences.shootingParamsPublic);
  // Saving from the settings page leaves the prompts due; any other source, or none, marks both as
  // seen.
  if (body.source !== 'settings')
    Object.assign(preferences, { uploadPromptSeen: true, locationPromptSeen: true });
}

type Consent = 'training' | 'overseas' | 'photoLocation';

/** What users allow the service to do with their pictures; the upload settings show the same choices. */
export const consentRoutes = (desk: AccountDesk): Route[] => {
  const saving = (path: string, consent: Consent) =>
    post(path, (call) => {
      // Unlike the upload settings, a value of another type is refused here, as the request has
      // nothing else to save.
      if (typeof call.body.granted !== 'boolean') throw badRequest('设置的值不正确。');
      const account = desk.of(call);
      account.preferences[consent] = call.body.granted;
      return consentsOf(account);
    });
  return [
    get('/api/account/consents', (call) => consentsOf(desk.of(call))),
    saving('/api/account/training-consent', 'training'),
    saving('/api/account/overseas-consent', 'overseas'),
    saving('/api/account/photo-location-consent', 'photoLocation'),
    get('/api/account/upload-settings', (call) => uploadSettingsOf(desk.of(call))),
    post('/api/account/upload-settings', (call) => {
      const account = desk.of(call);
      saveUploadSettings(account, call.body);
      return uploadSettingsOf(account);
    }),
  ];
};
