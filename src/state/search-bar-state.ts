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
  user: SearchBarUser | undefined;

  constructor(text: string) {
    this.text = signal(text);
  }

  type(text: string): void {
    this.text.value = text;
    this.user?.onQueryChanged(text);
  }

  submit(text: string): void {
    this.user?.submitKeyword(text);
  }
}
