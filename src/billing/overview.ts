import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../values/json.ts';

/** The texts under these keys; one that is missing is empty. */
function textsIn<Key extends string>(record: JsonObject, ...keys: Key[]): { readonly [key in Key]: string } {
  const texts = keys.map((key) => [key, textOrEmpty(record[key])]);
  return Object.fromEntries(texts);
}

const readMethod = (one: JsonObject) => ({
  ...textsIn(one, 'provider', 'label', 'note', 'mark'),
  usable: one.usable === true,
});
export type PaymentMethodOption = ReturnType<typeof readMethod>;

/** `minor` is the price in fen: it names the tier, and is what the order has to cost. */
const readTier = (one: JsonObject) => ({
  ...textsIn(one, 'credits_text', 'price', 'amount', 'label'),
  minor: jsonIntOrNull(one.minor) ?? 0,
});
export type TopUpTier = ReturnType<typeof readTier>;

const readPlan = (one: JsonObject) => ({
  ...textsIn(one, 'id', 'name', 'price', 'amount', 'unit', 'label'),
  minor: jsonIntOrNull(one.minor),
  rules: asStringList(one.rules),
});
export type VipPlan = ReturnType<typeof readPlan>;

const readFeature = (one: JsonObject) => ({
  ...textsIn(one, 'label', 'value'),
  no: one.no === true,
  more: one.more === true,
});
export type PlanFeatureRow = ReturnType<typeof readFeature>;

const readColumn = (one: JsonObject) => ({
  ...textsIn(one, 'title', 'price', 'unit', 'button', 'renew_button'),
  rows: asJsonMapList(one.rows).map(readFeature),
});
export type PlanColumn = ReturnType<typeof readColumn>;

const readQuota = (one: JsonObject) => ({
  ...textsIn(one, 'key', 'title', 'value', 'note', 'link', 'path', 'color'),
  usedFrom: typeof one.used_from === 'string' ? one.used_from : undefined,
  limit: jsonIntOrNull(one.limit),
});
export type MembershipQuota = ReturnType<typeof readQuota>;

const readLink = (one: JsonObject) => textsIn(one, 'key', 'label', 'url');
export type BillingLink = ReturnType<typeof readLink>;

function readMembership(one: JsonObject) {
  return {
    ...textsIn(one, 'title', 'subtitle', 'plan_label', 'renewal_due_text', 'action', 'action_note'),
    autoRenewText: textOrEmpty(one.auto_renew_text),
    isVip: one.is_vip === true,
    renewalDue: one.renewal_due === true,
    autoRenew: one.auto_renew === true,
    expires: jsonIntOrNull(one.expires),
    remainingDays: jsonIntOrNull(one.remaining_days) ?? 0,
    benefits: asStringList(one.benefits),
  };
}

/**
 * All that the service says of membership, credits and prices, read once. Texts are shown as they are; what is
 * missing or of another type reads as its default.
 */
export function readBillingOverview(reply: JsonObject) {
  const part = (name: string) => asJsonMap(reply[name]);
  const credits = part('credits');
  const topup = part('topup');
  const checkout = part('vip_checkout');
  const pay = part('pay');
  const compare = part('compare');
  const labels = part('labels');
  return {
    notice: textOrEmpty(reply.notice),
    membership: readMembership(part('membership')),
    credits: {
      available: jsonIntOrNull(credits.available) ?? 0,
      frozen: jsonIntOrNull(credits.frozen) ?? 0,
      uses: asStringList(credits.uses),
    },
    quotas: asJsonMapList(reply.quotas).map(readQuota),
    links: asJsonMapList(reply.links).map(readLink),
    footer: textsIn(part('footer'), 'text', 'link', 'path'),
    contactText: textOrEmpty(part('contact').text),
    /** The service's page on which the user can end a contract. */
    autoRenewPath: textOrEmpty(part('web').auto_renew),
    compare: { free: readColumn(asJsonMap(compare.free)), vip: readColumn(asJsonMap(compare.vip)) },
    topup: {
      ...textsIn(topup, 'use_title', 'use_text'),
      open: topup.open === true,
      tiers: asJsonMapList(topup.tiers).map(readTier),
      rules: asStringList(topup.rules),
    },
    vipCheckout: {
      ...textsIn(checkout, 'title', 'kind'),
      open: checkout.open === true,
      plans: asJsonMapList(checkout.plans).map(readPlan),
    },
    pay: {
      ...textsIn(pay, 'h5_notice', 'terms_version', 'agree_url', 'agree_text', 'closed_text', 'none_text'),
      methods: asJsonMapList(pay.methods).map(readMethod),
    },
    labels: {
      kinds: asJsonMap(labels.kinds),
      states: asJsonMap(labels.states),
      tones: asJsonMap(labels.tones),
      providers: asJsonMap(labels.providers),
    },
  };
}
export type BillingOverview = ReturnType<typeof readBillingOverview>;

/** What the service calls a code; the code itself where it has no word for it. */
export const labelOf = (labels: JsonObject, code: string, fallback = code): string =>
  (Object.hasOwn(labels, code) && textOrEmpty(labels[code])) || fallback;
