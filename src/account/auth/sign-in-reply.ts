import type { SignInResult } from '../../app-scope.ts';
import type { ApiClient } from '../../net/api-client.ts';
import type { ApiError } from '../../net/api-error.ts';
import { signInDeviceFields } from '../../net/app-version.ts';
import { validateInAppPath } from '../../net/in-app-path.ts';
import { parseSessionTokens } from '../../net/session-tokens.ts';
import { asJsonMap, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { emailAddressOf, phoneNumberOf } from './typed-addresses.ts';

/** Starts the session with the tokens of the reply, and reads who has signed in. */
export async function readSignInReply(api: ApiClient, reply: JsonObject): Promise<SignInResult> {
  await api.tokens.startSession(parseSessionTokens(reply, api.clock.now()));
  const user = asJsonMap(reply.user);
  const next = typeof reply.next_url === 'string' ? reply.next_url : '/';
  const account = {
    uid: Math.trunc(Number(user.user_id)),
    displayName: textOrEmpty(user.display_name),
    handle: textOrEmpty(user.username),
  };
  return {
    account: typeof user.user_id === 'number' ? account : undefined,
    nextPath: validateInAppPath(next) ?? '/',
  };
}

/** What one signs in with: a phone number with its country code, or an e-mail address, which takes none. */
export function accountFields(typed: string, dialCode: string): JsonObject {
  const email = emailAddressOf(typed);
  if (email.includes('@')) return { email };
  return { email: phoneNumberOf(typed, dialCode), ...(dialCode && { dial_code: dialCode }) };
}

/** Phone number or e-mail address with the password as typed. */
export async function passwordLogin(
  api: ApiClient,
  account: string,
  dialCode: string,
  password: string,
  signal?: AbortSignal,
): Promise<SignInResult> {
  const body = { ...accountFields(account, dialCode), password, ...signInDeviceFields };
  return readSignInReply(api, await api.sendJson('POST', '/api/app/v1/auth/login', { body, signal }));
}

/** This version is too old: the app's update page takes over, and no message is shown. */
export function handleUpdateRequiredError(
  app: { requireUpdate: (downloadUrl: string) => void },
  error: ApiError,
): boolean {
  if (error.status !== 426 && error.code !== 'app_update_required') return false;
  app.requireUpdate(textOrEmpty(error.details.download_url));
  return true;
}
