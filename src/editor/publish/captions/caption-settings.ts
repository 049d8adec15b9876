import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';

export type CaptionKind = 'caption' | 'video';
/** The AI costs credits; texts from templates are free. */
export type CaptionEngine = 'ai' | 'template';

export interface CaptionChoices {
  readonly kind: CaptionKind;
  /** `undefined` until the user has chosen: then the AI is used where possible. */
  readonly engine?: CaptionEngine;
  readonly platform: string;
  readonly titleStyle: string;
  /** For videos this is the only style. */
  readonly bodyStyle: string;
}

/** The user's settings for the texts. Most of them are kept while the assistant is open. */
export class CaptionSettings {
  readonly #choices = signal<CaptionChoices>({
    kind: 'caption',
    platform: 'xiaohongshu',
    titleStyle: 'casual',
    bodyStyle: 'casual',
  });
  readonly choices: ReadonlySignal<CaptionChoices> = this.#choices;
  readonly #staysFree = signal(false);
  /** The step began without the AI, so texts stay free until the user chooses an engine. */
  readonly staysFree: ReadonlySignal<boolean> = this.#staysFree;
  /** A sentence of the user's own. */
  readonly note = signal('');
  /** Names of those who took part, by role. */
  readonly credits = { 出镜: signal(''), 摄影: signal(''), 后期: signal('') };
  readonly words = computed(() =>
    [this.note, ...Object.values(this.credits)].map((field) => field.value.trim()),
  );
  /** The words that were taken over from the last post. */
  readonly #firstWords = signal<readonly string[]>([]);
  /** Whether the user has typed something for this post. */
  readonly hasOwnWords = computed(() =>
    this.words.value.some((word, place) => word !== '' && word !== this.#firstWords.value[place]),
  );

  choose(change: Partial<CaptionChoices>): void {
    batch(() => {
      this.#choices.value = { ...this.#choices.peek(), ...change };
      if (change.engine) this.#staysFree.value = false;
    });
  }

  stayFree(staysFree: boolean): void {
    this.#staysFree.value = staysFree;
  }

  /** For the next post, which shows other people: photographer and editor usually stay the same. */
  startAnew(): void {
    batch(() => {
      for (const field of [this.note, this.credits.出镜]) field.value = '';
      this.#firstWords.value = this.words.value;
    });
  }
}
