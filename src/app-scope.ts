import type { ReadonlySignal } from '@preact/signals';
import { createContext } from 'preact';
import { useContext } from 'preact/hooks';
import type { ImageLoader } from './images/image-loader.ts';
import type { ApiClient } from './net/api-client.ts';
import type { ApiError } from './net/api-error.ts';
import type { GuestAction } from './net/guest-prompts.ts';
import type { StartupConfig } from './net/startup-config.ts';
import type { AppDependencies } from './platform/dependencies.ts';
import type { JsonObject } from './values/json.ts';

/** The signed-in user, as far as every screen may show it. */
export interface AccountSummary {
  readonly uid: number;
  readonly displayName: string;
  readonly handle: string;
  readonly avatarUrl?: URL;
}

/** What the app learns from the reply to a sign-in. */
export interface SignInResult {
  /** Without its picture yet; `undefined` when the reply names no user. */
  readonly account?: AccountSummary;
  /** Where the service wants the user to go first; "/" for nowhere. */
  readonly nextPath: string;
}

export interface OpenRouteOptions {
  /** This screen is done with, as after saving, cancelling or deleting: back does not lead to it again. */
  readonly replace?: boolean;
  /**
   * With `replace`: a screen with unsaved input is kept, and shows it again when it is opened the next time.
   */
  readonly keepsWork?: boolean;
  /**
   * If the screen right below is of the same kind, it comes to the front as it was left, and no new one
   * opens.
   */
  readonly returns?: boolean;
  /** Opens a tool or a page over what is shown now, sheets included: back leads there again. */
  readonly over?: boolean;
  /** The link was in a snack message, which may outlast the screen that showed it. */
  readonly fromMessage?: boolean;
}

/**
 * What every screen may ask of the app. The shell implements it; no area imports the shell.
 * Screens' state classes take the few members they need, not the whole.
 */
export interface AppScope {
  readonly deps: AppDependencies;
  readonly api: ApiClient;
  readonly config: ReadonlySignal<StartupConfig | undefined>;
  readonly account: ReadonlySignal<AccountSummary | undefined>;
  readonly isGuest: ReadonlySignal<boolean>;
  readonly lowDataMode: ReadonlySignal<boolean>;
  /** For this phone, whoever signs in. */
  setLowDataMode(isOn: boolean): Promise<void>;
  /** The pictures that this phone keeps. */
  readonly images: Pick<ImageLoader, 'cacheSizeBytes' | 'clearAll' | 'load' | 'retain' | 'release'>;
  /** Rises at each sign-in and each end of a session: what belongs to an older one is dropped. */
  readonly session: ReadonlySignal<number>;

  /** Whether the service has switched on the app's own screens for an area. */
  isNativeFeatureOn(area: string): boolean;

  /** Opens an in-app path: a native screen where there is one, else the service's web page. */
  openRoute(path: string, options?: OpenRouteOptions): void;
  /** Opens the service's web page of that path. */
  openPath(path: string): void;
  /** Opens a web page with a title over everything. */
  openWebPage(title: string, path: string): void;
  /** Opens an address outside the app; false when nothing took it. */
  openExternalUri(url: URL): Promise<boolean>;

  /**
   * Asks a guest to sign in. True when the user is signed in by then, and the page that asked still shown.
   */
  requireSignedIn(action: GuestAction): Promise<boolean>;
  /** The same for a guest who has just asked to sign in: straight to the sign-in page. */
  openGuestLogin(): Promise<boolean>;
  /**
   * Offers what an error asks the user to do first: update, consent, profile, phone, sign-in. True when it
   * took care of the error; false when all there is to do is to show its message.
   */
  handleApiErrorWithRecovery(error: ApiError, options?: { readonly returnTo?: string }): Promise<boolean>;
  /** Enters the app after a sign-in, whose tokens are stored already. */
  adoptSignIn(result: SignInResult): Promise<void>;
  /** Shows the update page, as this version no longer works. Without an address it uses that of `config`. */
  requireUpdate(downloadUrl: string): void;
  browseAsGuest(): void;
  /** The service ended the session: back to the sign-in page, with its message. */
  endSessionWithMessage(message: string): Promise<void>;
  /** The user signs out. */
  logout(): Promise<void>;

  refreshAccount(force?: boolean): Promise<void>;
  /** The billing reply of the signed-in user. */
  readonly billingAccount: ReadonlySignal<JsonObject | undefined>;
  refreshBillingAccount(): Promise<void>;
}

export const AppScopeContext = createContext<AppScope | undefined>(undefined);

export function useAppScope(): AppScope {
  const scope = useContext(AppScopeContext);
  if (!scope) throw new Error('This view stands outside the app.');
  return scope;
}
