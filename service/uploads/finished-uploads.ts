/*
 * Makes publishing repeatable without a second work: the first request with a key runs, later ones
 * get its reply. An upload moves from the map of running promises to the stored replies, and
 * `find` reads both to report its state.
 */
import { badRequest, type Call, type Json, type ServiceContext } from '../core/area.ts';
import type { HasLeft } from '../core/leavers.ts';

/** The replies to all finished uploads, by account and key: a repeated request makes no second work. */
export class FinishedUploads {
  readonly #context: ServiceContext;
  /**
   * Lives in this instance only, so a repeat can join a running upload only through the same
   * instance.
   */
  readonly #running = new Map<string, Promise<Json>>();

  constructor(context: ServiceContext) {
    this.#context = context;
  }

  get #replies(): Record<string, Json> {
    return this.#context.store.section('upload-replies', () => ({}) as Record<string, Json>);
  }

  once({ userId, headers }: Call, publish: () => Promise<Json>): Promise<Json> {
    const key = headers['x-tavlo-idempotency-key'] ?? '';
    if (!key || key.length > 200) throw badRequest('上传请求缺少编号，请重试。');
    const mark = markOf(userId, key);
    const known = this.#replies[mark];
    if (known) return Promise.resolve(known);
    // A repeat during the run shares the first promise, and its own `publish` is never called.
    const running = this.#running.get(mark) ?? this.#run(mark, publish);
    this.#running.set(mark, running);
    return running;
  }

  async #run(mark: string, publish: () => Promise<Json>): Promise<Json> {
    try {
      const reply = await publish();
      // Stored before the mark leaves `#running`, so `find` sees no gap between the two states.
      this.#replies[mark] = reply;
      return reply;
    } finally {
      // When `publish` rejects, no reply is kept and the mark is freed, so the same key can try
      // again.
      this.#running.delete(mark);
    }
  }

  forget(hasLeft: HasLeft): void {
    const replies = this.#replies;
    for (const mark of Object.keys(replies)) if (hasLeft(Number(mark.split(' ')[0]))) delete replies[mark];
  }

  /** The state of the uploads with these keys. Unknown ones are left out. */
  find(userId: number, keys: readonly string[]): Json[] {
    return keys.flatMap((key) => {
      const mark = markOf(userId, key);
      const reply = this.#replies[mark];
      if (reply) return [{ key, state: 'done', response: { ok: true, ...reply } }];
      return this.#running.has(mark) ? [{ key, state: 'running' }] : [];
    });
  }
}

/**
 * The id comes first because `forget` reads it back from before the first space: "12 a b" belongs
 * to user 12, even though the key holds a space.
 */
const markOf = (userId: number, key: string) => `${userId} ${key}`;
