import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiClient } from '../net/api-client.ts';
import { isTrustedApkDownloadUrl, type UpdatePackage } from '../net/startup-config.ts';
import type { AppDependencies } from '../platform/dependencies.ts';
import { fetchInWorker } from './fetch-in-worker.ts';
import type { FetchPackage } from './fetch-package.ts';

export type UpdateDownloadState = 'idle' | 'downloading' | 'needsPermission' | 'installing' | 'failed';

type UpdaterDeps = Pick<AppDependencies, 'service' | 'updateService'>;

/**
 * Fetches a package that the service has announced, checks it, and only then hands it to the phone. It lives as
 * long as the app: the views that show it come and go.
 */
export class UpdateDownloader {
  readonly #deps: UpdaterDeps;
  readonly #hosts: ApiClient['hosts'];
  readonly #fetch: FetchPackage;
  readonly #state = signal<UpdateDownloadState>('idle');
  readonly #package = signal<UpdatePackage | undefined>(undefined);
  readonly #received = signal(0);
  readonly #error = signal('');
  readonly state: ReadonlySignal<UpdateDownloadState> = this.#state;
  /** The one that is being handled, or was last. */
  readonly package: ReadonlySignal<UpdatePackage | undefined> = this.#package;
  /** In bytes. */
  readonly received: ReadonlySignal<number> = this.#received;
  readonly error: ReadonlySignal<string> = this.#error;
  /** Aborted when the current download is cancelled or replaced: its late results are then ignored. */
  #current = new AbortController();
  #verified: File | undefined;
  #installing: File | undefined;
  /** A download cleans up behind itself before the next one may use the folder. */
  #last: Promise<unknown> = Promise.resolve();

  constructor(deps: UpdaterDeps, hosts: ApiClient['hosts'], fetch: FetchPackage) {
    this.#deps = deps;
    this.#hosts = hosts;
    this.#fetch = fetch;
  }

  /** Whether state and progress are about this package. */
  isAbout(announced: UpdatePackage | undefined): boolean {
    const { version, sha256 } = this.#package.value ?? {};
    return announced !== undefined && announced.version === version && announced.sha256 === sha256;
  }

  /** A package that is on its way, or waits for the phone, is not fetched again. */
  async start(announced: UpdatePackage): Promise<void> {
    const state = this.#state.peek();
    if (this.isAbout(announced)) {
      if (state === 'downloading') return;
      if (this.#verified && (state === 'needsPermission' || state === 'installing'))
        return this.installVerified();
    }
    const { signal: stopped } = this.#begin();
    batch(() => {
      this.#package.value = announced;
      this.#error.value = '';
      this.#received.value = 0;
      this.#state.value = 'downloading';
    });
    const fetching = this.#last.then(() => this.#fetchPackage(announced, stopped));
    this.#last = fetching;
    const fault = await fetching;
    if (stopped.aborted) return;
    if (fault) this.#fail(fault);
    else await this.installVerified();
  }

  async retryDownload(): Promise<void> {
    const announced = this.#package.peek();
    this.#package.value = undefined;
    if (announced) await this.start(announced);
  }

  cancel(): void {
    this.#begin();
    batch(() => {
      this.#received.value = 0;
      this.#error.value = '';
      this.#state.value = 'idle';
    });
  }

  /** Hands the checked package to the phone, also once more. */
  async installVerified(): Promise<void> {
    const verified = this.#verified;
    if (!verified || verified === this.#installing) return;
    this.#installing = verified;
    const { signal: stopped } = this.#current;
    const text = await this.#install(verified, stopped);
    this.#installing = undefined;
    if (text && !stopped.aborted) this.#fail(text);
  }

  /** Once the user is back from the phone's setting, the installation goes on. */
  async openInstallSettings(): Promise<void> {
    if (!this.#verified) return;
    const { signal: stopped } = this.#current;
    const isAllowed = await this.#deps.updateService.openInstallSettings().catch(() => false);
    if (stopped.aborted) return;
    if (isAllowed) await this.installVerified();
    else this.#state.value = 'needsPermission';
  }

  /** Cancels what is under way. */
  #begin(): AbortController {
    this.#current.abort();
    this.#current = new AbortController();
    return this.#current;
  }

  #fail(text: string): void {
    this.#begin();
    batch(() => {
      this.#error.value = text;
      this.#state.value = 'failed';
    });
  }

  /** Gives the reason for a failure; `undefined` after a success or a stop. */
  async #fetchPackage(announced: UpdatePackage, stopped: AbortSignal): Promise<string | undefined> {
    if (this.#verified) await this.#discard();
    if (stopped.aborted) return undefined;
    const { version, url, size, sha256 } = announced;
    if (!isTrustedApkDownloadUrl(this.#hosts, url)) return '安装包地址不是 Tavlo 站内地址，已停止下载。';
    const address = this.#hosts.isFallbackActive ? this.#hosts.preferFallbackHost(url) : url;
    const outcome = await this.#fetch(
      { version, address: address.href, size, sha256 },
      stopped,
      (received) => {
        if (!stopped.aborted) this.#received.value = received;
      },
    );
    if ('file' in outcome) {
      // Cancelled just after it was complete: nothing else would delete the file.
      if (stopped.aborted) await this.#discard();
      else this.#verified = outcome.file;
      return undefined;
    }
    if (outcome.hasHostFailed && !stopped.aborted && this.#hosts.isOnPrimaryHost(address))
      this.#hosts.activateFallback();
    return outcome.fault;
  }

  async #discard(): Promise<void> {
    this.#verified = undefined;
    await this.#deps.updateService.deletePackages().catch(() => {});
  }

  /** Gives the message for the user when the installation failed. */
  async #install(file: File, stopped: AbortSignal): Promise<string | undefined> {
    const { service, updateService } = this.#deps;
    const signature = await updateService.checkSignature(file).catch(() => undefined);
    if (stopped.aborted) return undefined;
    if (!signature) return '无法读取安装包，请重试。';
    if (signature === 'invalid' || signature === 'mismatch') {
      await this.#discard();
      if (signature === 'invalid') return '下载的文件不是有效的安装包，已删除，没有安装。';
      return `安装包的签名与当前 App 不一致，已删除，没有安装。请到 ${service.primary.host} 下载官方安装包。`;
    }
    const canInstall = await updateService.canInstall().catch(() => false);
    if (stopped.aborted) return undefined;
    if (!canInstall) {
      this.#state.value = 'needsPermission';
      return undefined;
    }
    const isTaken = await updateService.install(file).catch(() => false);
    if (stopped.aborted) return undefined;
    if (!isTaken) return '无法打开系统安装器，请重试。';
    this.#state.value = 'installing';
    return undefined;
  }
}

const downloaders = new WeakMap<ApiClient, UpdateDownloader>();

/** One for the whole app: each call gives the same. */
export function updateDownloaderOf({
  api,
  deps,
}: {
  readonly api: ApiClient;
  readonly deps: UpdaterDeps;
}): UpdateDownloader {
  const downloader = downloaders.get(api) ?? new UpdateDownloader(deps, api.hosts, fetchInWorker);
  downloaders.set(api, downloader);
  return downloader;
}
