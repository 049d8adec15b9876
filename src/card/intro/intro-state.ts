import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { asksForLessMotion } from '../../platform/phone-events.ts';
import type { CardView } from '../model/card-view.ts';
import { cardHasIntroMedia, cardOwnerUsername, creatorCardIntroType } from '../model/read-card.ts';

/** 'waiting': the card's parts will fly in once its fonts and icons are there. */
export type IntroStage = 'none' | 'waiting' | 'layout' | 'media';

const dayMs = 86_400_000;
const storagePatienceMs = 400;
const layoutPatienceMs = 1500;
/** Whatever a photo or film does, the card can be used by then. */
const longestMs = 7500;
/** The parts begin to move once they are drawn, which may take a slow phone a while. */
const drawingMs = 1000;

/** The result of `work`; `undefined` when it fails or takes longer. */
async function outcomeWithin<T>(ms: number, work: Promise<T>): Promise<T | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<undefined>((resolve) => {
    timer = setTimeout(() => resolve(undefined), ms);
  });
  try {
    return await Promise.race([work.catch(() => undefined), late]);
  } finally {
    clearTimeout(timer);
  }
}

/**
 * The entrance of a card, at most once a day for each owner. Its view calls `end` when it is over; a timer
 * does so if the view fails to, so that the card can be used in any case.
 */
export class IntroState {
  readonly #app: Pick<AppScope, 'deps' | 'lowDataMode'>;
  readonly #asksForLessMotion: () => boolean;
  readonly #stage = signal<IntroStage>('none');
  readonly stage: ReadonlySignal<IntroStage> = this.#stage;
  #end: ReturnType<typeof setTimeout> | undefined;

  constructor(app: Pick<AppScope, 'deps' | 'lowDataMode'>, lessMotion = asksForLessMotion) {
    this.#app = app;
    this.#asksForLessMotion = lessMotion;
  }

  /** To be known before the card is drawn, or a card seen today would flash black. */
  async choose(card: CardView): Promise<IntroStage> {
    const hasMedia = cardHasIntroMedia(card);
    const { deps, lowDataMode } = this.#app;
    const isWanted = hasMedia || creatorCardIntroType(card) === 'layout';
    if (!isWanted || deps.isTestRun || lowDataMode.peek() || this.#asksForLessMotion()) return 'none';
    const stored = await outcomeWithin(storagePatienceMs, deps.secureStorage.read(this.#key(card)));
    const seenAt = /^\d+$/.test(stored ?? '') ? Number(stored) : 0;
    const age = deps.clock.now() - seenAt;
    if (seenAt > 0 && age >= 0 && age < dayMs) return 'none';
    return hasMedia ? 'media' : 'waiting';
  }

  /** Called once the card has loaded. `ready` resolves when the fonts and icons of its parts are there. */
  async begin(card: CardView, stage: IntroStage, ready: Promise<unknown>): Promise<void> {
    this.#stage.value = stage;
    if (stage === 'waiting') {
      const isReady = await outcomeWithin(
        layoutPatienceMs,
        ready.then(() => true),
      );
      if (this.#stage.peek() !== 'waiting') return;
      this.#stage.value = isReady ? 'layout' : 'none';
    }
    if (this.#stage.peek() === 'none') return;
    const length = stage === 'media' ? longestMs : card.theme.entrance.ms + drawingMs;
    this.#end = setTimeout(() => this.end(), length);
    // Not awaited: if storing fails, the entrance only plays again the next time.
    const { clock, secureStorage } = this.#app.deps;
    secureStorage.write(this.#key(card), String(clock.now())).catch(() => {});
  }

  /** Called when the entrance is over or skipped. */
  readonly end = (): void => {
    clearTimeout(this.#end);
    this.#stage.value = 'none';
  };

  readonly #key = (card: CardView) => `card_intro_seen:${cardOwnerUsername(card)}`;
}
