import type { AppDependencies } from '../../platform/dependencies.ts';
import type { JsonObject } from '../../values/json.ts';
import {
  type LeftDraft,
  MiniAppDraftStore,
  newFormId,
  newRecord,
  readLeftDrafts,
  replaceLeftDraft,
} from '../draft-store.ts';

export type SavingPhone = Pick<AppDependencies, 'clock' | 'lifecycle' | 'random' | 'secureStorage'>;

const place = 'unanswered';

/**
 * Stores the new records of one kind that were sent without a reply, for forms without a draft. They outlive the form
 * and the app. Each form has at most one.
 */
export class UnansweredSaves {
  readonly #deps: SavingPhone;
  readonly #kind: string;
  #own: MiniAppDraftStore | undefined;

  constructor(deps: SavingPhone, kind: string) {
    this.#deps = deps;
    this.#kind = kind;
  }

  /** Stores a record in place of this form's former one. */
  note(sent: JsonObject): void {
    this.#own ??= new MiniAppDraftStore(this.#deps, place, newFormId(this.#deps, this.#kind));
    this.#own.saveSoon(sent);
    // Written at once, because the app may end before the reply comes.
    this.#own.close();
  }

  settle(): void {
    void this.#own?.clear();
    this.#own = undefined;
  }

  /** The form is used for another record now. The stored one stays, and counts as another form's. */
  leave(): void {
    this.#own = undefined;
  }

  /** The records that other forms have stored, the newest first. */
  async others(): Promise<readonly LeftDraft[]> {
    const all = await readLeftDrafts(this.#deps.secureStorage, place, this.#kind, newRecord);
    return all.filter(({ key }) => key !== this.#own?.key);
  }

  drop(left: readonly LeftDraft[]): void {
    for (const one of left) void replaceLeftDraft(this.#deps.secureStorage, one);
  }
}
