/*
 * Maps the paths of in-app links to account pages. This takes two steps: the lookup reads the
 * link's query and gives a page, and that page is rendered later with the close callback of
 * whoever opened it. Apart from the appeal page, the page modules come through dynamic imports.
 */
import type { ComponentChildren } from 'preact';
import type { AppScope } from '../app-scope.ts';
import { validateInAppPath } from '../net/in-app-path.ts';
import { parseUrl } from '../platform/parse-url.ts';
import { lazyView } from '../ui/pages/lazy-view.tsx';
import { AppealPage } from './auth/auth-pages.tsx';

/** A page to open with `pushPage`: it calls `close` with its result. */
export type AccountPage = (close: (result?: boolean) => void) => ComponentChildren;

const ProfileSetupPage = lazyView(() =>
  import('./profile/profile-setup-page.tsx').then((module) => module.ProfileSetupPage),
);
const ConsentPage = lazyView(() => import('./profile/consent-page.tsx').then((module) => module.ConsentPage));

const ContactBindingPage = lazyView(() =>
  import('./settings/contact-binding-page.tsx').then((module) => module.ContactBindingPage),
);
const AccountDeletionPage = lazyView(() =>
  import('./settings/account-deletion-page.tsx').then((module) => module.AccountDeletionPage),
);

const pages: Readonly<Record<string, (query: URLSearchParams) => AccountPage>> = {
  '/register/profile': () => (close) => <ProfileSetupPage onClose={close} />,
  '/account/consent': (query) => {
    // Checked when the link is looked up, not at each render, so the page gets one fixed target.
    const next = validateInAppPath(query.get('next'));
    return (close) => <ConsentPage next={next} onClose={close} />;
  },
  '/appeal': () => (close) => <AppealPage onClose={close} />,
  '/account/phone': () => (close) => <ContactBindingPage kind="phone" onClose={close} />,
  '/account/email': () => (close) => <ContactBindingPage kind="email" onClose={close} />,
  '/account/deletion': () => (close) => <AccountDeletionPage onClose={close} />,
};

/** The account page that a link leads to, where the service has switched these pages on. */
export function accountPageForLink(
  app: Pick<AppScope, 'isNativeFeatureOn'>,
  link: string,
): AccountPage | undefined {
  if (!app.isNativeFeatureOn('account')) return undefined;
  // The base is there so that a bare path parses: `/account/consent?next=/feed` gives the path
  // `/account/consent` and a query with `next`. A path without an entry in the table gives
  // `undefined`.
  const url = parseUrl(link, 'https://in-app.invalid');
  return url ? pages[url.pathname]?.(url.searchParams) : undefined;
}
