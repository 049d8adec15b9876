import type { PrivacyGrants } from './profile-settings.ts';

interface Consent {
  readonly grant: keyof PrivacyGrants;
  /** What the user is told when it was given, and when it was taken back. */
  readonly saved: readonly [given: string, takenBack: string];
}

export const consentKinds = {
  training: {
    grant: 'trainingGranted',
    saved: ['已开启。', '已关闭：你的图片不再进入新的训练，已有的训练数据会在 30 日内移除。'],
  },
  overseas: { grant: 'overseasGranted', saved: ['已保存。', '已保存。'] },
  'photo-location': {
    grant: 'photoLocationGranted',
    saved: ['已开启。', '已关闭：上传时不再读取照片位置。'],
  },
} as const satisfies Record<string, Consent>;

export type ConsentKind = keyof typeof consentKinds;
