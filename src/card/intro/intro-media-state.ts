import { type ReadonlySignal, signal } from '@preact/signals';
import { ScreenState } from '../../state/screen-state.ts';
import { jsonDoubleOrNull } from '../../values/json.ts';
import type { CardView } from '../model/card-view.ts';
import { cardIntro, creatorCardIntroType } from '../model/read-card.ts';

/** 'coming': the screen is black until the photo has loaded, or the film plays. */
export type IntroMediaPhase = 'coming' | 'shown' | 'leaving';

const photoPatienceMs = 2500;
const filmMs = 3600;

const within = (low: number, value: number, high: number) => Math.min(Math.max(value, low), high);

/** The photo or film before a card: it stays for a moment and goes, whatever becomes of it. */
export class IntroMediaState extends ScreenState {
  readonly isFilm: boolean;
  /** How long a photo stays, and how long it takes to come and to go. */
  readonly introDurationMs: number;
  readonly fadeDelayMs: number;
  readonly #phase = signal<IntroMediaPhase>('coming');
  readonly phase: ReadonlySignal<IntroMediaPhase> = this.#phase;
  readonly #onDone: () => void;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(card: CardView, onDone: () => void) {
    super();
    this.isFilm = creatorCardIntroType(card) === 'video';
    this.introDurationMs = Math.round(within(1, jsonDoubleOrNull(cardIntro(card).duration) ?? 1, 2) * 1000);
    this.fadeDelayMs = Math.round(within(0, this.introDurationMs * 0.35, 600));
    this.#onDone = onDone;
    this.register(() => clearTimeout(this.#timer));
  }

  /** `canShow`: there is something that may be shown. In a test run no film plays, only its poster is seen. */
  start(canShow: boolean, isTestRun: boolean): void {
    const longestFilm = isTestRun ? this.introDurationMs : filmMs;
    if (!canShow) this.finishIntro();
    else this.#wait(this.isFilm ? longestFilm : this.introDurationMs + photoPatienceMs, this.finishIntro);
  }

  readonly showPhoto = (): void => {
    if (this.#phase.peek() !== 'coming' || !this.isShown) return;
    this.#phase.value = 'shown';
    this.#wait(this.introDurationMs + this.fadeDelayMs, this.finishIntro);
  };

  /** Called when the photo or film has ended or failed, takes too long, or is skipped. */
  readonly finishIntro = (): void => {
    if (this.#phase.peek() === 'leaving' || !this.isShown) return;
    this.#phase.value = 'leaving';
    this.#wait(this.fadeDelayMs + 40, this.#onDone);
  };

  #wait(ms: number, next: () => void): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(next, ms);
  }
}
