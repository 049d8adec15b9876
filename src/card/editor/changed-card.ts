import { batch, signal, untracked } from '@preact/signals';
import type { Fate } from '../../net/api-error.ts';
import { isSameValue } from '../../state/merge-rows.ts';
import { asJsonMap, type JsonObject, textOrEmpty } from '../../values/json.ts';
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

/** A block that another phone has deleted, with all that was typed into it. */
export interface DeletedBlock {
  readonly json: JsonObject;
  /** Words that stand nowhere else, and can make a new block. */
  readonly hasWords: boolean;
}

/** The own card as the user has left it: what the service last said, with all that was changed since laid over it. */
export class ChangedCard {
  /** From the phone's storage, or failed before the editor was opened again: until the user decides. */
  protected readonly offered = new ChangeLayer();
  /** The service has them; what is shown of it doesn't, or a form still stands open over them. */
  readonly #arrived = new ChangeLayer();
  readonly #sending = new ChangeLayer();
  protected readonly waiting = new ChangeLayer();
  /** Parts whose form is open: nothing is to change under the writer's finger. */
  readonly #held = new Map<CardPart, number>();
  /** The service won't have them: they stand in their form alone, to be corrected, also when it is opened again. */
  readonly #refused = new ChangeLayer();
  /** They stand in their open form, or wait there with their words until the user asks for a new block. */
  protected readonly deleted = signal<ReadonlyMap<CardPart, DeletedBlock>>(new Map());
  readonly #data = signal<CardEditorData | undefined>(undefined);
  /** Parts of which the newest reply may not know the last save are read from the one before. */
  readonly #former = signal<ReadonlyMap<CardPart, CardEditorData>>(new Map());
  /** Counts what has arrived: a reply that was asked for earlier doesn't know of it. */
  #arrivals = 0;
  readonly #arrivedAs = new Map<CardPart, number>();

  /** The newest reply. */
  protected get known(): CardEditorData | undefined {
    return this.#data.peek();
  }

  /** To be had before a reply is asked for, and given with it. */
  get mark(): number {
    return this.#arrivals;
  }

  protected countArrival(): number {
    return ++this.#arrivals;
  }

  /** The newest reply of the service, and the `mark` from before it was asked for. */
  take(data: CardEditorData, mark: number): void {
    const isOld = (part: CardPart) =>
      this.#sending.peek(part).size > 0 || (this.#arrivedAs.get(part) ?? 0) > mark;
    batch(() => {
      for (const part of new Set([...this.#held.keys(), ...this.unsent.keys()])) {
        if (typeof part === 'number' && !isOld(part) && !data.blockById(part)) this.#keepDeleted(part);
      }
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

  #keepDeleted(id: number): void {
    const words = this.unsent.get(id) ?? noChanges;
    const known = untracked(() => this.#serviceRecord(id));
    // Of a block that this phone has never seen there is too little for a new one.
    if (known.block_type === undefined) return;
    const json = overlaid(known, layOver(this.#arrived.peek(id), words));
    this.#emptyLayers(id);
    this.setDeleted(id, json, words.size > 0);
  }

  protected setDeleted(part: CardPart, json: JsonObject, isTyped: boolean): void {
    const hasWords = isTyped && !this.known?.catalog.noCopy.has(textOrEmpty(json.block_type));
    this.deleted.value = new Map(this.deleted.peek()).set(part, { json, hasWords });
  }

  isDeleted(part: CardPart): boolean {
    return this.deleted.value.has(part);
  }

  /** The reply holds all that has arrived of that part, and maybe more: lists that are being changed go on from it. */
  #goOnFrom(part: CardPart): void {
    const known = this.#serviceValues(part);
    const [arrived, waiting] = [this.#arrived.peek(part), this.waiting.peek(part)];
    const all = layOver(arrived, waiting);
    const ground = this.#held.has(part) ? arrived : noChanges;
    this.#arrived.set(
      part,
      changeEach(ground, (change, path) =>
        isList(change) ? rebased(path, change, known.get(path)) : { ...change, before: known.get(path) },
      ),
    );
    this.waiting.set(
      part,
      changeEach(waiting, (change, path) => {
        const theirs = known.get(path);
        if (!isList(change)) return retyped(change, theirs);
        return { ...rebased(path, all.get(path)!, theirs), tried: change.tried };
      }),
    );
  }

  #overtaken(part: CardPart): Changes {
    const known = this.#serviceValues(part);
    return new Map(
      [...this.waiting.peek(part)].filter(([path, change]) => isOvertaken(change, known.get(path))),
    );
  }

  /** Words that would take the place of newer ones wait for the user to decide, but not while they are being typed. */
  #setAside(part: CardPart): void {
    if (this.#held.has(part)) return;
    const overtaken = this.#overtaken(part);
    this.waiting.set(part, without(this.waiting.peek(part), overtaken));
    this.offered.add(part, overtaken);
  }

  /** Whether more than what was typed goes out with that part: it may have been changed elsewhere. */
  protected isSentWhole(part: CardPart): boolean {
    return part === 'share' || [...this.waiting.peek(part).values()].some(isList);
  }

  protected hasWaited(part: CardPart): boolean {
    return [...this.waiting.peek(part).values()].some(({ tried }) => tried !== undefined);
  }

  /** That part can't be sent now. By the time it can, something else may stand there. */
  protected markWaited(part: CardPart): void {
    this.waiting.set(
      part,
      changeEach(this.waiting.peek(part), (change) => ({ ...change, tried: change.tried ?? [] })),
    );
  }

  /** The offered words wait again: under those that wait, and not in place of those that are on their way. */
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

  /** What the service has already, whoever brought it there, needs no sending. */
  protected dropKnown(failed: Iterable<CardPart>): void {
    if (!this.#data.peek()) return;
    for (const part of this.offered.parts.peek().keys()) this.#dropKnownOf(this.offered, part);
    for (const part of failed) this.#dropKnownOf(this.waiting, part);
  }

  /** Of a block that is no more, nothing stays. */
  #dropKnownOf(layer: ChangeLayer, part: CardPart): void {
    const isThere = typeof part === 'string' || this.#data.peek()?.blockById(part) !== undefined;
    layer.set(part, isThere ? stillNew(layer.peek(part), this.#serviceRecord(part)) : noChanges);
  }

  #dataOf(part: CardPart): CardEditorData | undefined {
    return this.#former.value.get(part) ?? this.#data.value;
  }

  /** What the service last said of that part. */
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

  /** That part as the user has left it: what the service said, with all that was changed since. */
  recordOf(part: CardPart): JsonObject {
    const deleted = this.deleted.value.get(part);
    if (deleted) return deleted.json;
    const layers = [this.#arrived, this.#sending, this.waiting].map((layer) => layer.of(part));
    return overlaid(this.#serviceRecord(part), layers.reduce(layOver));
  }

  /** What the service has of that part, unless it was changed elsewhere. */
  savedOf(part: CardPart): JsonObject {
    return untracked(() =>
      overlaid(this.#serviceRecord(part), without(this.#arrived.peek(part), this.#refused.peek(part))),
    );
  }

  /** While a form is open, its words stay as they were typed. Gives back what ends that. */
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
      if (this.deleted.peek().get(part)?.hasWords === false) this.forget(part);
      this.#setAside(part);
      // From here on the card shows what visitors get.
      this.#arrived.set(part, without(this.#arrived.peek(part), this.#refused.peek(part)));
    };
  }

  /** Of "config", only the changed settings are given. */
  change(part: CardPart, values: JsonObject): void {
    const deleted = this.deleted.peek().get(part);
    if (deleted) {
      const typed = new Map(valuesByPath(values).map(([path, value]) => [path, { value }]));
      this.setDeleted(part, overlaid(deleted.json, typed), true);
      return;
    }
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

  /** One of these is being corrected: the others may have been refused for its sake alone. */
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

  /** The user has deleted a picture on the service: words at the others stay with them. */
  imageDeleted(id: number, isGone: RowTest): void {
    batch(() => {
      // Whoever types before the next reply is there types into what is left.
      const data = untracked(() => this.#dataOf(id))?.withoutImage(id, isGone);
      if (data) this.#former.value = new Map(this.#former.peek()).set(id, data);
      for (const layer of [this.offered, this.#refused, this.#arrived, this.#sending, this.waiting]) {
        layer.set(id, withoutRow(layer.peek(id), 'config.images', isGone));
      }
    });
  }

  /** The whole card was replaced: what was typed before it belongs to the card that was. */
  giveWay(): void {
    this.#arrived.clear();
    this.#refused.clear();
  }

  /** The block is no more, and nothing is to be saved of it. */
  forget(part: CardPart): void {
    batch(() => {
      this.deleted.value = new Map([...this.deleted.peek()].filter(([one]) => one !== part));
      this.#emptyLayers(part);
    });
  }

  #emptyLayers(part: CardPart): void {
    for (const layer of [this.offered, this.#refused, this.#arrived, this.waiting]) layer.take(part);
  }

  /** What waits of that part goes out now. Gives it as the service is to have it; nothing when it all has to wait. */
  protected send(part: CardPart): JsonObject | undefined {
    const known = this.#serviceValues(part);
    const waiting = this.waiting.peek(part);
    const overtaken = this.#overtaken(part);
    const all = layOver(this.#arrived.peek(part), waiting);
    const sent = changeEach(without(waiting, overtaken), (change, path) =>
      asSent(path, isList(change) ? all.get(path)! : change, known.get(path)),
    );
    if (sent.size === 0) return undefined;
    batch(() => {
      this.waiting.set(part, overtaken);
      this.#sending.set(part, sent);
    });
    return recordOf([...sent].map(([path, { value }]) => [path, value]));
  }

  /** The request for that part has ended. What was neither taken nor refused waits again. */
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

  /** All that the service may not have, by its part. */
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

/** More than any of them that the service may still have. */
const mostTried = 20;

/** As it goes out: with what was changed elsewhere. From then on the service may have it. */
function asSent(path: string, change: Change, theirs: unknown): Change {
  const value = applied(path, change, theirs);
  return { value, before: change.before, tried: [...(change.tried ?? []), value].slice(-mostTried) };
}

/** The service has it: newer words begin with it, also while the known reply, `old`, is from before. */
const asGround = ({ value }: Change, old: unknown): Change =>
  Array.isArray(value) ? { value, before: value, tried: [old] } : { value, before: value };

/** The same wish, made of the newest list. */
const rebased = (path: string, change: Change, theirs: unknown): Change => ({
  value: applied(path, change, theirs),
  before: Array.isArray(theirs) ? theirs : [],
});

/** A text or a choice of which the newest reply tells what stands there. What has waited still goes by the older one. */
function retyped(change: Change, theirs: unknown): Change {
  const { value, before, tried } = change;
  const isTyped = !isSameValue(value, before) || tried?.some((sent) => isSameValue(sent, theirs));
  if (!isTyped) return { ...change, value: theirs, before: theirs };
  return tried ? change : { ...change, before: theirs };
}
