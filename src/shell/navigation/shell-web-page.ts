import type { ReadonlySignal } from '@preact/signals';

/** What there is to show of a web page's loading. */
export interface WebPageState {
  readonly isLoading: boolean;
  /** The requested page has not begun to show: what is in view is another one, or nothing. */
  readonly isArriving: boolean;
  /** A page has been shown since the app started. */
  readonly hasLoaded: boolean;
  readonly error?: { readonly title: string; readonly message: string };
}

/** The one web page that always lies under the native screens, as the shell sees it. */
export interface ShellWebPage {
  readonly state: ReadonlySignal<WebPageState>;
  /** The iframe of the page. It must not be moved within the document: that would load the page anew. */
  readonly element: HTMLElement;
  /** How many pages its history has before the one that is shown or loading. */
  readonly position: number;
  /** Loads an in-app path, in the user's web session where there is a user. A later call overtakes this one. */
  load(path: string): void;
  goBack(): void;
  /** Shows an earlier page of its history as it was left; false when that cannot be. */
  returnTo(position: number, path: string): boolean;
  /** Loads the page again that is shown, or that failed to show. */
  reload(): void;
  /** Call it when the page is in view again: it reloads if something was saved in the app meanwhile. */
  catchUp(): Promise<void>;
  /** Opens the page's own list of notifications. */
  openNotifications(): void;
  close(): void;
}

/** What the web page tells and asks the shell. */
export interface WebPageOwner {
  /** No native screen lies over the page. */
  isPageSeen(): boolean;
  /** The page now shows this path of the service. */
  pageShown(path: string): void;
  /** A link was tapped in the page; true when a native screen took it. */
  takeLink(path: string): boolean;
  /** Whether a native screen takes such a link. */
  takesLink(path: string): boolean;
  /** Opens what the page itself may not: a path as if it was tapped in the app. */
  open(path: string): void;
  back(): void;
  /** The user was somewhere else before this page opened. */
  hasWayBack(): boolean;
  /** The page asks for something that the app does itself. */
  scan(): void;
  viewImage(workId: string): void;
  showPlaceholder(request: FeatureRequest): void;
}

/** Something that the app does not have yet, and what it was asked for. */
export interface FeatureRequest {
  readonly feature: 'upload' | 'viewImage' | 'share';
  readonly workId?: string;
  readonly link?: URL;
  /** The service's page that does the same. */
  readonly webPath?: string;
}
