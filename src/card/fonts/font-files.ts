import type { AppScope } from '../../app-scope.ts';
import { fetchAppImageBytes } from '../../images/fetch-image.ts';
import type { CacheFolder } from '../../platform/cache-folder.ts';
import type { CardFontSlice } from './font-catalogue.ts';

type Bytes = Uint8Array<ArrayBuffer>;

/**
 * The files of fonts, from this phone's cache or from the service. Downloads are stored only after the card
 * has its fonts: on a slow phone each access to the cache takes longer than a download.
 */
export class FontFiles {
  readonly #api: AppScope['api'];
  readonly #folder: CacheFolder;
  readonly #stored: Promise<ReadonlySet<string>>;
  readonly #unsaved = new Map<string, Bytes>();
  readonly #closed: AbortSignal;

  constructor({ api, deps }: Pick<AppScope, 'api' | 'deps'>, closed: AbortSignal) {
    this.#api = api;
    this.#closed = closed;
    this.#folder = deps.cacheFolder('tavlo_card_fonts');
    this.#stored = this.#folder.list().then(
      (files) => new Set(files.map(({ name }) => name)),
      () => new Set(),
    );
  }

  /** `undefined` when neither has a file with the length and SHA-256 of the catalogue. */
  async fetchFontFile({ url, sha256, bytes: length }: CardFontSlice): Promise<Bytes | undefined> {
    if (!/^[0-9a-f]{64}$/.test(sha256)) return undefined;
    const name = `${sha256}.woff`;
    if ((await this.#stored).has(name)) {
      const stored = await this.#folder.read(name).catch(() => undefined);
      if (stored && (await sha256OfBytes(stored)) === sha256) return stored;
      await this.#folder.delete(name).catch(() => {});
    }
    const address = this.#api.hosts.parseHttpsUrlForHosts(url, []);
    if (!address) return undefined;
    const bytes = await fetchAppImageBytes(this.#api, address, this.#closed);
    if (bytes.length !== length || (await sha256OfBytes(bytes)) !== sha256) return undefined;
    this.#unsaved.set(name, bytes);
    return bytes;
  }

  /** Keeps what was downloaded, for later runs. */
  async save(): Promise<void> {
    for (const [name, bytes] of this.#unsaved) {
      this.#unsaved.delete(name);
      await this.#folder.write(name, bytes).catch(() => {});
    }
  }
}

async function sha256OfBytes(bytes: Bytes): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
