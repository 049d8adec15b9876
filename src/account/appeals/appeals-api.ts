/*
 * Talks to the service about an account's limits and appeals, and turns loosely typed replies into
 * values with defaults. Status requests and new appeals share one path and go through `#send`,
 * where the token decides how they are made. Login and logout have paths of their own: the first
 * yields the token for later calls, the second takes it back to the service. The moderation
 * overview takes no appeal token.
 */
import type { ApiClient } from '../../net/api-client.ts';
import { ApiError, unreadableReply } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOr, textOrEmpty } from '../../values/json.ts';
import { accountFields } from '../auth/sign-in-reply.ts';
import { type LabeledOption, parseLabeledOptions } from '../profile/account-steps-api.ts';

/** How an account is limited, what can be appealed, and what became of earlier appeals. */
export interface AccountStatus {
  readonly banned: boolean;
  /** The user has signed in for appeals only. */
  readonly appealOnly: boolean;
  /**
   * Empty when there is nothing to appeal; the page then shows no form.
   */
  readonly kinds: readonly LabeledOption[];
  readonly images: readonly JsonObject[];
  readonly restrictions: readonly JsonObject[];
  readonly appeals: readonly JsonObject[];
  readonly notices: readonly JsonObject[];
  readonly replyDays: number;
  readonly statementMax: number;
  readonly attachmentMax: number;
}

export interface Appeal {
  readonly kind: string;
  /**
   * Empty for a kind without a target, and then left out of the request.
   */
  readonly target: string;
  readonly statement: string;
  readonly attachment: string;
}

export interface ModerationOverview {
  readonly notices: readonly JsonObject[];
  readonly reports: readonly JsonObject[];
  readonly appeals: readonly JsonObject[];
  readonly appealPath: string;
}

const root = '/api/app/v1/appeals';

/** Requests use the user's session when the appeal token is `undefined`, not when it is empty. */
export class AppealsApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  async fetchAppealStatus(token: string | undefined, signal?: AbortSignal): Promise<AccountStatus> {
    return parseAccountRestrictions(await this.#send('GET', token, { signal }));
  }

  /** With the old name and password of an account that can't sign in; gives the appeal token. */
  async appealLogin(account: string, dialCode: string, password: string): Promise<string> {
    const body = { ...accountFields(account, dialCode), password };
    const reply = await this.#client.sendJson('POST', `${root}/login`, { body });
    const token = textOrEmpty(reply.appeal_token);
    // Without this, the login would go on with an empty token, the same value that stands for no
    // login at all.
    if (!token) throw unreadableReply(200);
    return token;
  }

  /** Gives the service's message to the user. */
  async submitAppeal(token: string | undefined, appeal: Appeal): Promise<string> {
    // Spreading an empty string adds no fields, so an empty target or attachment is absent from
    // the body instead of being sent as ''.
    const body = {
      kind: appeal.kind,
      ...(appeal.target && { target_id: appeal.target }),
      statement: appeal.statement,
      ...(appeal.attachment && { attachment_url: appeal.attachment }),
    };
    return textOrEmpty((await this.#send('POST', token, { body })).message);
  }

  /** A failure is ignored: the page drops the token in any case. */
  async appealLogout(token: string): Promise<void> {
    try {
      await this.#client.sendJson('POST', `${root}/logout`, { extraHeaders: tokenHeader(token) });
    } catch (error) {
      // Only an ApiError is swallowed; anything else, such as a programming error, still surfaces.
      if (!(error instanceof ApiError)) throw error;
    }
  }

  async fetchModeration(signal?: AbortSignal): Promise<ModerationOverview> {
    const reply = await this.#client.requestJson('GET', '/api/app/v1/account/moderation', { signal });
    return {
      notices: asJsonMapList(reply.notices),
      reports: asJsonMapList(reply.reports),
      appeals: asJsonMapList(reply.appeals),
      appealPath: textOrEmpty(reply.appeal_url) || '/appeal',
    };
  }

  /**
   * The test is for `undefined` and not for emptiness: '' has to go out with the appeal header, so
   * that the service can answer with its demand for a login. A check for a falsy token would send
   * people without a session down the session's way.
   */
  #send(
    method: string,
    token: string | undefined,
    options: { readonly body?: JsonObject; readonly signal?: AbortSignal },
  ): Promise<JsonObject> {
    if (token === undefined) return this.#client.requestJson(method, root, options);
    return this.#client.sendJson(method, root, { ...options, extraHeaders: tokenHeader(token) });
  }
}

const tokenHeader = (token: string) => ({ 'X-Tavlo-Appeal-Token': token });

/**
 * Copes with a reply that lacks fields. The flags need a real `true`, so an account without an
 * identity counts as not banned, and missing numbers become 3 days and lengths of 1000 and 300.
 */
export function parseAccountRestrictions(reply: JsonObject): AccountStatus {
  const identity = asJsonMap(reply.identity);
  return {
    banned: identity.banned === true,
    appealOnly: identity.appeal_only === true,
    kinds: parseLabeledOptions(reply.kinds),
    images: asJsonMapList(reply.images),
    restrictions: asJsonMapList(reply.restrictions),
    appeals: asJsonMapList(reply.appeals),
    notices: asJsonMapList(reply.notices),
    replyDays: jsonIntOr(reply.reply_days, 3),
    statementMax: jsonIntOr(reply.statement_max, 1000),
    attachmentMax: jsonIntOr(reply.attachment_max, 300),
  };
}
