/*
 * Shows the account page of billing from a loaded `BillingOverview`: the membership card, the
 * credits card, the quota tiles, a footer and a row of links. The component keeps no state of its
 * own. The buttons of the two cards switch tabs through `state`, quota links go through
 * `state.openLink`, and the links at the bottom pass through `openBillingLink`, which picks the
 * way to open each address.
 */
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { parseUrl } from '../../platform/parse-url.ts';
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { BillingSectionTitle } from '../billing-pieces.tsx';
import type { BillingScreenState } from '../billing-screen-state.ts';
import type { BillingLink, BillingOverview } from '../overview.ts';
import css from './account-tab.module.css';
import { CreditsCard } from './credits-card.tsx';
import { MembershipCard } from './membership-card.tsx';
import { QuotaGrid } from './quota-grid.tsx';

/** Pages of the service open in the app, other web pages outside it. Other kinds of address are ignored. */
function openBillingLink({ api, openExternalUri, openWebPage }: AppScope, { label, url }: BillingLink): void {
  // An address such as `//host/a` starts with a slash too, but names another host. It must not
  // count as a path, or it would skip the host check below.
  const isPath = url.startsWith('/') && !url.startsWith('//');
  const target = isPath ? undefined : parseUrl(url);
  // The order matters: the protocol is tested before the host, so a `mailto:` address ends here
  // without any effect. For an own host only path and query are handed on: `/help?a=1#top` on it
  // opens as `/help?a=1`.
  if (isPath) openWebPage(label, url);
  else if (!target || !/^https?:$/.test(target.protocol)) return;
  else if (api.hosts.isOwnHost(target)) openWebPage(label, target.pathname + target.search);
  else void openExternalUri(target);
}

/** What the user has: membership, credits and quotas. */
export function AccountTab({ state, overview }: { state: BillingScreenState; overview: BillingOverview }) {
  const app = useAppScope();
  const { footer, links } = overview;
  return (
    <div class={css.tab}>
      <MembershipCard overview={overview} onAction={() => state.selectTab('vip')} />
      <CreditsCard credits={overview.credits} onTopUp={() => state.selectTab('topup')} />
      <section class={css.quotas}>
        <BillingSectionTitle text="我的额度" />
        <QuotaGrid
          quotas={overview.quotas}
          usage={state.billing.documents.queueCounts.value}
          onLink={(path) => state.openLink(path, app.openRoute)}
        />
      </section>
      <p class={css.footer}>
        {footer.text} ·{' '}
        <TextLinkButton label={footer.link} testId="billing-region" onTap={() => app.openPath(footer.path)} />
      </p>
      {links.length > 0 && (
        <div class={css.links} data-testid="billing-links">
          {links.map((link) => (
            <TextLinkButton
              key={link.key}
              label={link.label}
              testId={`billing-link-${link.key}`}
              onTap={() => openBillingLink(app, link)}
            />
          ))}
        </div>
      )}
    </div>
  );
}
