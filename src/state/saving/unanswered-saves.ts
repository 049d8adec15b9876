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
 * New records of one kind that went out and were not answered, for forms without a draft: they outlive the form, and
 * the app. Each form has one of its own.
 */
export class UnansweredSaves {
  readonly #deps: SavingPhone;
  readonly #kind: string;
  #own: MiniAppDraftStore | undefined;

  constructor(deps: SavingPhone, kind: string) {
    this.#deps = deps;
    this.#kind = kind;
  }

  /** Replaces what this form has noted before. */
  note(sent: JsonObject): void {
    this.#own ??= new MiniAppDraftStore(this.#deps, place, newFormId(this.#deps, this.#kind));
    this.#own.saveSoon(sent);
    // At once: the app may end before the answer comes.
    this.#own.close();
  }

  settle(): void {
    void this.#own?.clear();
    this.#own = undefined;
  }

  /** The form is for another record now: what it has noted counts as another form's. */
  leave(): void {
    this.#own = undefined;
  }

  /** What other forms have noted, the newest first. */
  async others(): Promise<readonly LeftDraft[]> {
    const all = await readLeftDrafts(this.#deps.secureStorage, place, this.#kind, newRecord);
    return all.filter(({ key }) => key !== this.#own?.key);
  }

  drop(left: readonly LeftDraft[]): void {
    for (const one of left) void replaceLeftDraft(this.#deps.secureStorage, one);
  }
}
