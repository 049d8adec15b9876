/*
 * Reads and saves the cities that an account shows as its active regions. Changes to the list are
 * limited by a sliding window: the times of past edits are kept on the account, and both reading
 * and saving count only those of the last 30 days.
 */
import { regionByCode } from '../catalog/regions.ts';
import { badRequest, get, type Json, put, Refusal, type Route } from '../core/area.ts';
import { textsOf } from '../core/values.ts';
import type { Account } from './account.ts';
import type { AccountDesk } from './desk.ts';

export const mostCities = 3;
const editsAllowed = 3;
const editsWindow = 30 * 24 * 60 * 60_000;

export function activeRegions(account: Account, now: number) {
  const edits = account.regionEdits.filter((time) => time > now - editsWindow);
  const left = editsAllowed - edits.length;
  // Edits are appended in time order, so the first one is the next to expire. With edits on days
  // 0, 5 and 10, none are left and the next is possible on day 30.
  return {
    regions: account.regions.flatMap((code) => regionByCode(code) ?? []),
    public: account.regionsPublic,
    max: mostCities,
    edits_left: left,
    next_edit_at: left > 0 ? null : new Date(edits[0]! + editsWindow).toISOString(),
  };
}

export function saveActiveRegions(account: Account, body: Json, now: number): void {
  const codes = [...new Set(textsOf(body.codes))];
  if (codes.length > mostCities) throw badRequest(`最多添加 ${mostCities} 个城市。`);
  if (codes.some((code) => !regionByCode(code))) throw badRequest('有城市不存在，请重新选择。');
  // The order counts too, so rearranging the cities uses up an edit, while changing only the
  // visibility doesn't.
  if (codes.join() !== account.regions.join()) {
    const edits = account.regionEdits.filter((time) => time > now - editsWindow);
    if (edits.length >= editsAllowed) {
      throw new Refusal(409, 'region_edits_used', '30 天内的修改次数已用完。');
    }
    account.regionEdits = [...edits, now];
    account.regions = codes;
  }
  account.regionsPublic = body.public === true;
}

export const activeRegionRoutes = (desk: AccountDesk): Route[] => [
  get('/api/settings/active-regions', (call) => activeRegions(desk.of(call), desk.now)),

  put('/api/settings/active-regions', (call) => {
    const account = desk.of(call);
    saveActiveRegions(account, call.body, desk.now);
    return activeRegions(account, desk.now);
  }),
];
