import { ApiError } from '../../net/api-error.ts';
import type { CardSaves } from './card-saves.ts';
import type { CreatorApi } from './creator-api.ts';
import { CardEditorData, type EditorCardBlock } from './editor-data.ts';

/**
 * For actions that must not be done twice, such as adding a block. When the reply was lost, the service may
 * have done it all the same: a retry looks there first.
 */
export interface Once<T> {
  /**
   * Identifies the action. It includes what the screen shows, such as all block ids: once the new block is on
   * the screen, the same tap means another one.
   */
  readonly what: string;
  /**
   * Reads what the service has now: keys such as block ids, each with the value that the lost reply would
   * have given. A key that was not there before the request shows that it was done.
   */
  readonly look: (api: CreatorApi) => Promise<ReadonlyMap<unknown, T>>;
}

interface Doubt {
  readonly before: ReadonlySet<unknown>;
  /** Called when the action turns out to have been done: runs its `onDone`, once. */
  readonly settle: () => void;
}

/** Runs the editor's actions, and remembers those whose reply was lost: the service may have done them. */
export class Doubts {
  readonly #api: CreatorApi;
  readonly #saves: CardSaves;
  readonly #open = new Map<string, Doubt>();

  constructor(api: CreatorApi, saves: CardSaves) {
    this.#api = api;
    this.#saves = saves;
  }

  async run<T>(action: (api: CreatorApi) => Promise<T>, once?: Once<T>, onDone?: () => void): Promise<T> {
    await this.#saves.settleDoubts();
    const now = await once?.look(this.#api);
    const earlier = once && this.#open.get(once.what);
    const found = now && earlier && newIn(now, earlier.before);
    if (found) {
      earlier.settle();
      return found.value;
    }
    return this.#saves.changing(async () => {
      try {
        const value = await action(this.#api);
        onDone?.();
        // Until the result is on the screen, a second tap means this same action: it gets this result.
        if (now) this.#open.set(once!.what, { before: new Set(now.keys()), settle: () => {} });
        return value;
      } catch (error) {
        if (!now || !(error instanceof ApiError && error.fate === 'unknown')) throw error;
        const done = await this.#lookAfter(once!, new Set(now.keys()), onDone);
        if (!done) throw error;
        return done.value;
      }
    });
  }

  /** Called once the result is on the screen: from then on the same action is a new one. */
  forget({ what }: Once<unknown>): void {
    this.#open.delete(what);
  }

  async #lookAfter<T>(
    { what, look }: Once<T>,
    before: ReadonlySet<unknown>,
    onDone?: () => void,
  ): Promise<{ value: T } | undefined> {
    let isSettled = false;
    const settle = () => {
      if (!isSettled) onDone?.();
      isSettled = true;
    };
    const lookAgain = async () => {
      const done = newIn(await look(this.#api), before);
      if (done) settle();
      return done;
    };
    this.#open.set(what, { before, settle });
    try {
      return await lookAgain();
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      // The action may have replaced or deleted what the user now types into, so typed changes wait until
      // that is known. If it wasn't done, the doubt is dropped: saved changes would look like its result.
      if (onDone) {
        this.#saves.doubt(async () => {
          if (!(await lookAgain())) this.#open.delete(what);
        });
      }
      return undefined;
    }
  }
}

function newIn<T>(now: ReadonlyMap<unknown, T>, before: ReadonlySet<unknown>): { value: T } | undefined {
  const added = [...now].find(([key]) => !before.has(key));
  return added && { value: added[1] };
}

/** For adding a block of that type. `shown` is the card as it is on the screen. */
export const addedOnce = <T>(
  shown: CardEditorData,
  type: string,
  what: string,
  answerOf: (block: EditorCardBlock) => T,
): Once<T> => ({
  what: `${type} ${what} beside ${shown.blocks.map(({ id }) => id)}`,
  look: async (api) => {
    const { blocks } = new CardEditorData(await api.fetchPage());
    return new Map(blocks.filter((block) => block.type === type).map((block) => [block.id, answerOf(block)]));
  },
});

/** For actions without a value in their reply: they were done if `read` gives another value than before. */
export const doneOnce = (what: string, read: (data: CardEditorData) => unknown): Once<void> => ({
  what,
  look: async (api) => new Map([[read(new CardEditorData(await api.fetchPage())), undefined]]),
});
