/*
 * Turns the service's startup reply into a config, and answers from it whether there is an update
 * and whether the app may fetch the package itself. Version texts are compared as four numbers
 * with the app's own version. Parsing checks only the form of a package, not its host: that
 * happens in `trustedPackageOf`, which needs the service's hosts.
 */
import { parseUrl } from '../platform/parse-url.ts';
import { asJsonMap, type JsonObject, textOrEmpty } from '../values/json.ts';
import { appVersion } from './app-version.ts';
import type { ServiceHosts } from './service-hosts.ts';

export interface UpdatePackage {
  readonly version: string;
  readonly url: URL;
  /** 64 lower-case hexadecimal digits. */
  readonly sha256: string;
  readonly size: number;
  readonly releasedAt: string;
  readonly notes: string;
}

export interface StartupConfig {
  readonly latestVersion: string;
  readonly downloadUrl: string;
  readonly features: Readonly<Record<string, boolean>>;
  readonly updateRequired: boolean;
  readonly updateAvailable: boolean;
  readonly updatePackage?: UpdatePackage;
  readonly mediaOrigins: readonly string[];
}

/** Odd values fall back to each field's default; a doubtful package is dropped whole. */
export function parseStartupConfig(reply: JsonObject): StartupConfig {
  // An explicit boolean wins, so `false` holds even beside a newer version. Without one the
  // version decides, and an unreadable version gives `false`.
  const flagOr = (value: unknown, version: unknown) =>
    typeof value === 'boolean' ? value : isNewerThanAppVersion(textOrEmpty(version));
  // Only a literal `true` switches a feature on: 1 or 'true' gives `false`.
  const features = Object.entries(asJsonMap(reply.features)).map(([key, value]) => [key, value === true]);
  const origins = Array.isArray(reply.media_origins) ? reply.media_origins : [];
  return {
    latestVersion: textOrEmpty(reply.latest_version),
    downloadUrl: textOrEmpty(reply.download_url),
    features: Object.fromEntries(features),
    updateRequired: flagOr(reply.update_required, reply.min_version),
    updateAvailable: flagOr(reply.update_available, reply.latest_version),
    updatePackage: parseUpdatePackage(reply.package),
    mediaOrigins: origins
      .filter((item): item is string => typeof item === 'string')
      .map((item) => item.trim())
      .filter(Boolean),
  };
}

/** There is a newer version, which may or may not be required. */
export const offersUpdate = ({ updateAvailable, updatePackage }: StartupConfig): boolean =>
  updateAvailable || (updatePackage !== undefined && isNewerThanAppVersion(updatePackage.version));

export function parseUpdatePackage(value: unknown): UpdatePackage | undefined {
  const fields = asJsonMap(value);
  const version = textOrEmpty(fields.version).trim();
  const url = parseUrl(textOrEmpty(fields.url).trim());
  const sha256 = textOrEmpty(fields.sha256).trim().toLowerCase();
  const { size } = fields;
  if (!parseVersionParts(version) || !url || !/^[0-9a-f]{64}$/.test(sha256)) return undefined;
  // Rules out zero, negative sizes, fractions and numbers too large to be exact.
  if (typeof size !== 'number' || !Number.isSafeInteger(size) || size <= 0) return undefined;
  // These two are optional: without them the package is still kept.
  const [releasedAt, notes] = [fields.released_at, fields.notes].map((text) => textOrEmpty(text).trim());
  return { version, url, sha256, size, releasedAt: releasedAt ?? '', notes: notes ?? '' };
}

/** One to four groups of digits, as four numbers. */
export function parseVersionParts(text: string): readonly number[] | undefined {
  if (!/^\d{1,6}(\.\d{1,6}){0,3}$/.test(text.trim())) return undefined;
  const parts = text.trim().split('.').map(Number);
  return [...parts, 0, 0, 0].slice(0, 4);
}

export function isNewerThanAppVersion(text: string): boolean {
  const [theirs, ours] = [parseVersionParts(text), parseVersionParts(appVersion)];
  if (!theirs || !ours) return false;
  // The first group that differs decides, as a number: 1.10 is newer than 1.9, though it sorts
  // lower as text. Equal versions give -1 and so are not newer.
  const index = theirs.findIndex((part, at) => part !== ours[at]);
  return index >= 0 && theirs[index]! > ours[index]!;
}

/** Whether the app may download and install a package from there itself. */
export function isTrustedApkDownloadUrl(hosts: ServiceHosts, url: URL): boolean {
  // The whole address is searched for '#' because `hash` is also empty when nothing follows the
  // sign. The file name needs two digits in its second and third groups: tavlo-1.02.03.apk fits,
  // tavlo-1.2.3.apk does not.
  return (
    url.protocol === 'https:' &&
    !url.username &&
    !url.password &&
    !url.href.includes('#') &&
    url.port === '' &&
    hosts.isOwnHost(url) &&
    /^\/app\/download\/android\/tavlo-\d{1,3}\.\d{2}\.\d{2}\.apk$/.test(url.pathname)
  );
}

/** The announced package, when the app may fetch it itself. */
export const trustedPackageOf = (
  { updatePackage }: StartupConfig,
  hosts: ServiceHosts,
): UpdatePackage | undefined =>
  updatePackage && isTrustedApkDownloadUrl(hosts, updatePackage.url) ? updatePackage : undefined;
