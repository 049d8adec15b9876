import { type Signal, signal } from '@preact/signals';

/** The search screen below the top bar, which searches for what is typed there. */
export interface SearchBarUser {
  /** Each text as it is typed. */
  onQueryChanged(text: string): void;
  submitKeyword(text: string): void;
}

/** The search field in the top bar. Each search screen has its own. */
export class SearchBarState {
  readonly text: Signal<string>;
  #user: SearchBarUser | undefined;
  /** What the user did in the field before its screen had loaded. */
  #unanswered: 'typed' | 'submitted' | undefined;

  constructor(text: string) {
    this.text = signal(text);
  }

  type(text: string): void {
    this.text.value = text;
    if (this.#user) this.#user.onQueryChanged(text);
    else this.#unanswered = 'typed';
  }

  submit(text: string): void {
    if (this.#user) this.#user.submitKeyword(text);
    else this.#unanswered = 'submitted';
  }

  /** That keyword has been dealt with. What was typed since stays. */
  empty(keyword: string): void {
    if (this.text.peek().trim() === keyword) this.text.value = '';
  }

  /** The search screen has loaded. Returns the keyword that was submitted before, for its first request. */
  connect(user: SearchBarUser): string | undefined {
    const text = this.text.peek();
    const unanswered = this.#unanswered;
    this.#unanswered = undefined;
    this.#user = user;
    if (unanswered === 'typed') user.onQueryChanged(text);
    return unanswered === 'submitted' ? text.trim() : undefined;
  }
}
