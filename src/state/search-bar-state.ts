import { signal } from '@preact/signals';

/** The screen that answers what is typed into the field of the top bar. */
export interface SearchBarUser {
  /** Each text as it is typed. */
  onQueryChanged(text: string): void;
  onSubmit(text: string): void;
}

/** The search field of the top bar. The search screen shares its text and answers it while it is shown. */
export class SearchBarState {
  readonly text = signal('');
  user: SearchBarUser | undefined;

  type(text: string): void {
    this.text.value = text;
    this.user?.onQueryChanged(text);
  }

  submit(text: string): void {
    this.user?.onSubmit(text);
  }
}
