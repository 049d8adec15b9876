/*
 * Assembles the accounts area around one AccountDesk, which every route list and hook is built
 * from, so all of them work on the same accounts, sessions and codes. Request headers become a
 * user and session through authenticate, while admit checks that account's open steps and
 * restrictions.
 */
import type { CreateArea } from '../core/area.ts';
import { activeRegionRoutes } from './active-regions.ts';
import { appealRoutes, forgetAppeals } from './appeals.ts';
import { consentRoutes } from './consents.ts';
import { contactRoutes } from './contact.ts';
import { AccountDesk } from './desk.ts';
import { checkGates } from './gates.ts';
import { createLeaverSearch } from './leaver-search.ts';
import { profileRoutes } from './profile.ts';
import { dropFloods, recoveryRoutes } from './recovery.ts';
import { forgetReports, reportRoutes } from './reports.ts';
import { offerSample } from './sample-sign-in.ts';
import { securityRoutes } from './security.ts';
import { settingsRoutes } from './settings.ts';
import { setupRoutes } from './setup.ts';
import { signInRoutes } from './sign-in.ts';
import { signUpRoutes } from './sign-up.ts';

const parts = [
  signInRoutes,
  signUpRoutes,
  recoveryRoutes,
  setupRoutes,
  profileRoutes,
  settingsRoutes,
  activeRegionRoutes,
  consentRoutes,
  contactRoutes,
  securityRoutes,
  appealRoutes,
  reportRoutes,
];

/** Accounts, sessions and all that the settings show. */
export const createAccounts: CreateArea = (context) => {
  const desk = new AccountDesk(context);
  dropFloods(context.store);
  return {
    switches: {
      login: true,
      guest_browse: true,
      native_account: true,
      native_settings: true,
      native_profile: true,
    },
    routes: parts.flatMap((routesOf) => routesOf(desk)),
    authenticate: (headers) => {
      // A bearer token wins over the cookie: when one is sent but matches no session, the cookie
      // isn't tried.
      const token = /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1];
      // The name has to stand at the start or after "; ", so a cookie whose name merely ends in
      // tavlo_web doesn't match.
      const cookie = /(?:^|; )tavlo_web=([\w-]+)/.exec(headers.cookie ?? '')?.[1];
      const session = token ? desk.sessions.byAccess(token) : cookie && desk.sessions.byWebCookie(cookie);
      return session ? { userId: session.userId, sessionId: session.id } : undefined;
    },
    takeLeavers: createLeaverSearch(desk),
    // Sessions, appeals and reports are kept by user, so each has to be cleared with the same
    // test.
    forget: (hasLeft) => {
      desk.sessions.forget(hasLeft);
      forgetAppeals(desk, hasLeft);
      forgetReports(desk, hasLeft);
    },
    offerSample: (isReachable) => offerSample(desk.book.all, isReachable),
    admit: (call) => checkGates(desk.of(call), call, desk.now),
  };
};
