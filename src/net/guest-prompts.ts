import { asJsonMap, type JsonObject } from '../values/json.ts';

export const guestActions = [
  'favorite',
  'like',
  'follow',
  'queue',
  'upload',
  'report',
  'following',
  'mini_apps',
  'notifications',
  'page',
] as const;

/** What a guest wanted to do when the app asked to sign in. */
export type GuestAction = (typeof guestActions)[number];

/** The texts of the sheet that asks a guest to sign in. */
export interface GuestPrompts {
  readonly loginLabel: string;
  readonly laterLabel: string;
  readonly messages: Readonly<Record<GuestAction, string>>;
}

export function parseGuestPrompts(reply: JsonObject): GuestPrompts {
  const sheet = asJsonMap(reply.sheet);
  const actions = asJsonMap(reply.actions);
  const textOr = (value: unknown, fallback: string) =>
    typeof value === 'string' && value.trim() ? value : fallback;
  const messages = guestActions.map((action) => [action, textOr(actions[action], '使用该功能需要先登录')]);
  return {
    loginLabel: textOr(sheet.login, '登录 / 注册'),
    laterLabel: textOr(sheet.later, '暂不登录'),
    messages: Object.fromEntries(messages) as Record<GuestAction, string>,
  };
}
