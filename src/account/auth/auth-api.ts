/*
 * Turns each step of signing up and of recovering an account into one request under a common root,
 * and turns the replies into typed values. Both flows hang on a flow token: the send call returns
 * it, and the caller must keep it and hand it to the verify call and then to the call that sets
 * the password. AuthApi itself stores only the client, so it remembers no step between calls. The
 * calls that set a password end in a SignInResult, while the parsers below them read the loosely
 * typed JSON field by field.
 */
import type { SignInResult } from '../../app-scope.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { signInDeviceFields } from '../../net/app-version.ts';
import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOr, textOrEmpty } from '../../values/json.ts';
import type { DialCode } from './auth-pieces.tsx';
import { readSignInReply } from './sign-in-reply.ts';

export interface SignUpConfig {
  readonly phoneEnabled: boolean;
  readonly emailEnabled: boolean;
  readonly dialCodes: readonly DialCode[];
  /** Stands for the versions of the agreements that the page has shown. */
  readonly agreementToken: string;
  readonly ageLabel: string;
  readonly trainingLabel: string;
  readonly trainingHint: string;
  readonly trainingDefault: boolean;
}

export interface RecoveryConfig {
  readonly smsEnabled: boolean;
  readonly mailEnabled: boolean;
  readonly dialCodes: readonly DialCode[];
}

/** Where a code is to go, and how. */
export interface CodeAddress {
  /**
   * Decides which of the fields below are sent; the others may be filled in too and are then
   * ignored.
   */
  readonly method: 'phone' | 'email';
  readonly dialCode: string;
  readonly phone: string;
  readonly email: string;
}

/** The reply to a request for a verification code. */
export interface AuthCodeStep {
  readonly flowToken: string;
  /** Where the code went, partly hidden by the service. */
  readonly target: string;
  /** Seconds until another code may be sent. */
  readonly resendAfter: number;
}

/**
 * Both entries travel to the service as they are; nothing in this class compares them.
 */
export interface NewPassword {
  readonly password: string;
  readonly confirm: string;
}

const root = '/api/app/v1/auth';

/** The requests of those who are not signed in yet. */
export class AuthApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  async fetchRegistrationOptions(signal?: AbortSignal): Promise<SignUpConfig> {
    // The options are read with GET directly, as the private helper below only covers POST; the
    // signal lets a page that closes cancel the request.
    return parseSignUpConfig(await this.#client.sendJson('GET', `${root}/register/options`, { signal }));
  }

  /** `flowToken` is empty for the first code; to send another one, it is the token from the first reply. */
  async sendRegistrationCode(
    address: CodeAddress,
    agreement: { readonly agreed: boolean; readonly token: string },
    flowToken: string,
  ): Promise<AuthCodeStep> {
    // Spreading an empty string adds no keys, so the first request carries no flow_token at all,
    // while a resend with token "abc" carries flow_token "abc".
    const reply = await this.#post('register/send', {
      method: address.method,
      ...addressFields(address),
      agreement: agreement.agreed,
      agreement_token: agreement.token,
      ...(flowToken && { flow_token: flowToken }),
    });
    // The sent token is passed along as the fallback, so a resend whose reply names no token keeps
    // the flow going.
    return parseAuthCodeStep(reply, flowToken);
  }

  /**
   * Returns nothing on success; a wrong code has to surface as a rejection of the request, so
   * callers must await it before moving on.
   */
  async verifyRegistrationCode(flowToken: string, code: string): Promise<void> {
    await this.#post('register/verify', { flow_token: flowToken, code });
  }

  async restartRegistration(flowToken: string): Promise<void> {
    await this.#post('register/restart', { flow_token: flowToken });
  }

  async completeRegistration(
    flowToken: string,
    { password, confirm }: NewPassword,
    consents: { readonly age: boolean; readonly training: boolean },
  ): Promise<SignInResult> {
    // The device fields are added because this reply signs the user in, just as in
    // resetForgottenPassword.
    const reply = await this.#post('register/complete', {
      flow_token: flowToken,
      password,
      confirm,
      age_confirm: consents.age,
      training_consent: consents.training,
      ...signInDeviceFields,
    });
    return readSignInReply(this.#client, reply);
  }

  async fetchRecoveryOptions(signal?: AbortSignal): Promise<RecoveryConfig> {
    return readRecoveryChannels(await this.#client.sendJson('GET', `${root}/recover/options`, { signal }));
  }

  async sendRecoveryCode(address: CodeAddress): Promise<AuthCodeStep> {
    // Recovery names the way of sending "channel" and calls the phone one "sms", where
    // registration sends method "phone" unchanged.
    const channel = address.method === 'phone' ? 'sms' : 'email';
    // There is no earlier token to fall back on here, so a reply without one gives an empty
    // flowToken.
    return parseAuthCodeStep(await this.#post('recover/send', { channel, ...addressFields(address) }), '');
  }

  async verifyRecoveryCode(flowToken: string, code: string): Promise<void> {
    await this.#post('recover/verify', { flow_token: flowToken, code });
  }

  async resetForgottenPassword(flowToken: string, { password, confirm }: NewPassword): Promise<SignInResult> {
    const body = { flow_token: flowToken, password, confirm, ...signInDeviceFields };
    return readSignInReply(this.#client, await this.#post('recover/reset', body));
  }

  /** Asks the support staff to find the account by what the user remembers. Empty fields are sent too. */
  async requestManualRecovery(request: {
    readonly dialCode: string;
    readonly phone: string;
    readonly email: string;
    readonly contact: string;
    readonly note: string;
  }): Promise<void> {
    // Only dialCode needs another name on the wire. The rest is copied under its own keys, so a
    // field added to the request type is sent under exactly the name it has there.
    const { dialCode, ...fields } = request;
    await this.#post('recover/manual', { dial_code: dialCode, ...fields });
  }

  /**
   * Paths are relative to the root and take no leading slash: "register/send" becomes
   * "/api/app/v1/auth/register/send".
   */
  #post(path: string, body: JsonObject): Promise<JsonObject> {
    return this.#client.sendJson('POST', `${root}/${path}`, { body });
  }
}

/**
 * Sends only the address that the method selects, so a phone number left over in the form isn't
 * sent along with an e-mail address. The dial code goes as its own field, apart from the number.
 */
const addressFields = ({ method, dialCode, phone, email }: CodeAddress): JsonObject =>
  method === 'email' ? { email } : { dial_code: dialCode, phone };

/**
 * Flags count as on only when they are exactly true: a missing flag, 1 or "true" leaves a channel
 * off and the training consent unticked.
 */
export function parseSignUpConfig(reply: JsonObject): SignUpConfig {
  const consent = asJsonMap(reply.consent);
  return {
    phoneEnabled: reply.phone_enabled === true,
    emailEnabled: reply.email_enabled === true,
    dialCodes: parseDialCodes(reply.dial_codes),
    agreementToken: textOrEmpty(reply.agreement_token),
    ageLabel: textOrEmpty(consent.age_label),
    trainingLabel: textOrEmpty(consent.training_label),
    trainingHint: textOrEmpty(consent.training_hint),
    trainingDefault: consent.training_default === true,
  };
}

const readRecoveryChannels = (reply: JsonObject): RecoveryConfig => ({
  smsEnabled: reply.sms_enabled === true,
  mailEnabled: reply.mail_enabled === true,
  dialCodes: parseDialCodes(reply.dial_codes),
});

/**
 * Entries without a dial code are dropped, as they could be neither shown nor sent; a missing
 * label merely becomes empty. The order of the service is kept, which matters to CodeFlowState, as
 * it preselects the first entry.
 */
export const parseDialCodes = (value: unknown): readonly DialCode[] =>
  asJsonMapList(value)
    .map(({ dial, label }) => ({ dial: textOrEmpty(dial), label: textOrEmpty(label) }))
    .filter(({ dial }) => dial !== '');

/** Where the reply has no flow token, the one that was sent stays valid. */
export const parseAuthCodeStep = (reply: JsonObject, sentToken: string): AuthCodeStep => ({
  flowToken: textOrEmpty(reply.flow_token) || sentToken,
  target: textOrEmpty(reply.target),
  resendAfter: jsonIntOr(reply.resend_after, 60),
});
