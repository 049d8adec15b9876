import type { StartNote } from './dependencies.ts';
import { agreementCookie } from './host-settings.ts';

const key = 'tavlo_start';

/** The browser may refuse to keep anything. */
export const startNote: StartNote = {
  read() {
    try {
      return localStorage.getItem(key) ?? '';
    } catch {
      return '';
    }
  },
  write(text) {
    try {
      localStorage.setItem(key, text);
    } catch {
      // The next start asks first.
    }
  },
  userAgreed(to) {
    const scope = `Path=${new URL('.', location.href).pathname}; Max-Age=34560000; SameSite=Lax`;
    // biome-ignore lint/suspicious/noDocumentCookie: the host reads it before any script runs.
    document.cookie = `${agreementCookie(location.port)}=${to}; ${scope}`;
  },
};
