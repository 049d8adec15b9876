import { batch, signal, untracked } from '@preact/signals';
import type { Fate } from '../../net/api-error.ts';
import { isSameValue } from '../../state/merge-rows.ts';
import { asJsonMap, type JsonObject } from '../../values/json.ts';
import {
  applied,
  type Change,
  type Changes,
  changeEach,
  isList,
  isOvertaken,
  layOver,
  noChanges,
  overlaid,
  type RowTest,
  recordOf,
  stillNew,
  valuesByPath,
  without,
  withoutRow,
} from './card-changes.ts';
import { type CardPart, ChangeLayer } from './change-layer.ts';
import type { CardEditorData } from './editor-data.ts';

// The life of a change, such as a new price in a list:
// 1. A tap or typing puts it into `waiting`, together with the value that it replaces (`before`).
// 2. Another phone may save the card meanwhile; `take` gets the newest reply. Lists are merged row by row. A
//    text replaces that of the other phone, unless it had to wait for the network: then it moves to
//    `offered`, and the user decides.
// 3. It is in `#sending` while its request runs.
// 4. Saved: it stays in `#arrived` until a newer reply contains it. Refused: `#refused` keeps it for its
//    form. No answer: it waits again, and `tried` remembers that the service may have it.

/** The user's own card as the editor shows it: the service's newest reply with all later changes in it. */
export class ChangedCard {
  /**
   * Unsaved changes that the user has to restore or discard: those of an earlier visit, and those that would
   * replace a newer value of another phone.
   */
  protected readonly offered = new ChangeLayer();
  /**
   * Saved changes that the newest reply doesn't contain yet. While a form is open, its older and its refused
   * changes are here too.
   */
  readonly #arrived = new ChangeLayer();
  readonly #sending = new ChangeLayer();
  protected readonly waiting = new ChangeLayer();
  /** Parts whose form is open, and how many such forms: what is typed there must not change by itself. */
  readonly #held = new Map<CardPart, number>();
  /** Changes that the service has refused. Only their form shows them, so that the user can correct them. */
  readonly #refused = new ChangeLayer();
  readonly #data = signal<CardEditorData | undefined>(undefined);
  /** The newest reply may lack the last save of these parts: they are read from the reply before it. */
  readonly #former = signal<ReadonlyMap<CardPart, CardEditorData>>(new Map());
  /**
   * Counts saves and other changes of the card. A reply that was requested before one of them may lack it.
   */
  #arrivals = 0;
  readonly #arrivedAs = new Map<CardPart, number>();

  /** The newest reply. */
  protected get known(): CardEditorData | undefined {
    return this.#data.peek();
  }

  /** Read it before requesting the card, and pass it to `take` with the reply. */
  get mark(): number {
    return this.#arrivals;
  }

  protected countArrival(): number {
    return ++this.#arrivals;
  }

  /** Takes over a new reply. `mark` was read before its request. */
  take(data: CardEditorData, mark: number): void {
    const isOld = (part: CardPart) =>
      this.#sending.peek(part).size > 0 || (this.#arrivedAs.get(part) ?? 0) > mark;
    batch(() => {
      const unsure = [...this.#arrivedAs.keys(), ...this.#sending.parts.peek().keys()].filter(isOld);
      this.#former.value = new Map(unsure.map((part) => [part, this.#dataOf(part) ?? data]));
      this.#data.value = data;
      for (const part of new Set([
        ...this.#arrived.parts.peek().keys(),
        ...this.waiting.parts.peek().keys(),
      ])) {
        if (isOld(part)) continue;
        this.#goOnFrom(part);
        this.#setAside(part);
      }
    });
  }

  /**
   * The new reply contains all saves of this part, and maybe changes of other phones: the user's later
   * changes are based on it from now on.
   */
  #goOnFrom(part: CardPart): void {
    const known = this.#serviceValues(part);
    const [arrived, waiting] = [this.#arrived.peek(part), this.waiting.peek(part)];
    const all = layOver(arrived, waiting);
    const ground = this.#held.has(part) ? arrived : noChanges;
    this.#arrived.set(
      part,
      changeEach(ground, (change, path) =>
        isList(change) ? rebased(change, known.get(path)) : { ...change, before: known.get(path) },
      ),
    );
    this.waiting.set(
      part,
      changeEach(waiting, (change, path) => {
        const theirs = known.get(path);
        if (!isList(change)) return retyped(change, theirs);
        return { ...rebased(all.get(path)!, theirs), tried: change.tried };
      }),
    );
  }

  #overtaken(part: CardPart): Changes {
    const known = this.#serviceValues(part);
    return new Map(
      [...this.waiting.peek(part)].filter(([path, change]) => isOvertaken(change, known.get(path))),
    );
  }

  /** Offers changes that would replace a newer value of another phone, but not while their form is open. */
  #setAside(part: CardPart): void {
    if (this.#held.has(part)) return;
    const overtaken = this.#overtaken(part);
    this.waiting.set(part, without(this.waiting.peek(part), overtaken));
    this.offered.add(part, overtaken);
  }

  /**
   * Whether saving this part also sends values that the user hasn't changed, such as the other rows of a
   * list: another phone may have changed those.
   */
  protected isSentWhole(part: CardPart): boolean {
    return part === 'share' || [...this.waiting.peek(part).values()].some(isList);
  }

  protected hasWaited(part: CardPart): boolean {
    return [...this.waiting.peek(part).values()].some(({ tried }) => tried !== undefined);
  }

  /** Notes that the changes of this part could not be sent. Until they can, another phone may change it. */
  protected markWaited(part: CardPart): void {
    this.waiting.set(
      part,
      changeEach(this.waiting.peek(part), (change) => ({ ...change, tried: change.tried ?? [] })),
    );
  }

  /** Restores the offered changes, to be saved. Newer ones that wait or are being sent count more. */
  protected takeOffered(): void {
    batch(() => {
      for (const [part, changes] of this.offered.parts.peek()) {
        const known = this.#serviceValues(part);
        const chosen = changeEach(changes, (change, path) =>
          isList(change) ? change : { value: change.value, before: known.get(path) },
        );
        this.waiting.addBelow(part, without(chosen, this.#sending.peek(part)));
      }
      this.offered.clear();
    });
  }

  /** Drops offered and failed changes whose values the service has already, whoever has saved them. */
  protected dropKnown(failed: Iterable<CardPart>): void {
    if (!this.#data.peek()) return;
    for (const part of this.offered.parts.peek().keys()) this.#dropKnownOf(this.offered, part);
    for (const part of failed) this.#dropKnownOf(this.waiting, part);
  }

  /** For a deleted block it drops all changes. */
  #dropKnownOf(layer: ChangeLayer, part: CardPart): void {
    const isThere = typeof part === 'string' || this.#data.peek()?.blockById(part) !== undefined;
    layer.set(part, isThere ? stillNew(layer.peek(part), this.#serviceRecord(part)) : noChanges);
  }

  #dataOf(part: CardPart): CardEditorData | undefined {
    return this.#former.value.get(part) ?? this.#data.value;
  }

  /** The part as the service has last sent it. */
  #serviceRecord(part: CardPart): JsonObject {
    const data = this.#dataOf(part);
    if (typeof part === 'number') return asJsonMap(data?.blockById(part)?.json);
    const page = asJsonMap(data?.page);
    if (part === 'share') return asJsonMap(page.share);
    const header = asJsonMap(page.header);
    return { ...header, headline: page.headline || header.headline, bio: page.bio || header.bio };
  }

  #serviceValues(part: CardPart): ReadonlyMap<string, unknown> {
    return untracked(() => new Map(valuesByPath(this.#serviceRecord(part))));
  }

  /** The part as the editor shows it: the service's record with all later changes in it. */
  recordOf(part: CardPart): JsonObject {
    const layers = [this.#arrived, this.#sending, this.waiting].map((layer) => layer.of(part));
    return overlaid(this.#serviceRecord(part), layers.reduce(layOver));
  }

  /** The part with only what is saved. Another phone may have changed it since. */
  savedOf(part: CardPart): JsonObject {
    return untracked(() =>
      overlaid(this.#serviceRecord(part), without(this.#arrived.peek(part), this.#refused.peek(part))),
    );
  }

  /** Call it when a form opens: what is typed there stays as it is. Returns the function that ends this. */
  hold(part: CardPart): () => void {
    if (!this.#held.has(part)) this.#arrived.add(part, this.#refused.peek(part));
    this.#held.set(part, (this.#held.get(part) ?? 0) + 1);
    return () => {
      const left = this.#held.get(part)! - 1;
      if (left > 0) {
        this.#held.set(part, left);
        return;
      }
      this.#held.delete(part);
      this.#setAside(part);
      // Without the form, the editor shows what visitors see: nothing that was refused.
      this.#arrived.set(part, without(this.#arrived.peek(part), this.#refused.peek(part)));
    };
  }

  /** `values` has only the changed fields, and in "config" only the changed settings. */
  change(part: CardPart, values: JsonObject): void {
    const changes = new Map<string, Change>(
      valuesByPath(values).map(([path, value]) => [
        path,
        { value, before: Array.isArray(value) ? this.#listBelow(part, path) : this.#valueBelow(part, path) },
      ]),
    );
    const refused = this.#refused.peek(part);
    batch(() => {
      this.waiting.add(part, changes);
      if ([...changes.keys()].some((path) => refused.has(path))) this.#sendAgain(part, refused);
    });
  }

  /**
   * The user corrects one of the refused changes. The others are sent again too, as they may have been
   * refused only because of that one.
   */
  #sendAgain(part: CardPart, refused: Changes): void {
    const shown = [...this.#arrived.peek(part)].filter(([path]) => refused.has(path));
    this.waiting.addBelow(part, without(new Map(shown), this.waiting.peek(part)));
  }

  /** The list that a change begins with. */
  #listBelow(part: CardPart, path: string): readonly unknown[] {
    for (const layer of [this.#sending, this.#arrived]) {
      const below = layer.peek(part).get(path)?.value;
      if (Array.isArray(below)) return below;
    }
    const known = this.#serviceValues(part).get(path);
    return Array.isArray(known) ? known : [];
  }

  #valueBelow(part: CardPart, path: string): unknown {
    const sending = this.#sending.peek(part).get(path);
    if (sending) return sending.value;
    const arrived = this.#arrived.peek(part).get(path);
    return arrived ? arrived.before : this.#serviceValues(part).get(path);
  }

  /**
   * Call it when the user has deleted a picture: it is taken out of all changed lists too, so that captions
   * stay with their pictures.
   */
  imageDeleted(id: number, isGone: RowTest): void {
    batch(() => {
      // What is typed before the next reply comes is based on the list without the picture.
      const data = untracked(() => this.#dataOf(id))?.withoutImage(id, isGone);
      if (data) this.#former.value = new Map(this.#former.peek()).set(id, data);
      for (const layer of [this.offered, this.#refused, this.#arrived, this.#sending, this.waiting]) {
        layer.set(id, withoutRow(layer.peek(id), 'config.images', isGone));
      }
    });
  }

  /**
   * Call it when the whole card was replaced, as by an older version: saved and refused changes belong to the
   * former card.
   */
  giveWay(): void {
    this.#arrived.clear();
    this.#refused.clear();
  }

  /** Call it when a block was deleted: its changes are dropped. */
  forget(id: number): void {
    batch(() => {
      for (const layer of [this.offered, this.#refused, this.#arrived, this.waiting]) layer.take(id);
    });
  }

  /**
   * Moves the waiting changes of a part to `#sending`, and returns their values for the request. `undefined`
   * when all of them would replace newer values of another phone.
   */
  protected send(part: CardPart): JsonObject | undefined {
    const known = this.#serviceValues(part);
    const waiting = this.waiting.peek(part);
    const overtaken = this.#overtaken(part);
    const all = layOver(this.#arrived.peek(part), waiting);
    const sent = changeEach(without(waiting, overtaken), (change, path) =>
      asSent(isList(change) ? all.get(path)! : change, known.get(path)),
    );
    if (sent.size === 0) return undefined;
    batch(() => {
      this.waiting.set(part, overtaken);
      this.#sending.set(part, sent);
    });
    return recordOf([...sent].map(([path, { value }]) => [path, value]));
  }

  /**
   * Call it when the request for a part has ended. Changes that were neither saved nor refused wait again.
   */
  protected settle(part: CardPart, fate: 'arrived' | Fate): void {
    const known = this.#serviceValues(part);
    batch(() => {
      const sent = this.#sending.take(part);
      if (fate === 'arrived') {
        this.#refused.set(part, without(this.#refused.peek(part), sent));
        this.#arrivedAs.set(part, ++this.#arrivals);
        const ground = changeEach(sent, (change, path) => asGround(change, known.get(path)));
        this.#arrived.set(part, new Map([...this.#arrived.peek(part), ...ground]));
      } else if (fate === 'refused') {
        this.#refused.add(part, sent);
        if (this.#held.has(part)) this.#arrived.add(part, sent);
      } else return this.waiting.addBelow(part, sent);
      this.offered.set(part, without(this.offered.peek(part), sent));
    });
  }

  /** All changes that the service may not have, by their part. */
  protected get unsent(): ReadonlyMap<CardPart, Changes> {
    const parts = new Map<CardPart, Changes>();
    for (const layer of [this.offered, this.#sending, this.waiting]) {
      for (const [part, newer] of layer.parts.peek()) {
        parts.set(part, layOver(parts.get(part) ?? noChanges, newer));
      }
    }
    return parts;
  }
}

/** How many sent values are remembered for a setting. The service can hardly have an older one. */
const mostTried = 20;

/** The change as it is sent, merged with the service's value. From now on the service may have it. */
function asSent(change: Change, theirs: unknown): Change {
  const value = applied(change, theirs);
  return { value, before: change.before, tried: [...(change.tried ?? []), value].slice(-mostTried) };
}

/** A saved change as the base for later ones, even while the newest reply still has the `old` value. */
const asGround = ({ value }: Change, old: unknown): Change =>
  Array.isArray(value) ? { value, before: value, tried: [old] } : { value, before: value };

/** The same change, applied to the newest list. */
const rebased = (change: Change, theirs: unknown): Change => ({
  value: applied(change, theirs),
  before: Array.isArray(theirs) ? theirs : [],
});

/**
 * Updates a change of a text or a choice to the new reply, which has `theirs`. One that has waited keeps its
 * old `before`: it shows whether another phone has changed the value meanwhile.
 */
function retyped(change: Change, theirs: unknown): Change {
  const { value, before, tried } = change;
  const isTyped = !isSameValue(value, before) || tried?.some((sent) => isSameValue(sent, theirs));
  if (!isTyped) return { ...change, value: theirs, before: theirs };
  return tried ? change : { ...change, before: theirs };
}
