/*
 * Lets a signed-in user read and change the settings of the account, from the bio and
 * notifications to the avatar, the nickname and the language. A change of settings is a set of
 * keys, each handled by its own entry in a table. These entries work on a copy of the account,
 * which is written back only when all have succeeded. The other routes change the account
 * directly, once the input has passed its checks.
 */
import { readFile } from 'node:fs/promises';
import { pictureSuffix } from '../../src/images/picture-kind.ts';
import { badRequest, type Call, get, type Json, patch, post, type Route } from '../core/area.ts';
import { openAddress, typeOfPicture, withdrawFile, withoutTraces } from '../core/picture-files.ts';
import { isLonger, trimmed } from '../core/values.ts';
import type { Account } from './account.ts';
import type { AccountDesk } from './desk.ts';
import { readGender, readIdentities, readNickname } from './setup.ts';

/**
 * Only these kinds are saved and reported. One that the user has never set counts as on, except
 * those that the service can't send.
 */
const notificationKinds = ['engagement', 'follows', 'announcements', 'weather_alerts', 'weather_morning'];
/** The local service sends no notices about the weather. */
const missingKinds = ['weather_alerts', 'weather_morning'];
/**
 * Matched exactly: "en" is accepted, "en-US" is refused.
 */
const languages = ['zh', 'ja', 'en', 'ko'];
/**
 * Compared with the size of the file before it is read into memory.
 */
const mostAvatarBytes = 10 * 1024 * 1024;
/** The app sends a small square. */
const mostAvatarPixels = 16_000_000;

/**
 * The kinds that are never sent show as off whatever is stored. A gender not yet chosen, stored as
 * empty text, goes out as null.
 */
const settingsOf = ({ preferences, gender, bio, identities }: Account): Json => ({
  settings: {
    notifications: Object.fromEntries(
      notificationKinds.map((kind) => [
        kind,
        !missingKinds.includes(kind) && (preferences.notifications[kind] ?? true),
      ]),
    ),
    gender: gender || null,
    bio,
    identities,
    favorites_private: preferences.favoritesPrivate,
    tag_picker_mode: preferences.tagPickerMode,
    character_avatars: preferences.characterAvatars,
  },
});

/**
 * Nothing is converted: 1 or "true" is refused like any other value that is not a boolean.
 */
const asSwitch = (value: unknown): boolean => {
  if (typeof value !== 'boolean') throw badRequest('设置的值不正确。');
  return value;
};

/** How each key of a change is saved. */
const savers: Record<string, (account: Account, value: unknown) => void> = {
  // Spaces at the ends don't count, and exactly 80 characters still pass.
  bio: (account, value) => {
    const bio = trimmed(value);
    if (isLonger(bio, 80)) throw badRequest('简介最多 80 个字符。');
    account.bio = bio;
  },
  gender: (account, value) => {
    account.gender = readGender(value);
  },
  identities: (account, value) => {
    account.identities = readIdentities(value);
  },
  favorites_private: ({ preferences }, value) => {
    preferences.favoritesPrivate = asSwitch(value);
  },
  character_avatars: ({ preferences }, value) => {
    preferences.characterAvatars = asSwitch(value);
  },
  tag_picker_mode: ({ preferences }, value) => {
    if (value !== 'initials' && value !== 'search') throw badRequest('设置的值不正确。');
    preferences.tagPickerMode = value;
  },
  // Kinds left out of the change keep their value, and unknown ones are skipped. Weather kinds may
  // be sent as off, so the app can return the whole list it was given, but turning one on is
  // refused.
  notifications: ({ preferences }, value) => {
    for (const [kind, on] of Object.entries(value ?? {})) {
      if (on === true && missingKinds.includes(kind)) throw badRequest('本地服务不发天气提醒，无法打开。');
      if (notificationKinds.includes(kind)) preferences.notifications[kind] = asSwitch(on);
    }
  },
};

const avatarKinds = ['jpg', 'png', 'webp'];

/** Takes the picture of a form as the caller's avatar. */
export async function saveAvatar(desk: AccountDesk, call: Call): Promise<Json> {
  const file = call.files.find((one) => one.field === 'avatar');
  if (file && file.size > mostAvatarBytes) throw badRequest('头像不能超过 10 MB。');
  // The kind is judged by the content of the file, not by its name. Without a file it stays
  // undefined and meets the same refusal as a wrong kind.
  const kind = file && pictureSuffix(await readFile(file.path));
  if (!kind || !avatarKinds.includes(kind)) throw badRequest('请选择 JPG、PNG 或 WebP 图片。');
  // A picture that compresses well can be small in bytes and still huge once unpacked, so pixels
  // have a limit of their own: 4000 × 4000 just passes.
  if ((await typeOfPicture(file)).pixels > mostAvatarPixels)
    throw badRequest('头像太大，不能超过 1600 万像素。');
  const { bytes, ending } = await withoutTraces(file);
  // Nothing is awaited from here on, so no other upload can change the avatar between reading the
  // former address and replacing it.
  const account = desk.of(call);
  const { store } = desk.context;
  const former = account.avatarUrl;
  account.avatarUrl = openAddress(store.keepBytes(bytes, ending));
  // Comes last, so that a failure to keep the new picture leaves the old avatar in place.
  withdrawFile(store, former);
  return { avatar_url: account.avatarUrl, review_pending: false };
}

export const settingsRoutes = (desk: AccountDesk): Route[] => [
  get('/api/user/settings', (call) => settingsOf(desk.of(call))),

  patch('/api/user/settings', (call) => {
    const account = desk.of(call);
    // Keys without a saver are dropped silently. Looking at own keys alone keeps inherited names
    // such as "constructor" from counting as settings.
    const changes = Object.entries(call.body).filter(([key]) => Object.hasOwn(savers, key));
    if (changes.length === 0) throw badRequest('没有可以保存的设置。');
    // Savers write into nested preferences and may throw half-way. With the copy, a good bio sent
    // with a wrong gender saves neither.
    const changed = structuredClone(account);
    for (const [key, value] of changes) savers[key]?.(changed, value);
    // The account stays the same object for whoever holds it, but its preferences are now the
    // object from the copy.
    Object.assign(account, changed);
    return settingsOf(account);
  }),

  patch('/api/app/v1/settings/profile', (call) => {
    const account = desk.of(call);
    account.displayName = readNickname(call.body.display_name);
    desk.works.renewMarks(account);
    return {};
  }),

  post('/api/app/v1/settings/avatar', (call) => saveAvatar(desk, call)),

  get('/api/user/appearance', (call) => ({ appearance: { lang: desk.of(call).preferences.language } })),

  post('/api/user/appearance', (call) => {
    const lang = trimmed(call.body.lang);
    if (!languages.includes(lang)) throw badRequest('不支持这个语言。');
    desk.of(call).preferences.language = lang;
    return { appearance: { lang } };
  }),

  post('/api/user/history/clear', (call) => {
    // Views are kept with the works, so clearing the history goes through all of them and takes
    // back this user's.
    for (const work of desk.works.all) desk.works.undo(work, 'views', call.userId);
    return {};
  }),
];
