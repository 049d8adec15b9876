import { createHash } from 'node:crypto';
import type { Call, Json } from './area.ts';

const keptMs = 10 * 60_000;

/** Answers a save that arrives again under its idempotency key with the reply of the first: nothing is added twice. */
export class RepeatedSaves {
  readonly #saves = new Map<string, { at: number; reply: Json }>();

  once(call: Call, save: () => Json): Json {
    const key = call.headers['x-tavlo-idempotency-key'];
    if (!key) return save();
    const now = performance.now();
    for (const [mark, { at }] of this.#saves) if (now - at > keptMs) this.#saves.delete(mark);

    // The session may differ: the user may have signed in again before the save is repeated.
    const mark = JSON.stringify([call.userId, call.path, key, contentOf(call)]);
    const earlier = this.#saves.get(mark);
    if (earlier) return earlier.reply;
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
