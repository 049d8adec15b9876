import { asJsonMap, type JsonObject, textOrEmpty } from '../values/json.ts';

/**
 * Reads the billing reply. If it has a membership bar (`vip_bar`), that decides, otherwise the entitlement.
 */
export function isMember({ vip_bar, entitlement }: JsonObject): boolean {
  const bar = asJsonMap(vip_bar);
  if (typeof bar.title === 'string') return bar.vip === true;
  return textOrEmpty(asJsonMap(entitlement).tier_code) === '1';
}
