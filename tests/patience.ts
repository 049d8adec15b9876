import { inject, vi } from 'vitest';

declare module 'vitest' {
  interface ProvidedContext {
    /** The longest that a test waits for one thing, in milliseconds. */
    readonly wait: number;
  }
}

/** Vitest's own limit of a second is for what hangs here, and a busy machine is only slow. */
const withLimit = <Options extends object>(options: number | Options = {} as Options) =>
  typeof options === 'number' ? options : { timeout: inject('wait'), ...options };

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options) => waitFor(callback, withLimit(options));
vi.waitUntil = (callback, options) => waitUntil(callback, withLimit(options));
