/*
 * Builds the tappable row that leads from the user's own profile to the billing page. One function
 * turns the billing data into texts, and the component reads the billing account signal while
 * drawing, so a changed account changes the row. Without an account the texts of unknownMembership
 * stand in.
 */
import { useAppScope } from '../../app-scope.ts';
import { parseVipBarInfo, unknownMembership } from '../../billing/vip-bar.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { PathIcon } from '../../ui/look/icons.tsx';
import { asJsonMap, type JsonObject } from '../../values/json.ts';
import css from './membership-bar.module.css';

const crown = ['p:M4.500 18h15L21.500 8l-5.500 3.500L12 5l-4 6.500L2.500 8Z'];

/** The texts of the bar. They tell members more than the drawer does. */
function readBar(billing: JsonObject | undefined, now: number) {
  if (!billing) return { ...unknownMembership, action: '会员中心' };
  const info = parseVipBarInfo(billing, now);
  // The detail is unchecked JSON: anything but a string ends as an empty text, and a leading dot
  // is cut, so "· 30 天" becomes "30 天".
  const memberDetail = asJsonMap(billing.vip_bar).detail;
  const detail = info.isVip ? memberDetail : info.detail;
  return {
    ...info,
    detail: typeof detail === 'string' ? detail.replace(/^·\s*/, '').trim() : '',
    action: info.isVip ? info.action || '会员中心' : '开通高级会员',
  };
}

/** The way from the own profile to the membership. */
export function MembershipBar() {
  const { billingAccount, deps, openRoute } = useAppScope();
  const { isVip, title, detail, action } = readBar(billingAccount.value, deps.clock.now());
  const leadsTo = isVip || !billingAccount.value ? '会员中心' : '开通高级会员';
  // The set keeps a screen reader from hearing a text twice: for a member without an action of
  // their own, action and leadsTo are both "会员中心".
  const said = new Set([title, detail, action, leadsTo]);
  return (
    <Pressable
      class={css.bar!}
      label={[...said].filter(Boolean).join(' ')}
      testId="profile-vip-bar"
      onTap={() => openRoute('/billing')}
    >
      <PathIcon commands={crown} size={20} filled={isVip} />
      <span class={css.texts}>
        <span class={css.title} data-testid="profile-vip-title">
          {title}
        </span>
        {detail && (
          <span class={css.detail} data-testid="profile-vip-detail">
            {detail}
          </span>
        )}
      </span>
      <span class={css.action} data-testid="profile-vip-action">
        {action}
      </span>
    </Pressable>
  );
}
