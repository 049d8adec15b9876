import type { StartNote } from './dependencies.ts';

export const startNoteKey = 'tavlo_start';

/** The browser may refuse to keep anything. */
export const startNote: StartNote = {
  read() {
    try {
      return localStorage.getItem(startNoteKey) ?? '';
    } catch {
      return '';
    }
  },
  write(text) {
    try {
      localStorage.setItem(startNoteKey, text);
    } catch {
      // Then the next start asks the service before it shows a screen.
    }
  },
};
