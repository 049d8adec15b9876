import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';

export type CaptionKind = 'caption' | 'video';
/** The AI costs credits; texts out of ready sentences are free. */
export type CaptionEngine = 'ai' | 'template';

export interface CaptionChoices {
  readonly kind: CaptionKind;
  /** Nothing while the user has not chosen: then the AI writes where it can. */
  readonly engine?: CaptionEngine;
  readonly platform: string;
  readonly titleStyle: string;
  /** For videos the only style. */
  readonly bodyStyle: string;
}

/** What the user wants of the texts. Most of it stays for as long as the assistant is open. */
export class CaptionSettings {
  readonly #choices = signal<CaptionChoices>({
    kind: 'caption',
    platform: 'xiaohongshu',
    titleStyle: 'casual',
    bodyStyle: 'casual',
  });
  readonly choices: ReadonlySignal<CaptionChoices> = this.#choices;
  readonly #staysFree = signal(false);
  /** The texts were free when the user came to them: they cost nothing until an engine is chosen. */
  readonly staysFree: ReadonlySignal<boolean> = this.#staysFree;
  /** A sentence of the user's own. */
  readonly note = signal('');
  /** Who did what, by role. */
  readonly credits = { 出镜: signal(''), 摄影: signal(''), 后期: signal('') };
  readonly words = computed(() =>
    [this.note, ...Object.values(this.credits)].map((field) => field.value.trim()),
  );
  /** Those that the post began with. */
  readonly #firstWords = signal<readonly string[]>([]);
  /** Something was typed for this post. */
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

  /** For the next post: others will be in its pictures, taken and edited by the same people. */
  startAnew(): void {
    batch(() => {
      for (const field of [this.note, this.credits.出镜]) field.value = '';
      this.#firstWords.value = this.words.value;
    });
  }
}
