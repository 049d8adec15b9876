import { type Signal, signal } from '@preact/signals';

/** The screen that answers what is typed into the field of the top bar. */
export interface SearchBarUser {
  /** Each text as it is typed. */
  onQueryChanged(text: string): void;
  submitKeyword(text: string): void;
}

/** The search field of the top bar, as it stands over one search screen: each has a text of its own. */
export class SearchBarState {
  readonly text: Signal<string>;
  #user: SearchBarUser | undefined;
  /** The field takes words before its screen has loaded. */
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

  /** From now on `user` answers. Gives the keyword that was submitted before, for its first load. */
  connect(user: SearchBarUser): string | undefined {
    const text = this.text.peek();
    const unanswered = this.#unanswered;
    this.#unanswered = undefined;
    this.#user = user;
    if (unanswered === 'typed') user.onQueryChanged(text);
    return unanswered === 'submitted' ? text.trim() : undefined;
  }
}
