/*
 * Tells a client the limits, labels and defaults it needs to offer uploads. The answer is put
 * together anew on each call from the user's preferences, the service's switches and constants of
 * the neighbouring modules. Taking `mostDrafts` from the module that refuses further drafts keeps
 * the announced limit equal to the enforced one. Nothing here checks an upload.
 */
import { tagAddRules } from '../catalog/new-tags.ts';
import type { Json } from '../core/area.ts';
import { mostPictureBytes } from '../core/picture-files.ts';
import type { UploadDesk } from './desk.ts';
import { mostDrafts } from './drafts.ts';
import { directTypes, ticketPath, tokenField } from './tickets.ts';
import { videoTool } from './video/video-routes.ts';

/** The rules for uploads. The user's upload settings are the defaults for new pictures. */
export function uploadConfig(desk: UploadDesk, userId: number): Json {
  // Preferences arrive in the account's terms and leave in the client's. A `watermark` of 'none'
  // gives default false with mode 1, 'id' gives true with mode 2, and another value gives true
  // with mode 1.
  const { watermark, training, shootingParamsPublic } = desk.accounts.get(userId).preferences;
  // `training_opt_out` is the reverse of the preference: a user who allows training gets default
  // false. The similarity tool is off only when its switch is exactly false, so a switch that was
  // never set counts as on.
  return {
    watermark_default: watermark !== 'none',
    watermark_on_mode: watermark === 'id' ? 2 : 1,
    training_opt_out: { default: !training },
    shooting_params_public: {
      default: shootingParamsPublic,
      label: '公开拍摄参数',
      hint: '包括相机、镜头、光圈、快门和感光度，不包括拍摄位置。',
    },
    type_default: '',
    drafts: { max_per_user: mostDrafts },
    files: { suffixes: ['jpg', 'jpeg', 'png', 'webp', 'tif', 'tiff'], max_bytes: mostPictureBytes },
    required_tags: [
      { name_zh: '场景', rule: 'leaf', confirm: false, nofill: false },
      { name_zh: '角色', rule: 'leaf', confirm: true, nofill: false },
      // The pose rarely stays the same from one picture to the next.
      { name_zh: '姿势', rule: 'leaf', confirm: false, nofill: true },
    ],
    tag_add: tagAddRules,
    original_archive: {
      enabled: true,
      label: '上传无损原图',
      hint: '原文件原样保存，你可以随时取回。',
      vip_url: '/billing/vip',
    },
    direct_upload: {
      enabled: true,
      ticket_url: ticketPath,
      content_types: directTypes,
      max_bytes: mostPictureBytes,
      token_field: tokenField,
      fallback_codes: [
        'direct_upload_disabled',
        'direct_upload_ticket_invalid',
        'direct_upload_object_missing',
        'direct_upload_object_mismatch',
        'direct_upload_unavailable',
      ],
    },
    tools: {
      drafts_resume: true,
      crop: true,
      trim_border: true,
      split_collage: true,
      video: videoTool(desk.context.switches),
      similarity: {
        enabled: desk.context.switches.similar_pictures !== false,
        batch_max: 100,
        poll_seconds: 1,
      },
      pose_analysis: { enabled: true, task: 'pose_analysis' },
      lighting: { enabled: true, suffixes: ['.jpg', '.jpeg', '.png', '.webp'] },
    },
  };
}
