import { createHash } from 'node:crypto';
import type { Call, Json } from './area.ts';

/** Nobody can enter two equal records within this time: the second save is a double tap. */
const doubleTapMs = 500;
const keptMs = 10 * 60_000;

/**
 * Answers a save that arrives again with the reply of the first, so that nothing is added twice: the same
 * content under the same idempotency key, or, without a key, a double tap.
 */
export class RepeatedSaves {
  readonly #saves = new Map<string, { at: number; reply: Json }>();

  once(call: Call, save: () => Json): Json {
    const key = call.headers['x-tavlo-idempotency-key'];
    const now = performance.now();
    for (const [mark, { at }] of this.#saves) if (now - at > keptMs) this.#saves.delete(mark);

    // With a key the session may differ: the user may have signed in again before the save is repeated.
    const session = key ? undefined : call.sessionId;
    const mark = JSON.stringify([call.userId, session, call.path, key, contentOf(call)]);
    const earlier = this.#saves.get(mark);
    if (earlier && (key || now - earlier.at < doubleTapMs)) return earlier.reply;
    const reply = save();
    this.#saves.set(mark, { at: now, reply });
    return reply;
  }
}

function contentOf({ body, files }: Call): string {
  const hash = createHash('sha256').update(JSON.stringify(body));
  for (const file of files) hash.update(file.hash);
  return hash.digest('hex');
}
