/*
 * Reads and answers the two steps that an account may have to pass: filling in a profile and
 * agreeing to documents. Each has a GET that tells whether it is required and what to show, and a
 * POST to the same path that completes it. Replies become typed records here, with texts run
 * through textOrEmpty.
 */
import type { ApiClient } from '../../net/api-client.ts';
import { asJsonMapList, type JsonObject, textOrEmpty } from '../../values/json.ts';

export type LabeledOption = readonly [value: string, label: string];

/**
 * Keeps the order of the reply, so options can be shown as the service lists them.
 */
export const parseLabeledOptions = (value: unknown): readonly LabeledOption[] =>
  asJsonMapList(value).map((option) => [textOrEmpty(option.value), textOrEmpty(option.label)]);

export interface ProfileSetupRequirement {
  /**
   * True only for a literal `true` in the reply; a missing field or a 1 means that the step is not
   * asked for.
   */
  readonly required: boolean;
  readonly genders: readonly LabeledOption[];
  readonly occupations: readonly LabeledOption[];
}

export interface DocumentLink {
  readonly slug: string;
  readonly title: string;
  readonly url: string;
  readonly version: string;
}

export interface ConsentRequirement {
  readonly required: boolean;
  /** Stands for the versions of the documents that the page has shown. */
  readonly consentToken: string;
  readonly documents: readonly DocumentLink[];
}

/** What the service asks of an account before it lets the user go on. */
export class AccountStepsApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  async fetchProfileSetup(signal?: AbortSignal): Promise<ProfileSetupRequirement> {
    const reply = await this.#client.requestJson('GET', '/api/app/v1/account/profile/setup', { signal });
    return {
      required: reply.required === true,
      genders: parseLabeledOptions(reply.genders),
      occupations: parseLabeledOptions(reply.occupations),
    };
  }

  /**
   * Sends the profile as given: trimming the nickname and ordering the occupations is the caller's
   * part.
   */
  async setupProfile(profile: {
    readonly nickname: string;
    readonly gender: string;
    readonly occupations: readonly string[];
  }): Promise<void> {
    await this.#client.requestJson('POST', '/api/app/v1/account/profile/setup', { body: profile });
  }

  async fetchConsent(signal?: AbortSignal): Promise<ConsentRequirement> {
    const reply = await this.#client.requestJson('GET', '/api/app/v1/account/consent', { signal });
    return {
      required: reply.required === true,
      consentToken: textOrEmpty(reply.consent_token),
      documents: parseDocumentLinks(reply.documents),
    };
  }

  /**
   * The token goes back unchanged from fetchConsent, which ties the agreement to the documents of
   * that reply.
   */
  async acceptConsent(consentToken: string): Promise<void> {
    const body: JsonObject = { consent_token: consentToken, agreement: true };
    await this.#client.requestJson('POST', '/api/app/v1/account/consent', { body });
  }
}

/**
 * Copies the four known fields only; anything else in a document is dropped.
 */
const parseDocumentLinks = (value: unknown): readonly DocumentLink[] =>
  asJsonMapList(value).map(({ slug, title, url, version }) => ({
    slug: textOrEmpty(slug),
    title: textOrEmpty(title),
    url: textOrEmpty(url),
    version: textOrEmpty(version),
  }));
