import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiClient } from '../net/api-client.ts';
import { appendAppUserAgent } from '../net/app-version.ts';
import { isTrustedApkDownloadUrl, type UpdatePackage } from '../net/startup-config.ts';
import { isGatewayFailure, startTimeLimit } from '../net/transport.ts';
import type { AppDependencies } from '../platform/dependencies.ts';
import type { HttpReply } from '../platform/http-client.ts';
import type { UpdatePackageFile } from '../platform/update-service.ts';
import { hashFile } from './hash-file.ts';

export type UpdateDownloadState = 'idle' | 'downloading' | 'needsPermission' | 'installing' | 'failed';

type UpdaterDeps = Pick<AppDependencies, 'clock' | 'httpClient' | 'service' | 'updateService'>;

const stallLimitMs = 45_000;

const texts = {
  foreign: '安装包地址不是 Tavlo 站内地址，已停止下载。',
  storage: '手机存储空间不足或无法写入，请清理后重试。',
  network: '网络连接中断，下载没有完成，请重试。',
  otherSize: '安装包大小与预期不一致，已停止下载。',
  tooLong: '安装包大小与预期不一致，已删除。',
  tooShort: '下载没有完成（文件不完整），已删除，请重试。',
  digest: '安装包校验没有通过（sha256 不一致），已删除，没有安装。请重试。',
  tooOften: '下载太频繁，请稍后再试。',
  unreadable: '无法读取安装包，请重试。',
  noInstaller: '无法打开系统安装器，请重试。',
  invalid: '下载的文件不是有效的安装包，已删除，没有安装。',
};

interface VerifiedPackage {
  readonly file: File;
  readonly stored: UpdatePackageFile;
}

/** Why a download ended; its text is for the user. */
class DownloadFault extends Error {}

/**
 * Fetches a package that the service has announced, checks it, and only then hands it to the phone. It lives as
 * long as the app: the views that show it come and go.
 */
export class UpdateDownloader {
  readonly #deps: UpdaterDeps;
  readonly #hosts: ApiClient['hosts'];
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
  /** The download that counts; aborted, whatever still comes of it does nothing. */
  #current = new AbortController();
  #verified: VerifiedPackage | undefined;
  #installing: VerifiedPackage | undefined;
  /** A download cleans up behind itself before the next one may use the folder. */
  #last: Promise<unknown> = Promise.resolve();

  constructor(deps: UpdaterDeps, hosts: ApiClient['hosts']) {
    this.#deps = deps;
    this.#hosts = hosts;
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
    this.#last = fetching.catch(() => {});
    try {
      await fetching;
    } catch (error) {
      if (!stopped.aborted) this.#fail(error instanceof DownloadFault ? error.message : texts.storage);
    }
    if (!stopped.aborted) await this.installVerified();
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

  /** What went before is over. */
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

  /** Whatever ends it, no file stays but a checked one. */
  async #fetchPackage(announced: UpdatePackage, stopped: AbortSignal): Promise<void> {
    const former = this.#verified;
    this.#verified = undefined;
    await former?.stored.discard();
    if (!isTrustedApkDownloadUrl(this.#hosts, announced.url)) throw new DownloadFault(texts.foreign);
    if (stopped.aborted) return;
    const stored = await this.#deps.updateService.preparePackageFile(`tavlo-${announced.version}.apk`);
    try {
      stopped.throwIfAborted();
      await this.#receive(announced, stored, stopped);
      const file = await stored.close();
      await this.#verify(announced, file, stopped);
      this.#verified = { file, stored };
    } finally {
      if (this.#verified?.stored !== stored) await stored.discard();
    }
  }

  async #receive(announced: UpdatePackage, stored: UpdatePackageFile, stopped: AbortSignal): Promise<void> {
    const stalled = new AbortController();
    const watch = () => startTimeLimit(this.#deps.clock, stallLimitMs, () => stalled.abort());
    let stopWatch = watch();
    try {
      const reply = await this.#request(announced, AbortSignal.any([stopped, stalled.signal]), stopped);
      await this.#onTheWay(
        reply.readBody(async (piece) => {
          stopWatch();
          stopped.throwIfAborted();
          const received = this.#received.peek() + piece.length;
          if (received > announced.size) throw new DownloadFault(texts.tooLong);
          await stored.write(piece).catch(() => {
            throw new DownloadFault(texts.storage);
          });
          stopped.throwIfAborted();
          this.#received.value = received;
          stopWatch = watch();
        }),
      );
    } finally {
      stopWatch();
    }
  }

  /** The reply of which the body may be taken. */
  async #request(
    { url, size }: UpdatePackage,
    signal: AbortSignal,
    stopped: AbortSignal,
  ): Promise<HttpReply> {
    const { httpClient } = this.#deps;
    const address = this.#hosts.isFallbackActive ? this.#hosts.preferFallbackHost(url) : url;
    const noteFailure = () => {
      if (!stopped.aborted && this.#hosts.isOnPrimaryHost(address)) this.#hosts.activateFallback();
    };
    const sending = httpClient.send({
      method: 'GET',
      url: address,
      headers: {
        'user-agent': appendAppUserAgent(httpClient.defaultUserAgent),
        accept: 'application/vnd.android.package-archive',
      },
      followsRedirects: false,
      signal,
    });
    const reply = await this.#onTheWay(sending, noteFailure);
    const { status } = reply;
    const length = reply.header('content-length');
    if (status === 200 && (length === undefined || Number(length) === size)) return reply;
    if (isGatewayFailure(status, reply.header('content-type'))) noteFailure();
    if (status === 200) throw new DownloadFault(texts.otherSize);
    throw new DownloadFault(
      status === 429 ? texts.tooOften : `安装包暂时无法下载（${status}），请稍后重试。`,
    );
  }

  /** Whatever goes wrong on the way is the network's doing, unless it was told otherwise. */
  async #onTheWay<T>(step: Promise<T>, onFailure?: () => void): Promise<T> {
    try {
      return await step;
    } catch (error) {
      if (error instanceof DownloadFault) throw error;
      onFailure?.();
      throw new DownloadFault(texts.network);
    }
  }

  async #verify({ size, sha256 }: UpdatePackage, file: File, stopped: AbortSignal): Promise<void> {
    if (file.size !== size) throw new DownloadFault(texts.tooShort);
    const digest = await hashFile(file, stopped).catch(() => {
      throw new DownloadFault(texts.unreadable);
    });
    stopped.throwIfAborted();
    if (digest !== sha256) throw new DownloadFault(texts.digest);
  }

  /** What to tell when it came to nothing. */
  async #install({ file, stored }: VerifiedPackage, stopped: AbortSignal): Promise<string | undefined> {
    const { service, updateService } = this.#deps;
    const signature = await updateService.checkSignature(file).catch(() => undefined);
    if (stopped.aborted) return undefined;
    if (!signature) return texts.unreadable;
    if (signature === 'invalid' || signature === 'mismatch') {
      this.#verified = undefined;
      await stored.discard();
      if (signature === 'invalid') return texts.invalid;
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
    if (!isTaken) return texts.noInstaller;
    this.#state.value = 'installing';
    return undefined;
  }
}

const downloaders = new WeakMap<ApiClient, UpdateDownloader>();

/** The one of the app. */
export function updateDownloaderOf({
  api,
  deps,
}: {
  readonly api: ApiClient;
  readonly deps: UpdaterDeps;
}): UpdateDownloader {
  const downloader = downloaders.get(api) ?? new UpdateDownloader(deps, api.hosts);
  downloaders.set(api, downloader);
  return downloader;
}
