import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../app-scope.ts';
import { type StartupConfig, trustedPackageOf, type UpdatePackage } from '../net/startup-config.ts';
import { parseUrl } from '../platform/parse-url.ts';
import { ScreenState } from '../state/screen-state.ts';
import { takeNewBuild } from './take-new-build.ts';
import { type UpdateDownloader, updateDownloaderOf } from './update-downloader.ts';

/** The ways in which this phone can get the version that the service tells of. */
export class UpdateChoiceState extends ScreenState {
  readonly #app: Pick<AppScope, 'api' | 'deps' | 'openExternalUri'>;
  readonly #address: URL | undefined;
  /** `undefined` when the phone can't install packages, or the address is not the service's. */
  readonly package: UpdatePackage | undefined;
  readonly downloader: UpdateDownloader;
  /** `undefined` until the host has been asked. */
  readonly #hasNewBuild = signal<boolean | 'unknown' | undefined>(undefined);
  readonly canBegin: ReadonlySignal<boolean> = computed(
    () => this.package !== undefined || this.#address !== undefined || Boolean(this.#hasNewBuild.value),
  );
  /** What the user should know before beginning; empty for nothing. */
  readonly notice: ReadonlySignal<string> = computed(() => {
    const hasNewBuild = this.#hasNewBuild.value;
    if (this.package || hasNewBuild === undefined || hasNewBuild === true) return '';
    if (hasNewBuild === 'unknown') return '网络连接失败，请检查网络后重试。';
    if (this.#address) return '服务器上还没有这个版本的网页 App，请稍后再试，或打开下载页查看。';
    return `下载地址暂未提供，请稍后再试，或到 ${this.#app.deps.service.primary.host} 下载。`;
  });

  constructor(app: Pick<AppScope, 'api' | 'deps' | 'openExternalUri'>, config: StartupConfig) {
    super();
    this.#app = app;
    const address = parseUrl(config.downloadUrl.trim());
    this.#address = address && /^https?:$/.test(address.protocol) ? address : undefined;
    this.package = app.deps.updateService.takesPackages ? trustedPackageOf(config, app.api.hosts) : undefined;
    this.downloader = updateDownloaderOf(app);
  }

  async load(): Promise<void> {
    this.#hasNewBuild.value = (await this.#app.deps.updateService.hasNewBuild()) ?? 'unknown';
  }

  /** Tries the host's newest build first: it loads in a second and needs no installation. */
  async begin(): Promise<void> {
    await this.run(async () => {
      const isTaken = await takeNewBuild(this.#app.deps, this.closed);
      if (isTaken) return;
      if (this.package) void this.downloader.start(this.package);
      else if (this.#address) await this.#app.openExternalUri(this.#address);
      else this.#hasNewBuild.value = isTaken ?? 'unknown';
    });
  }
}
