/** What a page in a web view needs to know; the host puts it at the page's head. */
export interface WebPageSettings {
  /** The service's origin that this page came from. */
  readonly origin: string;
  /** The service's own origins: links to them stay in the web view. */
  readonly ownOrigins: readonly string[];
  readonly userAgent: string;
  /** The app's own origin: the page talks to a frame of it, and to nobody else. */
  readonly app: string;
  /** Stands before the names of the page's cookies. */
  readonly cookiePrefix: string;
  /** The name of a cookie that tells one sending of a form from the next. */
  readonly formCookie: string;
  /** The status that the page came with: not every browser tells it. */
  readonly status: number;
  /** The service redirected to this foreign address. The page has no content: it only asks the app to open it. */
  readonly leadsTo?: string | undefined;
}

/** What a page asks of the phone when it wants files. */
export interface FileChooserRequest {
  readonly acceptTypes: readonly string[];
  readonly multiple: boolean;
  readonly capture: boolean;
}

/** The scripts that the app may run in a page. */
export type PageScript =
  /** Turns logging out, downloads and pulling down into messages to the app. */
  | { readonly name: 'shim' }
  | { readonly name: 'lowData'; readonly enabled: boolean }
  /** Loads the page anew where it stands, unless something was typed there. */
  | { readonly name: 'refresh' }
  /** Presses a button of the page. */
  | { readonly name: 'click'; readonly selector: string };

/** Where a page lies in the history of its frame. */
export interface PagePlace {
  readonly url: string;
  /** `undefined` in browsers without the Navigation API. */
  readonly position?: number | undefined;
  /** A new page, a new step within the page, a reload, or a return to an earlier step. */
  readonly way: 'page' | 'part' | 'stays' | 'back';
}

/** From a page to the app. Addresses are the service's own. */
export type FromPage = { readonly webView: true } & (
  | ({
      readonly type: 'started';
      readonly status: number;
      /** How many milliseconds ago the way to the page began. The documents' clocks may differ. */
      readonly age: number;
    } & PagePlace)
  | { readonly type: 'finished'; readonly url: string }
  /** Sent when a page from the host appears and disappears. The browser's own error page sends neither. */
  | { readonly type: 'here' | 'gone'; readonly document: number }
  /** A navigation within the same document. */
  | ({ readonly type: 'moved' } & PagePlace)
  /** Without `url` when a form was sent: its reply can't be requested again. */
  | { readonly type: 'leaving'; readonly url?: string }
  | { readonly type: 'navigation'; readonly id: number; readonly url: string }
  | { readonly type: 'bridge'; readonly text: string }
  | { readonly type: 'files'; readonly id: number; readonly request: FileChooserRequest }
  | { readonly type: 'backPressed' }
  | { readonly type: 'tapped' }
  /** The app has refused to open `leadsTo`: go back, as this page has no content. */
  | { readonly type: 'turnsBack' }
);

/** From the app to a page. */
export type ToPage = { readonly webView: true } & (
  | { readonly type: 'decision'; readonly id: number; readonly proceed: boolean }
  | { readonly type: 'files'; readonly id: number; readonly files: readonly File[] }
  | { readonly type: 'run'; readonly script: PageScript }
  | { readonly type: 'back'; readonly steps: number }
  /** The present history entry of the window may lack this frame's page: the page writes itself into it. */
  | { readonly type: 'keepPlace' }
  | { readonly type: 'stop' }
);

/** A message without the mark that tells it from the page's own ones. */
export type Message<T> = T extends unknown ? Omit<T, 'webView'> : never;
