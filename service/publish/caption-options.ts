/*
 * Holds the choices for generated post texts and checks what a request picks from them. The name
 * tables serve both sides: they are turned into lists to offer, and `readOption` accepts just
 * their keys. `readFocus` does the same for the emphasis levels, with `evenFocus` filling the
 * gaps.
 */
import { badRequest, type Json } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';

export type PlatformKey = 'xiaohongshu' | 'bilibili' | 'douyin';
export type StyleKey = 'casual' | 'literary' | 'lively' | 'plain';
export type Aspect = 'role' | 'scene' | 'pose' | 'look';
/**
 * Levels run from 0 to 2, which the type can't say; `readFocus` checks it.
 */
export type Focus = Readonly<Record<Aspect, number>>;

export const platformNames: Readonly<Record<PlatformKey, string>> = {
  xiaohongshu: '小红书',
  bilibili: 'B 站',
  douyin: '抖音',
};

export const styleNames: Readonly<Record<StyleKey, string>> = {
  casual: '日常',
  literary: '文艺',
  lively: '活泼',
  plain: '简洁',
};

export const captionLimits = { max_images: 9, note_max: 100 };

const listed = (names: Readonly<Record<string, string>>): Json[] =>
  Object.entries(names).map(([key, name]) => ({ key, name }));

export const captionOptions = {
  limits: captionLimits,
  platforms: listed(platformNames),
  styles: listed(styleNames),
};

/** Reads one of the option keys; refuses any other value. */
export function readOption<Key extends string>(names: Readonly<Record<Key, string>>, value: unknown): Key {
  // `hasOwn` rather than `in`, since `in` would also accept inherited names such as `toString`.
  if (typeof value !== 'string' || !Object.hasOwn(names, value)) throw badRequest('选项不正确，请重新选择。');
  return value as Key;
}

const aspectNames: Readonly<Record<Aspect, string>> = {
  role: '角色',
  scene: '场景',
  pose: '动作',
  look: '画面',
};
/**
 * Serves as the default, as a preset and as the fallback for missing aspects, so a change here
 * changes all three.
 */
export const evenFocus: Focus = { role: 1, scene: 1, pose: 1, look: 1 };

/** What a text by the AI can emphasise, and how much. */
export const focusOptions = {
  aspects: Object.entries(aspectNames).map(([code, label]) => ({ code, label })),
  levels: ['不提', '带过', '重点'].map((label, value) => ({ value, label })),
  presets: [
    { code: 'even', label: '均衡', focus: evenFocus },
    { code: 'role', label: '突出角色', focus: { role: 2, scene: 1, pose: 1, look: 0 } },
    { code: 'mood', label: '突出氛围', focus: { role: 1, scene: 2, pose: 0, look: 2 } },
  ],
  default: evenFocus,
};

/** Missing aspects get the default level. */
export function readFocus(value: unknown): Focus {
  const given = (value ?? {}) as Json;
  const levelOf = (aspect: Aspect) => {
    // `??` keeps a given 0. `{ role: 2, look: 0 }` becomes role 2, scene 1, pose 1, look 0.
    const level = wholeOf(given[aspect] ?? evenFocus[aspect]);
    if (level === undefined || level < 0 || level > 2) throw badRequest('侧重不正确，请重新选择。');
    return level;
  };
  // Built anew from the four aspects, so other keys in the request are dropped.
  return { role: levelOf('role'), scene: levelOf('scene'), pose: levelOf('pose'), look: levelOf('look') };
}
