import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, decodeJson, isJsonObject } from '../../net/json.ts';
import type { StartNote } from '../../platform/dependencies.ts';

/** 'config' is the start-up configuration, 'nav' how the user has arranged the navigation. */
type Reply = 'config' | 'nav';

/** What the service said last. The next start begins with it, while it asks anew. */
export class LastVisit {
  readonly #note: StartNote;
  #replies: Readonly<Partial<Record<Reply, unknown>>>;

  constructor(note: StartNote) {
    this.#note = note;
    this.#replies = asJsonMap(decodeJson(note.read()));
  }

  recall(name: Reply): JsonObject | undefined {
    const reply = this.#replies[name];
    return isJsonObject(reply) ? reply : undefined;
  }

  /** Without a reply the former one is forgotten. */
  keep(name: Reply, reply?: JsonObject): void {
    this.#replies = { ...this.#replies, [name]: reply };
    this.#note.write(JSON.stringify(this.#replies));
  }
}
