import { type CreateArea, Refusal } from '../core/area.ts';
import { activeRegionRoutes } from './active-regions.ts';
import { appealRoutes } from './appeals.ts';
import { consentRoutes } from './consents.ts';
import { contactRoutes } from './contact.ts';
import { AccountDesk } from './desk.ts';
import { checkGates } from './gates.ts';
import { profileRoutes } from './profile.ts';
import { recoveryRoutes } from './recovery.ts';
import { reportRoutes } from './reports.ts';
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
      const token = /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1];
      const cookie = /(?:^|; )tavlo_web=([\w-]+)/.exec(headers.cookie ?? '')?.[1];
      const session = token ? desk.sessions.byAccess(token) : cookie && desk.sessions.byWebCookie(cookie);
      if (!session) return undefined;
      const isKnown = desk.book.find(session.userId) !== undefined;
      if (token && !isKnown) throw new Refusal(401, 'session_revoked', '账号已注销。');
      return isKnown ? { userId: session.userId, sessionId: session.id } : undefined;
    },
    admit: (call) => checkGates(desk.of(call), call, desk.now),
  };
};
