/*
 * Takes a newcomer from the sign-up page to a signed-in account. The steps are to fetch the
 * options, have a code sent, verify it and complete the account, and a flow token ties the last
 * three together. The flow remembers the address and whether its code was right, so the final step
 * takes the address from there and not from the form.
 */
import { badRequest, type Call, type Json, openGet, openPost, Refusal, type Route } from '../core/area.ts';
import { textOf, trimmed } from '../core/values.ts';
import { agreementToken } from './agreements.ts';
import { addressOf, type Flow, maskedTarget, resendAfter, type Target } from './codes.ts';
import type { AccountDesk } from './desk.ts';
import { dialCodes, readTarget } from './read-target.ts';
import { openSession } from './sign-in.ts';

export const trainingTexts = {
  training_label: '允许用我的作品训练标签模型',
  training_hint: '只用来识别图片的标签，不会生成图片；可以随时在隐私设置里关闭。',
};

/** A resend goes on with its flow, as long as the address is the same. */
function flowFor(desk: AccountDesk, target: Target, token: string): Flow {
  // A changed address needs a new flow, or a code sent to one address could confirm another. A
  // verified flow is not continued either.
  const flow = desk.codes.findFlow('register', token);
  const goesOn = flow && !flow.verified && addressOf(flow.target) === addressOf(target);
  return goesOn ? flow : desk.codes.openFlow('register', target);
}

function sendCode(desk: AccountDesk, body: Json): Json {
  if (body.agreement !== true) throw badRequest('请先阅读并同意用户协议和隐私政策。', 'agreement_required');
  // The token was handed out with the options. If the agreements have changed since, the page must
  // be opened again to show the new ones.
  if (body.agreement_token !== agreementToken()) {
    throw new Refusal(409, 'agreement_changed', '协议已更新，请重新打开注册页。');
  }
  // Whatever is not "email" counts as a phone.
  const target = readTarget(body.method === 'email' ? 'email' : 'phone', body);
  const flow = flowFor(desk, target, textOf(body.flow_token));
  // The reply looks the same for a registered address; the hint that it is taken is passed to the
  // sending instead.
  const taken = desk.book.byTarget(target) ? '你已经注册过，可以直接登录；忘记密码可以找回。' : undefined;
  desk.codes.sendFor(flow, taken);
  return { flow_token: flow.token, target: maskedTarget(target), resend_after: resendAfter };
}

async function createAccount(desk: AccountDesk, call: Call): Promise<Json> {
  const { body } = call;
  const { target, stored } = await desk.readNewPassword('register', body);
  if (body.age_confirm !== true) throw badRequest('请确认你已年满 18 周岁。', 'age_required');
  // Checked again because the address may have been registered since the code was sent. There is
  // no await between this check and the adding, so two requests at once can't both create the
  // account.
  if (desk.book.byTarget(target))
    throw new Refusal(409, 'already_registered', '这个账号已注册，请直接登录。');
  const account = desk.book.add({ ...target, password: stored, profileDone: false });
  // Only an explicit true counts; a missing answer means no.
  account.preferences.training = body.training_consent === true;
  // The flow is closed here only after the account exists, so a form refused for a missing age
  // confirmation can be sent again with the same token.
  desk.codes.closeFlow(textOf(body.flow_token));
  return openSession(desk, account, call);
}

export const signUpRoutes = (desk: AccountDesk): Route[] => [
  openGet('/api/app/v1/auth/register/options', () => ({
    phone_enabled: true,
    email_enabled: true,
    dial_codes: dialCodes,
    agreement_token: agreementToken(),
    consent: { age_label: '我已年满 18 周岁', ...trainingTexts, training_default: false },
  })),

  openPost('/api/app/v1/auth/register/send', ({ body }) => sendCode(desk, body)),

  openPost('/api/app/v1/auth/register/verify', ({ body }) => {
    const flow = desk.codes.flow('register', textOf(body.flow_token));
    // A code can be used once, but the app repeats this request when its reply was lost.
    if (!flow.verified) desk.codes.check('register', flow.target, trimmed(body.code));
    // Lets a repeated request skip the code check above. From now on a resend opens a new flow.
    flow.verified = true;
    return {};
  }),

  openPost('/api/app/v1/auth/register/restart', ({ body }) => {
    desk.codes.closeFlow(textOf(body.flow_token));
    return {};
  }),

  openPost('/api/app/v1/auth/register/complete', (call) => createAccount(desk, call)),
];
