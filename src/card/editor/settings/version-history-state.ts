/*
 * Loads the list of the card's stored versions and saves, restores and deletes them. Every change
 * goes through `#change`, which has the editor save all typed words first and reloads the list
 * after a success. Saving and restoring also pass a `Once`, which tells from the list whether a
 * request with a lost answer was carried out after all.
 */
import { PageState } from '../../../state/page-state.ts';
import { showSnackMessage } from '../../../ui/layers/messages.tsx';
import {
  asJsonMapList,
  type JsonObject,
  jsonIntOr,
  jsonIntOrNull,
  textOrEmpty,
} from '../../../values/json.ts';
import type { ActionOptions, CardEditorState } from '../card-editor-state.ts';
import type { CreatorApi } from '../creator-api.ts';
import type { Once } from '../only-once.ts';

/** A stored state of the card. */
export interface CardVersion {
  readonly id: number;
  readonly createdAt: string;
  readonly kind: string;
  /** The card still equals this version. */
  readonly isCurrent: boolean;
  readonly note: string;
  readonly blockCount: number;
  /** Stored by the user, who can also delete it. */
  readonly isManual: boolean;
}

interface Versions {
  readonly items: readonly CardVersion[];
  readonly count: number;
  readonly limit: number;
  readonly longestNote: number;
  readonly isFull: boolean;
}

const readVersion = (json: JsonObject): CardVersion => ({
  id: jsonIntOrNull(json.version_id) ?? 0,
  createdAt: textOrEmpty(json.created_at),
  kind: textOrEmpty(json.kind_label),
  isCurrent: json.current === true,
  note: textOrEmpty(json.note),
  blockCount: jsonIntOrNull(json.block_count) ?? 0,
  isManual: json.manual === true,
});

export class VersionHistoryState extends PageState<Versions> {
  readonly #editor: CardEditorState;

  constructor(editor: CardEditorState) {
    super();
    this.#editor = editor;
  }

  /**
   * The signal is optional because `#once` also calls this, outside a page load that could be
   * aborted.
   */
  protected async fetch(signal?: AbortSignal): Promise<Versions> {
    const reply = await this.#editor.api.fetchVersions(signal);
    const items = asJsonMapList(reply.items).map(readVersion);
    // `isFull` is taken from the reply and not worked out: a missing limit becomes 0, and
    // comparing the count with that would make every list look full.
    return {
      items,
      count: jsonIntOr(reply.count, items.length),
      limit: jsonIntOr(reply.limit, 0),
      longestNote: jsonIntOr(reply.note_max, 30),
      isFull: reply.manual_full === true,
    };
  }

  async save(note: string): Promise<void> {
    const text = note.trim();
    // After a lost answer, only versions that were known before tell whether there is a new one.
    if (!this.reply.peek()) await this.load();
    // Without a list every old manual version would look new, and a lost request would pass for a
    // saved one. So nothing is sent.
    if (!this.reply.peek()) return;
    // Taken before the request: if 1 and 2 are known, a manual version 3 proves the save, while
    // one that isn't manual proves nothing.
    const shown = this.#items.map(({ id }) => id);
    // The note is part of the name: after a lost answer, the same note means the same version, and
    // another note a new one.
    await this.#change((api) => api.saveVersion(text), {
      success: '已保存版本',
      once: this.#once(`version ${text}`, ({ id, isManual }) => isManual && !shown.includes(id)),
    });
  }

  delete({ id }: CardVersion): Promise<void> {
    return this.#change((api) => api.deleteVersion(id), { success: '已删除' });
  }

  async restore({ id }: CardVersion): Promise<void> {
    // `#change` returns nothing, so the message gets out through this variable. It stays empty if
    // the request fails or if only the list told of the restore, and then no message is shown.
    let message = '';
    const restore = async (api: CreatorApi) => {
      message = await api.restoreVersion(id);
    };
    await this.#change(restore, {
      once: this.#once(`restore ${id}`, (one) => one.isCurrent && one.id === id),
    });
    if (message && this.isShown) showSnackMessage(message);
  }

  get #items(): readonly CardVersion[] {
    return this.reply.peek()?.items ?? [];
  }

  #once(what: string, isIt: (version: CardVersion) => boolean): Once<true> {
    return {
      what,
      // Replacing the reply updates the sheet and also what `find` reads next.
      look: async () => this.replace(await this.fetch()),
      // `false` has to become undefined, since `OnlyOnce` takes anything else as the answer and
      // would not send the request.
      find: () => this.#items.some(isIt) || undefined,
    };
  }

  /** One request at a time: a double tap would store two versions, and only a few are allowed. */
  async #change(request: (api: CreatorApi) => Promise<void>, options?: ActionOptions<true>): Promise<void> {
    await this.run(async () => {
      // The requests give no value, so `true` stands for success; otherwise `done` couldn't be
      // told from a failure.
      const action = (api: CreatorApi) => request(api).then(() => true as const);
      const done = await this.#editor.runAction(action, { ...options, needsAllSaved: true });
      if (done && this.isShown) await this.load();
    });
  }
}
