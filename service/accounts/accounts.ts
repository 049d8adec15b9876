import { type CreateArea, Refusal } from '../core/area.ts';
import { AccountDesk } from './desk.ts';
import { checkGates } from './gates.ts';
import { profileRoutes } from './profile.ts';
import { signInRoutes } from './sign-in.ts';

/** Accounts, sessions and all that the settings show. */
export const createAccounts: CreateArea = (context) => {
  const desk = new AccountDesk(context);
  return {
    switches: { login: true, guest_browse: true, native_account: true, native_settings: true },
    routes: [...signInRoutes(desk), ...profileRoutes(desk)],
    authenticate: (headers) => {
      const token = /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1];
      if (!token) return undefined;
      const session = desk.sessions.byAccess(token);
      if (!desk.book.find(session.userId)) throw new Refusal(401, 'session_revoked', '账号已注销。');
      return { userId: session.userId, sessionId: session.id };
    },
    admit: (call) => checkGates(desk.of(call), call, desk.now),
  };
};
