import type { ReadonlySignal } from '@preact/signals';
import type { ComponentType } from 'preact';

/** What the shell shows of the web page's loading. */
export interface WebPageState {
  readonly isLoading: boolean;
  /** From 0 to 100; 0 when nobody knows. */
  readonly progress: number;
  /** A page has been shown since the app started. */
  readonly hasLoaded: boolean;
  readonly error?: { readonly title: string; readonly message: string };
}

/** The one web page that always lies under the native screens, as the shell sees it. */
export interface ShellWebPage {
  readonly state: ReadonlySignal<WebPageState>;
  /** How many steps its history has behind the page that is shown. */
  readonly position: number;
  /** Loads an in-app path, in the user's web session where there is a user. A later call overtakes this one. */
  load(path: string): void;
  goBack(): void;
  reload(): void;
  /** After an error: what was to be shown, once more. */
  retry(): void;
  /** Opens the page's own list of notifications. */
  openNotifications(): void;
  close(): void;
  /** Where the page shows. It stands for as long as the shell does. */
  readonly View: ComponentType;
}

/** What the web page tells and asks the shell. */
export interface WebPageOwner {
  /** The page now shows this path of the service. */
  pageShown(path: string): void;
  /** A link was tapped in the page; true when a native screen took it. */
  takeLink(path: string): boolean;
}
