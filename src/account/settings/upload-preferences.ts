/*
 * Turns the service's reply about uploads into a typed, read-only record and supplies the words
 * for the controls that show it. The settings in the reply and the starting values of its dialog
 * go through the same parser, so both get the same shape and the same fallbacks. The texts travel
 * inside the record; uploadText looks them up later and falls back to the built-in words key by
 * key.
 */
import { asJsonMap, type JsonObject } from '../../values/json.ts';
import { parseTexts } from './profile-settings.ts';

/**
 * The same strings end the text keys, as in watermark_nickname, so a new mode needs a label below
 * and a branch in the parser.
 */
export type Watermark = 'none' | 'nickname' | 'id';

export interface UploadSettings {
  readonly photoLocation: boolean;
  readonly training: boolean;
  readonly shootingParamsPublic: boolean;
  readonly watermark: Watermark;
}

type Texts = Readonly<Record<string, string>>;

/** The account's settings for uploads, and what is still to be asked before one. */
export interface UploadPreferences {
  readonly firstPromptNeeded: boolean;
  readonly locationPromptNeeded: boolean;
  readonly photoLocationVisible: boolean;
  readonly settings: UploadSettings;
  /** What the question before the first upload starts with. */
  readonly dialogInitial: UploadSettings;
  readonly texts: Texts;
}

/** `texts` are used when the reply has none. */
export const parseUploadPreferences = (reply: JsonObject, texts: Texts = {}): UploadPreferences => ({
  firstPromptNeeded: reply.first_prompt_needed === true,
  locationPromptNeeded: reply.location_prompt_needed === true,
  photoLocationVisible: reply.photo_location_visible === true,
  settings: parseUploadSettings(reply.settings),
  dialogInitial: parseUploadSettings(reply.dialog_initial),
  texts: typeof reply.texts === 'object' && reply.texts ? parseTexts(reply.texts) : texts,
});

/**
 * Only a literal true turns a flag on: a missing field, 1 or "true" all give false. For the
 * watermark, 'id' stays 'id', while an unknown word or no value becomes 'none'.
 */
function parseUploadSettings(value: unknown): UploadSettings {
  const { photo_location, training, shooting_params_public, watermark } = asJsonMap(value);
  return {
    photoLocation: photo_location === true,
    training: training === true,
    shootingParamsPublic: shooting_params_public === true,
    watermark: watermark === 'nickname' || watermark === 'id' ? watermark : 'none',
  };
}

/**
 * A key absent both here and in the service's texts shows as an empty string, so each key that a
 * view passes to uploadText belongs here.
 */
const builtInTexts: Texts = {
  title: '上传前，确认这几项设置',
  location_title: '新增一项上传设置',
  location_label: '拍摄地点自动录入',
  training_label: '允许用于改进自动选 Tag',
  training_hint: '你的图片和所选 Tag 只用于训练站内模型，让自动预选更准；不识别人脸。',
  shooting_public_label: '公开拍摄参数',
  shooting_public_hint: '显示焦距、光圈、快门等参数，方便搜到你的作品。',
  watermark_label: '水印',
  watermark_none: '不添加',
  watermark_nickname: '昵称',
  watermark_id: 'ID',
  watermark_hint: '可以在 设置 → 上传设置 里变更。',
  confirm: '确定',
  close: '关闭',
  section_title: '上传设置',
  location_link: '在 隐私设置 里开关',
  saved: '已保存',
};

/** The service's words for a control, else the app's own. */
export const uploadText = (preferences: UploadPreferences | undefined, key: string): string =>
  preferences?.texts[key] || builtInTexts[key] || '';
