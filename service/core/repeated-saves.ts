import { createHash } from 'node:crypto';
import type { Call, Handler } from './area.ts';

const keptMs = 10 * 60_000;

/** Answers a save that arrives again under its idempotency key with the reply of the first: nothing is added twice. */
export class RepeatedSaves {
  readonly #saves = new Map<string, { at: number; reply: ReturnType<Handler> }>();

  once(call: Call, handler: Handler): ReturnType<Handler> {
    const key = call.headers['x-tavlo-idempotency-key'];
    if (!key) return handler(call);
    const now = performance.now();
    for (const [mark, { at }] of this.#saves) if (now - at > keptMs) this.#saves.delete(mark);

    // The session may differ: the user may have signed in again before the save is repeated.
    const mark = JSON.stringify([call.userId, call.method, call.path, key, contentOf(call)]);
    const earlier = this.#saves.get(mark);
    if (earlier) return earlier.reply;
    const reply = handler(call);
    this.#saves.set(mark, { at: now, reply });
    // What has failed may be tried again.
    Promise.resolve(reply).catch(() => this.#saves.delete(mark));
    return reply;
  }
}

function contentOf({ body, files }: Call): string {
  const hash = createHash('sha256').update(JSON.stringify(body));
  for (const file of files) hash.update(file.hash);
  return hash.digest('hex');
}
