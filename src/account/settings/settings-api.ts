import type { AppScope } from '../../app-scope.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import { uploadMultipart } from '../../net/multipart-upload.ts';
import { parseSessionTokens } from '../../net/session-tokens.ts';
import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonIntOr,
  tells,
  textOrEmpty,
} from '../../values/json.ts';
import {
  parseRegionList,
  parseRegionSettings,
  type Region,
  type RegionCatalog,
  type RegionSettings,
} from '../editors/regions.ts';
import type { ConsentKind } from './consent-kinds.ts';
import {
  grantNames,
  type HandleStatus,
  type PrivacyGrants,
  type ProfileSettings,
  parseHandleStatus,
  parsePrivacyGrants,
  parseProfileSettings,
} from './profile-settings.ts';
import {
  type BindingDialCode,
  type ContactSettings,
  type DeletionStatus,
  parseBindingDialCodes,
  parseContactSettings,
  parseDeletionStatus,
  parseSignedInDevice,
  type SignedInDevice,
} from './security-records.ts';
import { parseUploadPreferences, type UploadPreferences, type UploadSettings } from './upload-preferences.ts';

export interface UploadSettingsChange extends Partial<UploadSettings> {
  /** Where it was changed: "settings", or the question before an upload. */
  readonly source?: string;
  /** The question was closed without an answer. */
  readonly dismissed?: boolean;
}

const root = '/api/app/v1/settings';

/**
 * All requests about the account of the signed-in user. A save gives the record as the service now has it, or
 * `undefined` when the reply says only that it is done.
 */
export class SettingsApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  #get(path: string, signal?: AbortSignal, query?: Readonly<Record<string, string>>): Promise<JsonObject> {
    return this.#client.requestJson('GET', path, { signal, query });
  }

  #send(method: string, path: string, body?: JsonObject): Promise<JsonObject> {
    return this.#client.requestJson(method, path, { body });
  }

  async fetchProfileSettings(): Promise<ProfileSettings> {
    return parseProfileSettings(await this.#get('/api/user/settings'));
  }

  async updateProfileSettings(change: JsonObject): Promise<ProfileSettings | undefined> {
    const reply = await this.#send('PATCH', '/api/user/settings', change);
    return tells(reply, 'settings') ? parseProfileSettings(reply) : undefined;
  }

  async fetchHandleStatus(): Promise<HandleStatus> {
    return parseHandleStatus(await this.#get('/api/user/handle'));
  }

  async changeHandle(handle: string): Promise<HandleStatus | undefined> {
    const reply = await this.#send('PUT', '/api/user/handle', { handle });
    return tells(reply, 'handle') ? parseHandleStatus(reply) : undefined;
  }

  async updateDisplayName(name: string): Promise<void> {
    await this.#send('PATCH', `${root}/profile`, { display_name: name });
  }

  /** True when others see the new picture only after a review. */
  async uploadAvatar(content: Blob, fileName: string, signal: AbortSignal): Promise<boolean> {
    const files = [{ fieldName: 'avatar', fileName, content }];
    const reply = await uploadMultipart(this.#client, `${root}/avatar`, { files, signal });
    return reply.review_pending === true;
  }

  async fetchActiveRegions(): Promise<RegionSettings> {
    return parseRegionSettings(await this.#get('/api/settings/active-regions'));
  }

  async saveActiveRegions(codes: readonly string[], isPublic: boolean): Promise<RegionSettings | undefined> {
    const body = { codes, public: isPublic };
    const reply = await this.#send('PUT', '/api/settings/active-regions', body);
    return tells(reply, 'regions', 'public') ? parseRegionSettings(reply) : undefined;
  }

  async fetchRegionCatalog(signal?: AbortSignal): Promise<RegionCatalog> {
    const reply = await this.#get('/api/regions', signal);
    return { provinces: parseRegionList(reply.provinces), overseas: parseRegionList(reply.overseas) };
  }

  async fetchChildRegions(parent: string, signal?: AbortSignal): Promise<readonly Region[]> {
    return parseRegionList((await this.#get('/api/regions', signal, { parent })).items);
  }

  /** The code of the saved language, when there is one. */
  async fetchAppearance(): Promise<string | undefined> {
    return languageOf(await this.#get('/api/user/appearance'));
  }

  async setLanguage(code: string): Promise<string> {
    return languageOf(await this.#send('POST', '/api/user/appearance', { lang: code })) ?? code;
  }

  async fetchConsents(): Promise<PrivacyGrants> {
    return parsePrivacyGrants(await this.#get('/api/account/consents'));
  }

  async setConsent(kind: ConsentKind, granted: boolean): Promise<PrivacyGrants | undefined> {
    const source = kind === 'training' && { source: 'settings' };
    const body = { granted, ...source };
    const reply = await this.#send('POST', `/api/account/${kind}-consent`, body);
    return tells(reply, ...grantNames) ? parsePrivacyGrants(reply) : undefined;
  }

  async clearHistory(): Promise<void> {
    await this.#send('POST', '/api/user/history/clear');
  }

  async fetchUploadSettings(): Promise<UploadPreferences> {
    return parseUploadPreferences(await this.#get('/api/account/upload-settings'));
  }

  /** `texts`: the known ones, for when the reply has none. */
  async saveUploadSettings(
    change: UploadSettingsChange,
    texts?: UploadPreferences['texts'],
  ): Promise<UploadPreferences | undefined> {
    const body = {
      source: change.source ?? 'settings',
      dismissed: change.dismissed,
      photo_location: change.photoLocation,
      training: change.training,
      shooting_params_public: change.shootingParamsPublic,
      watermark: change.watermark,
    };
    const reply = await this.#send('POST', '/api/account/upload-settings', body);
    return tells(reply, 'settings') ? parseUploadPreferences(reply, texts) : undefined;
  }

  async fetchDevices(): Promise<readonly SignedInDevice[]> {
    const reply = await this.#get('/api/user/devices');
    return asJsonMapList(reply.devices).map(parseSignedInDevice);
  }

  async signOutDevice(id: number): Promise<void> {
    await this.#send('DELETE', `/api/user/devices/${id}`);
  }

  /** How many devices were signed out. */
  async signOutOtherDevices(): Promise<number> {
    return jsonIntOr((await this.#send('POST', '/api/user/devices/sign-out-others')).count, 0);
  }

  /** Every other session ends; this one goes on with new tokens. */
  async changePassword(current: string, password: string): Promise<void> {
    const body = { old_password: current, new_password: password };
    await this.#adoptReturnedTokens(() => this.#send('POST', `${root}/password`, body));
  }

  async fetchContactSettings(): Promise<ContactSettings> {
    return parseContactSettings(await this.#get(`${root}/contact`));
  }

  async fetchDialCodes(): Promise<readonly BindingDialCode[]> {
    return parseBindingDialCodes(await this.#get('/api/app/v1/upload/phone-gate'));
  }

  /** The seconds until another code may be sent. A bound number is only replaced with the password. */
  async sendPhoneCode(dialCode: string, phone: string, password: string): Promise<number> {
    const body = { dial_code: dialCode, phone, ...(password && { password }) };
    return jsonIntOr((await this.#send('POST', `${root}/phone/code`, body)).resend_after, 60);
  }

  async sendEmailCode(email: string, password: string): Promise<number> {
    const body = { email, ...(password && { password }) };
    return jsonIntOr((await this.#send('POST', `${root}/email/code`, body)).resend_after, 60);
  }

  async verifyContact(kind: 'phone' | 'email', code: string): Promise<void> {
    await this.#adoptReturnedTokens(() => this.#send('POST', `${root}/${kind}/verify`, { code }));
  }

  async fetchDeletionStatus(): Promise<DeletionStatus> {
    return parseDeletionStatus(await this.#get(`${root}/deletion`));
  }

  async requestDeletion(proof: { readonly password?: string; readonly code?: string }): Promise<void> {
    const { password, code } = proof;
    const body = { ...(password && { password }), ...(code && { code }), confirm: true };
    await this.#send('POST', `${root}/deletion`, body);
  }

  async cancelDeletion(): Promise<void> {
    await this.#send('POST', `${root}/deletion/cancel`);
  }

  async sendDeletionCode(): Promise<void> {
    await this.#send('POST', `${root}/deletion/code`);
  }

  /** Takes over new tokens from the reply. Without any, or after signing out, the session stays as it is. */
  #adoptReturnedTokens(change: () => Promise<JsonObject>): Promise<void> {
    return this.#client.tokens.replaceTokens(() => this.#adopt(change));
  }

  async #adopt(change: () => Promise<JsonObject>): Promise<void> {
    const { clock, tokens: store } = this.#client;
    const { session } = store;
    const { tokens } = await change();
    // A session that the service has ended (`endReason`) may go on with the new tokens; a user who has signed
    // out stays signed out.
    if (session.over.aborted && !store.endReason) return;
    let fresh: ReturnType<typeof parseSessionTokens>;
    try {
      fresh = parseSessionTokens(asJsonMap(tokens), clock.now());
    } catch (error) {
      if (error instanceof ApiError) return;
      throw error;
    }
    // The change is done, even if the phone can't store the new tokens.
    await store.renew(fresh).catch(() => {});
  }
}

function languageOf(reply: JsonObject): string | undefined {
  return textOrEmpty(asJsonMap(reply.appearance).lang) || undefined;
}

/** What a form about the account asks of the app. */
export type SettingsFormApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/**
 * Offers what an error asks for first, such as accepting new agreements. True when the session has ended, and
 * every page with it: then there is no form left to show the message.
 */
export async function handleSettingsApiError(
  app: Pick<AppScope, 'handleApiErrorWithRecovery'>,
  error: ApiError,
): Promise<boolean> {
  await app.handleApiErrorWithRecovery(error);
  return error.isSessionEnded;
}
