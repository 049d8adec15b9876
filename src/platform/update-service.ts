import { deletePackages } from './package-files.ts';
import { restartApp } from './restart-app.ts';
import { hasNewBuild } from './start-page.ts';
import { download } from './system-services.ts';

export type SignatureCheckResult = 'match' | 'mismatch' | 'invalid' | 'unknown';

/** How the app becomes newer: by a build that its host has, or by a package that the phone installs. */
export interface UpdateService {
  /** Whether the host has another build than the running one; `undefined` when it doesn't answer. */
  hasNewBuild(): Promise<boolean | undefined>;
  /** Loads the host's build; false when it can't be reached. */
  loadNewBuild(): Promise<boolean>;
  /** Whether this phone can install packages at all. */
  readonly takesPackages: boolean;
  deletePackages(): Promise<void>;
  checkSignature(file: File): Promise<SignatureCheckResult>;
  canInstall(): Promise<boolean>;
  /** True when the phone has taken the package. */
  install(file: File): Promise<boolean>;
  /** True when packages may be installed once the user is back. */
  openInstallSettings(): Promise<boolean>;
}

const packageType = 'application/vnd.android.package-archive';

export const updateService: UpdateService = {
  hasNewBuild,
  loadNewBuild: restartApp,
  takesPackages: /\bAndroid\b/.test(navigator.userAgent),
  deletePackages,
  // A page can't read signatures. The phone refuses a package that somebody else has signed.
  checkSignature: async () => 'unknown',
  // The phone asks by itself when the user opens the package.
  canInstall: async () => true,
  install: async (file) => (await download(file, file.name, packageType)) === 'saved',
  openInstallSettings: async () => false,
};
