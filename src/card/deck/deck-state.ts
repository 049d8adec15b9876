import { batch, type ReadonlySignal, signal } from '@preact/signals';
import { ScreenState } from '../../state/screen-state.ts';
import type { CardView } from '../model/card-view.ts';
import {
  cardCanvasHeight,
  cardLayoutAxis,
  cardLayoutTransition,
  cardPages,
  layoutHasCoverPage,
} from '../model/read-card.ts';
import { cubicCurve } from './cubic-curve.ts';

/** Calls `draw` with the time of each animation frame. Returns what ends that. */
export type EachFrame = (draw: (time: number) => void) => () => void;

/** 1 to the next page, -1 to the one before, 0 while none turns. */
type Direction = 1 | -1 | 0;

interface DeckMotion {
  readonly eachFrame: EachFrame;
  readonly asksForLessMotion: () => boolean;
}

/** A finger tears a ticket up to this progress, and gets there after `tearWay` pixels of an unscaled page. */
const tearLimit = 0.3;
const tearWay = 150;
/** Pixels a second: a flick turns the page however short its way. */
const flick = 600;

const settling = cubicCurve(0.215, 0.61, 0.355, 1);

/** Which page of a card is seen, and how far it has been turned. */
export class DeckState extends ScreenState {
  /** The pages that follow the cover, if there is one. */
  readonly pages;
  /** A page's index in the deck minus its index in `pages`: the cover comes before them. */
  readonly coverOffset: 0 | 1;
  readonly pageCount: number;
  readonly firstIndex: number;
  readonly transition: 'tear' | 'pin' | 'flip';
  readonly isVertical: boolean;
  readonly #motion: DeckMotion;
  readonly #tearSpan: number;

  readonly #index = signal(0);
  readonly index: ReadonlySignal<number> = this.#index;
  readonly #direction = signal<Direction>(0);
  readonly direction: ReadonlySignal<Direction> = this.#direction;
  readonly #progress = signal(0);
  /** How far the turn has come, 0 to 1. */
  readonly progress: ReadonlySignal<number> = this.#progress;
  readonly #isHintVisible = signal(true);
  readonly isHintVisible: ReadonlySignal<boolean> = this.#isHintVisible;
  readonly #isTornFromRest = signal(false);
  /** The page tears without a finger, such as after a tap on a dot. */
  readonly isTornFromRest: ReadonlySignal<boolean> = this.#isTornFromRest;
  /** Finishes the animation of the present turn at once. */
  #arrive: (() => void) | undefined;

  constructor(card: CardView, motion: DeckMotion) {
    super();
    this.#motion = motion;
    this.pages = cardPages(card);
    this.coverOffset = layoutHasCoverPage(card) ? 1 : 0;
    this.pageCount = this.pages.length + this.coverOffset;
    this.firstIndex = this.pages.length > 0 ? this.coverOffset : 0;
    this.#index.value = this.firstIndex;
    const transition = cardLayoutTransition(card);
    this.transition = transition === 'tear' || transition === 'pin' ? transition : 'flip';
    this.isVertical = cardLayoutAxis(card) === 'y';
    this.#tearSpan = tearWay / cardCanvasHeight(card);
    this.register(() => this.rest());
  }

  has(index: number): boolean {
    return index >= 0 && index < this.pageCount;
  }

  /** A finger has moved by so many pixels along the deck; `span` is the deck's length on the screen. */
  drag(delta: number, span: number): void {
    if (this.#arrive) return;
    if (this.#direction.peek() === 0) {
      if (Math.abs(delta) < 1) return;
      const direction = delta < 0 ? 1 : -1;
      if (!this.has(this.#index.peek() + direction)) return;
      this.#direction.value = direction;
      this.#isHintVisible.value = false;
    }
    const way = (-delta * this.#direction.peek()) / span;
    const [step, limit] = this.#isTear ? [(way / this.#tearSpan) * tearLimit, tearLimit] : [way * 1.3, 1];
    this.#progress.value = Math.min(limit, Math.max(0, this.#progress.peek() + step));
  }

  /** The finger has left with this speed, in pixels a second. */
  async release(speed: number): Promise<void> {
    const direction = this.#direction.peek();
    if (direction === 0 || this.#arrive) return;
    const isFar = this.#progress.peek() > (this.#isTear ? 0.165 : 0.28);
    await this.#settle(isFar || -speed * direction > flick);
  }

  /** The drag was cancelled, such as by a second finger: the page goes back. */
  async letGo(): Promise<void> {
    if (this.#direction.peek() !== 0 && !this.#arrive) await this.#settle(false);
  }

  /** Ends a turn at once, as the deck is out of sight. A page that was still being dragged goes back. */
  rest(): void {
    if (this.#arrive) this.#arrive();
    else this.#end(false);
  }

  /** However far the page is, one turn leads to it. */
  async goToPage(target: number): Promise<void> {
    const index = this.#index.peek();
    if (target === index || !this.has(target) || this.#direction.peek() !== 0) return;
    const direction = index < target ? 1 : -1;
    batch(() => {
      this.#index.value = target - direction;
      this.#direction.value = direction;
      this.#progress.value = 0;
      this.#isHintVisible.value = false;
    });
    await this.#settle(true);
  }

  get #isTear(): boolean {
    return this.transition === 'tear' && this.#direction.peek() === 1;
  }

  #settle(isTurning: boolean): Promise<void> {
    const start = this.#progress.peek();
    const goal = isTurning ? 1 : 0;
    this.#isTornFromRest.value = isTurning && start === 0 && this.#isTear;
    const isPaper = this.transition === 'tear';
    const ms = isPaper ? (isTurning ? Math.max(300, Math.round((1 - start) * 1300)) : 280) : 420;
    const curve = isPaper && isTurning ? (share: number) => share : settling;
    return new Promise((resolve) => {
      let began: number | undefined;
      const stop = this.#motion.eachFrame((time) => {
        began ??= time;
        const share = this.#motion.asksForLessMotion() ? 1 : (time - began) / ms;
        if (share >= 1) this.#arrive?.();
        else this.#progress.value = start + (goal - start) * curve(share);
      });
      this.#arrive = () => {
        stop();
        this.#arrive = undefined;
        this.#end(isTurning);
        resolve();
      };
    });
  }

  #end(hasTurned: boolean): void {
    batch(() => {
      if (hasTurned) this.#index.value += this.#direction.peek();
      this.#direction.value = 0;
      this.#progress.value = 0;
      this.#isTornFromRest.value = false;
    });
  }
}
