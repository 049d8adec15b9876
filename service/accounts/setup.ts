/*
 * Handles what an account must supply before it can go on: a profile, and consent to the current
 * agreements. For each, one route tells whether it is still required and gives the choices or
 * documents, and another saves the answer. The readers of single fields throw on bad input, and
 * the settings use them as well, so the same limits hold in both places.
 */
import { genderLabels, identityCatalog } from '../../src/account/editors/profile-choices.ts';
import { badRequest, get, type Json, post, Refusal, type Route } from '../core/area.ts';
import { isLonger, textsOf, trimmed } from '../core/values.ts';
import type { Account } from './account.ts';
import { agreementToken, currentAgreements, openAgreements } from './agreements.ts';
import type { AccountDesk } from './desk.ts';

const options = (labels: ReadonlyMap<string, string>) =>
  [...labels].map(([value, label]) => ({ value, label }));

/**
 * Expects the key of a gender, not its label.
 */
export function readGender(value: unknown): string {
  const gender = trimmed(value);
  if (!genderLabels.has(gender)) throw badRequest('请选择性别。');
  return gender;
}

/**
 * Repeats are dropped and the order kept: a, b, a becomes a, b. One unknown key refuses the whole
 * list. An empty list passes here, so settings can clear it; the first setup asks for at least one
 * itself.
 */
export function readIdentities(value: unknown): string[] {
  const chosen = [...new Set(textsOf(value))];
  if (chosen.some((key) => !identityCatalog.has(key))) throw badRequest('有身份不存在，请重新选择。');
  return chosen;
}

/**
 * Longer than 1 and not longer than 40, so 2 and 40 characters both pass.
 */
export function readNickname(value: unknown): string {
  const name = trimmed(value);
  if (!isLonger(name, 1) || isLonger(name, 40)) throw badRequest('昵称需要 2–40 个字符。');
  return name;
}

/**
 * All fields are read before any is stored, so a refused form leaves the account as it was.
 */
function setUp(account: Account, body: Json): void {
  const displayName = readNickname(body.nickname);
  const gender = readGender(body.gender);
  const chosen = readIdentities(body.occupations);
  if (chosen.length === 0) throw badRequest('请至少选择一个身份。');
  Object.assign(account, { displayName, gender, identities: chosen, profileDone: true });
}

/** The steps that an account may have to take before it can go on. */
export const setupRoutes = (desk: AccountDesk): Route[] => [
  get('/api/app/v1/account/profile/setup', (call) => ({
    required: !desk.of(call).profileDone,
    genders: options(genderLabels),
    occupations: options(identityCatalog),
  })),

  post('/api/app/v1/account/profile/setup', (call) => {
    setUp(desk.of(call), call.body);
    return {};
  }),

  get('/api/app/v1/account/consent', (call) => {
    const documents = openAgreements(desk.of(call).agreed);
    return { required: documents.length > 0, consent_token: agreementToken(), documents };
  }),

  post('/api/app/v1/account/consent', (call) => {
    if (call.body.agreement !== true) throw badRequest('请先阅读并同意。', 'agreement_required');
    // The token stands for the agreements the user was shown. If they changed in between, he must
    // read them again before his consent counts.
    if (call.body.consent_token !== agreementToken()) {
      throw new Refusal(409, 'consent_changed', '协议又有更新，请阅读最新内容。');
    }
    desk.of(call).agreed = currentAgreements();
    return {};
  }),
];
