import { type ReadonlySignal, signal } from '@preact/signals';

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

/** What the user wants of the texts. It stays for as long as the assistant is open. */
export class CaptionSettings {
  readonly #choices = signal<CaptionChoices>({
    kind: 'caption',
    platform: 'xiaohongshu',
    titleStyle: 'casual',
    bodyStyle: 'casual',
  });
  readonly choices: ReadonlySignal<CaptionChoices> = this.#choices;
  /** A sentence of the user's own. */
  readonly note = signal('');
  /** Who did what, by role. */
  readonly credits = { 出镜: signal(''), 摄影: signal(''), 后期: signal('') };

  choose(change: Partial<CaptionChoices>): void {
    this.#choices.value = { ...this.#choices.peek(), ...change };
  }
}
