import { ApiError, type JsonObject } from '../net/api-error.ts';
import { asJsonMap, jsonIntOrNull } from '../net/json.ts';

interface FirstSaveOptions {
  /** Looks for a record that was sent before; gives its id. */
  readonly find: (sent: JsonObject) => Promise<number | undefined>;
  /** Adds the record, or changes the one with that id. */
  readonly save: (id: number | undefined, body: JsonObject) => Promise<JsonObject>;
  /** Runs before the record goes out: the moment to note `unanswered`, should the app end now. */
  readonly onSending?: () => void;
}

/**
 * Saves a new record once. One whose answer was lost may have arrived all the same: the next attempt
 * looks for it first, and changes it instead of adding a second one.
 */
export class FirstSave {
  readonly #options: FirstSaveOptions;
  #sent: { readonly body: JsonObject; readonly id?: number } | undefined;

  constructor(options: FirstSaveOptions) {
    this.#options = options;
  }

  /** What was sent without an answer, as a draft may keep it. */
  get unanswered(): JsonObject | undefined {
    return this.#sent;
  }

  restore(unanswered: unknown): void {
    const { body, id } = asJsonMap(unanswered);
    if (body) this.#sent = { body: asJsonMap(body), id: jsonIntOrNull(id) };
  }

  async send(body: JsonObject): Promise<JsonObject> {
    const id = this.#sent && (this.#sent.id ?? (await this.#options.find(this.#sent.body)));
    this.#sent = { body, id };
    this.#options.onSending?.();
    try {
      const reply = await this.#options.save(id, body);
      this.#sent = undefined;
      return reply;
    } catch (error) {
      if (isRefused(error, id !== undefined)) this.#sent = undefined;
      throw error;
    }
  }
}

/** The service certainly has no such record. No answer, or a failure on its side, leaves that open. */
export function isRefused(error: unknown, hadArrived = false): boolean {
  if (!(error instanceof ApiError)) return false;
  return hadArrived ? error.status === 404 : error.status >= 400 && error.status < 500;
}
