import { ApiError } from '../../net/api-error.ts';
import type { CardSaves } from './card-saves.ts';
import type { CreatorApi } from './creator-api.ts';
import { CardEditorData, type EditorCardBlock } from './editor-data.ts';

/** For what must not be done twice: when an answer was lost, it may have happened all the same. */
export interface Once<T> {
  /** Tells one wish from another, also by what is on the screen: who sees the outcome there wants something new. */
  readonly what: string;
  /**
   * What the service has, each with what an answer would have said of it. Something that was not there before
   * has come of the lost request.
   */
  readonly look: (api: CreatorApi) => Promise<ReadonlyMap<unknown, T>>;
}

interface Doubt {
  readonly before: ReadonlySet<unknown>;
  /** It has happened after all: says so to whoever must know, once. */
  readonly settle: () => void;
}

/** Requests of which nobody knows whether they arrived. */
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
        // Until it shows, the same wish means this very thing.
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

  /** The screen shows what has come of it. */
  isShown({ what }: Once<unknown>): void {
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
      // Words that are typed now may belong to what has gone. If nothing has, they change what `before` is compared with.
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

/** For a new block of that kind, beside those that are `shown`. */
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

/** For what gives no answer of its own: it has been done when `read` gives another value than before. */
export const doneOnce = (what: string, read: (data: CardEditorData) => unknown): Once<void> => ({
  what,
  look: async (api) => new Map([[read(new CardEditorData(await api.fetchPage())), undefined]]),
});
