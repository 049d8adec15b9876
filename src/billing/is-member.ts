import { asJsonMap, type JsonObject, textOrEmpty } from '../values/json.ts';

/** By the billing reply: what it writes on the user's bar goes before the entitlement. */
export function isMember({ vip_bar, entitlement }: JsonObject): boolean {
  const bar = asJsonMap(vip_bar);
  if (typeof bar.title === 'string') return bar.vip === true;
  return textOrEmpty(asJsonMap(entitlement).tier_code) === '1';
}
