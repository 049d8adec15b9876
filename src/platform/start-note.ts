import type { StartNote } from './dependencies.ts';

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
};
