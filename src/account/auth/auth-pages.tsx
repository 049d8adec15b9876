/*
 * Maps a link to the account page that should open for it. The pages are lazy views, so the code
 * of each is imported on demand rather than together with this module.
 */
import { parseUrl } from '../../platform/parse-url.ts';
import { lazyView } from '../../ui/pages/lazy-view.tsx';
import type { AccountPage } from '../account-pages.tsx';

const SignUpPage = lazyView(() => import('./sign-up-page.tsx').then((module) => module.SignUpPage));
const RecoveryPage = lazyView(() => import('./recovery-page.tsx').then((module) => module.RecoveryPage));
export const AppealPage = lazyView(() =>
  import('../appeals/appeal-page.tsx').then((module) => module.AppealPage),
);

const pages: Readonly<Record<string, AccountPage>> = {
  '/register': (close) => <SignUpPage onClose={close} />,
  '/recover': (close) => <RecoveryPage onClose={close} />,
  '/appeal': (close) => <AppealPage onClose={close} />,
};

/** The pages that the sign-in page leads to. */
export function nativeAuthPageFor(link: string): AccountPage | undefined {
  // The base lets a bare path parse as a URL. Only the path is looked up, so
  // "/register?from=login" still finds "/register", while an unknown path gives undefined.
  const url = parseUrl(link, 'https://in-app.invalid');
  return url ? pages[url.pathname] : undefined;
}
