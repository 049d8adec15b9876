import { fateOf } from '../../net/api-error.ts';
import type { CardSaves } from './card-saves.ts';
import type { CreatorApi } from './creator-api.ts';
import { CardEditorData, type EditorCardBlock } from './editor-data.ts';

/**
 * For what must go out only once, such as a picture: the service is asked before it is sent. If the reply is lost,
 * another look tells whether it was done.
 */
export interface Once<T> {
  /**
   * Identifies the action. It includes what the screen shows, such as the number of pictures: once the new one is on
   * the screen, the same tap means another one.
   */
  readonly what: string;
  /**
   * Reads what the service has now: keys such as block ids, each with the value that the lost reply would
   * have given. A key that was not there before the request shows that it was done.
   */
  readonly look: (api: CreatorApi) => Promise<ReadonlyMap<unknown, T>>;
}

/** Sends what must go out only once. */
export class Doubts {
  readonly #api: CreatorApi;
  readonly #saves: CardSaves;
  /** What was there before a request whose outcome nobody knows, or whose result isn't on the screen yet. */
  readonly #open = new Map<string, ReadonlySet<unknown>>();

  constructor(api: CreatorApi, saves: CardSaves) {
    this.#api = api;
    this.#saves = saves;
  }

  /** `onDone` runs as soon as it is known to be done. */
  async run<T>({ what, look }: Once<T>, send: () => Promise<T>, onDone?: () => void): Promise<T> {
    await this.#saves.settleDoubts();
    const now = await look(this.#api);
    const earlier = newIn(now, this.#open.get(what));
    if (earlier) return earlier.value;
    const before = new Set(now.keys());
    this.#open.set(what, before);
    let isKnown = false;
    const lookAgain = async () => {
      const lost = newIn(await look(this.#api), before);
      if (!lost) this.#open.delete(what);
      else if (!isKnown) onDone?.();
      isKnown = true;
      return lost;
    };
    try {
      const value = await send();
      onDone?.();
      return value;
    } catch (error) {
      if (fateOf(error) !== 'unknown') {
        this.#open.delete(what);
        throw error;
      }
      const lost = await lookAgain().catch((unseen: unknown) => {
        // It may have replaced or deleted what the user types into next.
        if (onDone) this.#saves.doubt(lookAgain);
        throw unseen;
      });
      if (!lost) throw error;
      return lost.value;
    }
  }

  /** Called once the result is on the screen: from then on the same action is a new one. */
  forget({ what }: Once<unknown>): void {
    this.#open.delete(what);
  }
}

function newIn<T>(now: ReadonlyMap<unknown, T>, before?: ReadonlySet<unknown>): { value: T } | undefined {
  const added = before && [...now].find(([key]) => !before.has(key));
  return added && { value: added[1] };
}

/** For adding a block with pictures. `shown` is the card as it is on the screen. */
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
