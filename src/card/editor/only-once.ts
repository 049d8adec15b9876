import { fateOf } from '../../net/api-error.ts';
import { tellCardChanged } from '../service/card-news.ts';
import type { CardSaves } from './card-saves.ts';
import type { CardEditorData, EditorCardBlock } from './editor-data.ts';

/** How to tell whether something was done that must be done only once, such as adding a picture. */
export interface Once<T> {
  /** Until its result is on the screen, another tap on the same means this one. */
  readonly what: string;
  /** Gives the answer if the card tells that it is done. `shown`: the card as it was before. */
  readonly find: (now: CardEditorData, shown: CardEditorData) => T | undefined;
  /** For what the card doesn't tell: reads anew where `find` looks. */
  readonly look?: () => Promise<void>;
}

export interface OnceOptions<T> {
  /** Without it the request may simply be sent again. */
  readonly once?: Once<T>;
  /** Runs as soon as it is known to be done, before the card reloads. */
  readonly onDone?: () => void;
}

interface Asked {
  /** The card as it was known when the request went out, if it did. */
  shown?: CardEditorData;
}

/** Sends the user's requests that aren't typed words. After a lost answer, the card tells whether they were done. */
export class OnlyOnce {
  readonly #saves: CardSaves;
  /** By what was asked for, until that is on the screen: others may be asked for meanwhile. */
  readonly #asked = new Map<string | undefined, Asked>();
  /** What was known of the card when something was done to it last. */
  #outdated: CardEditorData | undefined;

  constructor(saves: CardSaves) {
    this.#saves = saves;
  }

  /** The result is on the screen: from now on the same tap means another one. */
  forget({ once }: OnceOptions<unknown>): void {
    this.#asked.delete(once?.what);
  }

  /** Call it at the tap, for what the user sees then. Gives what sends the request, once it is its turn. */
  prepare<T>(send: () => Promise<T>, { once, onDone }: OnceOptions<T>): () => Promise<T> {
    const saves = this.#saves;
    const last = this.#asked.get(once?.what);
    const now = () => saves.data.peek()!;
    const find = ({ shown }: Asked) => shown && once?.find(now(), shown);
    const asked: Asked = last && find(last) === undefined ? last : {};
    this.#asked.set(once?.what, asked);
    const look = async () => {
      await (once?.look?.() ?? saves.look());
      return find(asked);
    };
    return async () => {
      const done = once && asked.shown && (find(asked) ?? (await look()));
      if (done !== undefined) return done;
      if (saves.isUnclear || now() === this.#outdated) await saves.look();
      // What the card has by now was done by others, or by an earlier tap.
      const shown = now();
      asked.shown = shown;
      try {
        const answer = await send();
        this.#outdated = now();
        onDone?.();
        return answer;
      } catch (error) {
        if (!once || fateOf(error) !== 'unknown') throw error;
        saves.settleLater((card) => once.find(card, shown) !== undefined && onDone?.());
        const lost = await look();
        if (lost === undefined) throw error;
        return lost;
      } finally {
        tellCardChanged();
      }
    };
  }
}

/** The blocks that were not there when the card was `shown`. */
export const blocksSince = (shown: CardEditorData, now: CardEditorData): readonly EditorCardBlock[] =>
  now.blocks.filter(({ id }) => !shown.blockById(id));
