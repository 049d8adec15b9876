import type { CacheFolder } from './cache-folder.ts';
import type { OpenCamera } from './camera.ts';
import type { HttpClient } from './http-client.ts';
import type { Journal } from './journal.ts';
import type { PhotoLibrary } from './photo-library.ts';
import type { SecureStorage } from './secure-storage.ts';
import type { UpdateService } from './update-service.ts';
import type { CreateWebView } from './web-view.ts';

export interface PickedImage {
  readonly name: string;
  /** Absent when the length cannot be read. */
  readonly size?: number;
  readBytes(): Promise<Uint8Array<ArrayBuffer>>;
  /** The picked file itself, for drawing and for uploads. */
  readonly blob: Blob;
}

/** What the system's own file picker is asked for; `accept` as in a page's file input. */
export interface FilePickerOptions {
  readonly accept: string;
  readonly capture?: boolean;
  readonly multiple?: boolean;
}

export type SaveResult = 'saved' | 'denied' | 'failed';
/** 'late': the browser opens the sheet only right after a tap. */
export type PictureSheetEnd = 'done' | 'closed' | 'late' | 'unavailable';
export type AppPermission = 'camera' | 'mediaLocation' | 'notifications';
/** 'prompt': the system has not been answered yet, or will ask again. */
export type PermissionAnswer = 'granted' | 'denied' | 'prompt';

export interface SystemServices {
  saveImage(bytes: Uint8Array<ArrayBuffer>, name: string, mime: string): Promise<SaveResult>;
  /** Where downloads don't reach the album: a sheet of the phone's own, in which the user saves all these pictures. */
  readonly openPictureSheet?: ((pictures: readonly File[]) => Promise<PictureSheetEnd>) | undefined;
  /** Stores a workbook where the user's other downloads are. */
  saveFile(bytes: Uint8Array<ArrayBuffer>, name: string): Promise<SaveResult>;
  shareText(text: string): Promise<boolean>;
}

export interface Clock {
  /** The time of day, in milliseconds since 1970. */
  now(): number;
  /** Milliseconds that only go forward, for waits and stalls. */
  elapsed(): number;
}

export interface Lifecycle {
  readonly isInForeground: boolean;
  /** Calls back each time the app returns to the foreground; returns the undo. */
  onResumed(listener: () => void): () => void;
  /** Calls back when the window gets the focus. It may have been visible all the time, beside another one. */
  onFocused(listener: () => void): () => void;
  onPaused(listener: () => void): () => void;
}

export interface Network {
  /** False only when there is certainly no network. */
  readonly isOnline: boolean;
  /** Calls back each time the phone has a network again; returns the undo. */
  onBack(listener: () => void): () => void;
}

export interface SystemBack {
  /** The phone's back button or gesture. The app never closes by itself: the listener decides. */
  onBack(listener: () => void): () => void;
}

export interface IncomingLinks {
  /** The link that started the app, once. */
  initialLink(): Promise<string | undefined>;
  onLink(listener: (link: string) => void): () => void;
  /** Keeps the link for `initialLink` after a reload; empty for none. */
  keep(link: string): void;
}

export interface Clipboard {
  /**
   * Safari lets a page copy only within the user's tap. A text that the service has yet to give is handed over at once,
   * as a promise; when that turns out empty, nothing is copied.
   */
  writeText(text: string | Promise<string>): Promise<boolean>;
  /** `undefined` when the phone refuses; empty when there is no text. */
  readText(): Promise<string | undefined>;
}

export interface UnfinishedWork {
  /** The screen stays on, as far as the phone allows, while any owner wants it. */
  keepAwake(owner: object, isWanted: boolean): void;
  /**
   * The browser asks before it closes or leaves the page while any owner has a `loss`. That names what would be lost;
   * it is empty for nothing.
   */
  askBeforeLeaving(owner: object, loss: string): void;
  /** What would be lost now, in the owners' words. */
  readonly losses: readonly string[];
  /** Runs `leave` without the browser's question, because the user has agreed already. False: the page stays. */
  leaveUnasked(leave: () => Promise<boolean>): Promise<boolean>;
}

/** A text that the next start of the app can read without waiting. It is not encrypted: keep nothing secret in it. */
export interface StartNote {
  /** Empty when there is none. */
  read(): string;
  write(text: string): void;
}

/** Where the service is, as the build or the person who started the host says. */
export interface ServiceAddress {
  /** The www form, such as https://www.example.com; no path. */
  readonly primary: URL;
  /** The bare domain, when the primary host is its www form. */
  readonly alternate?: URL;
}

/** Everything that the phone gives the app. Built once at start; tests hand in their own. */
export interface AppDependencies {
  readonly service: ServiceAddress;
  pickImages(options: { fromCamera: boolean; multiple?: boolean }): Promise<PickedImage[]>;
  /** Whether a picker would open now: the browser wants a tap of the last few seconds for it. */
  canOpenPicker(): boolean;
  /** Empty when the user cancels. */
  pickFiles(options: FilePickerOptions): Promise<File[]>;
  /** A link of the service, as other programs can open it. */
  linkForOthers(link: string): string;
  readonly createWebView: CreateWebView;
  readonly secureStorage: SecureStorage;
  readonly startNote: StartNote;
  readonly systemServices: SystemServices;
  readonly httpClient: HttpClient;
  /** The address from which a video of the service is streamed, without the user's session. */
  mediaAddress(url: URL): string;
  cacheFolder(name: string): CacheFolder;
  clearWebCookies(): Promise<void>;
  /** Opens a link in another application; true when one took it. */
  openExternalUrl(url: URL): Promise<boolean>;
  readonly clock: Clock;
  /** At least 0 and below 1. */
  random(): number;
  /** The app runs under an automated test. */
  readonly isTestRun: boolean;
  readonly lifecycle: Lifecycle;
  readonly network: Network;
  readonly systemBack: SystemBack;
  readonly incomingLinks: IncomingLinks;
  readonly clipboard: Clipboard;
  /** `undefined` when the phone cannot tell. */
  queryPermission(permission: AppPermission): Promise<PermissionAnswer | undefined>;
  /** Leads to the page of the phone's settings that belongs to the app; false where there is none. */
  openAppSettings(): Promise<boolean>;
  closeApp(): void;
  /** The live picture of the camera at the phone's back. */
  readonly openCamera: OpenCamera;
  /** Briefly, where the phone can. */
  vibrate(): void;
  readonly updateService: UpdateService;
  /** While work goes on that a sleeping phone or a closed page would cut off. */
  readonly unfinishedWork: UnfinishedWork;
  readonly journal: Journal;
  readonly photoLibrary: PhotoLibrary;
}
