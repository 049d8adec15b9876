import type { StartNote } from '../../platform/dependencies.ts';
import { asJsonMap, decodeJson, isJsonObject, type JsonObject } from '../../values/json.ts';

/** 'config' is the start-up configuration, 'nav' how the user has arranged the navigation. */
type Reply = 'config' | 'nav';

/** Where a start can lead. */
export type NextStage = 'main' | 'login';

/** Under this name the phone keeps that the user has agreed; another text to agree to needs another name. */
export const consentKey = 'privacy_consent_v1';

/**
 * What the service said last, and where that led. The next start begins with it, while it asks anew. Without
 * consent to the present terms it counts as a first visit.
 */
export class LastVisit {
  readonly #note: StartNote;
  #known: JsonObject;

  constructor(note: StartNote) {
    this.#note = note;
    this.#known = this.#read();
  }

  get stage(): NextStage | undefined {
    const { stage } = this.#known;
    return stage === 'main' || stage === 'login' ? stage : undefined;
  }

  get wasGuest(): boolean {
    return this.#known.isGuest === true;
  }

  keepStage(stage: NextStage, isGuest: boolean): void {
    this.#keep({ stage, isGuest });
  }

  recall(name: Reply): JsonObject | undefined {
    const reply = this.#known[name];
    return isJsonObject(reply) ? reply : undefined;
  }

  keep(name: Reply, reply: JsonObject): void {
    this.#keep({ [name]: reply });
  }

  /** Somebody else may use the app next. */
  forgetNavigation(): void {
    this.#keep({ nav: undefined });
  }

  /** The user has agreed: from now on visits are remembered. */
  begin(): void {
    if (this.#known.consent) return;
    this.#known = { ...this.#read(), consent: consentKey };
    this.#note.write(JSON.stringify(this.#known));
  }

  /** For a phone that has lost the user's consent: this time they may decline. */
  forget(): void {
    this.#note.write('');
    this.#known = {};
  }

  #read(): JsonObject {
    const known = asJsonMap(decodeJson(this.#note.read()));
    return known.consent === consentKey ? known : {};
  }

  #keep(news: JsonObject): void {
    // In another window somebody may have signed in or out since, or has to agree anew.
    const known = this.#read();
    this.#known = known.consent ? { ...known, ...news } : known;
    const text = JSON.stringify(this.#known);
    // Writes only what has changed, as writing delays the first screen.
    if (text !== JSON.stringify(known)) this.#note.write(text);
  }
}
