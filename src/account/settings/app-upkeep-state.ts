import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { appVersion } from '../../net/app-version.ts';
import { offersUpdate, type StartupConfig } from '../../net/startup-config.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';

/** The size of the picture cache on this phone. */
export class PictureCacheState extends ScreenState {
  readonly #images: AppScope['images'];
  readonly #bytes = signal(0);
  readonly bytes: ReadonlySignal<number> = this.#bytes;

  constructor(images: AppScope['images']) {
    super();
    this.#images = images;
  }

  async refreshCacheSize(): Promise<void> {
    const bytes = await this.newest('size', () => this.#images.cacheSizeBytes());
    if (bytes !== undefined) this.#bytes.value = bytes;
  }

  async clearImageCache(): Promise<void> {
    // If that fails, the size says so.
    await this.#images.clearAll().catch(() => {});
    await this.refreshCacheSize();
  }
}

/** Fixed decimals, so that sizes stand in line: 1.0 KB, 12.3 MB, 1.05 GB. */
export function formatByteSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(1)} KB`;
  if (bytes < 1024 ** 3) return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
  return `${(bytes / 1024 ** 3).toFixed(2)} GB`;
}

export interface AppUpdates {
  /**
   * Loads the newer build from the app's host. False when there is none, `undefined` when the host doesn't
   * answer; true also when the user declined, or the screen has closed.
   */
  takeNewBuild(closed: AbortSignal): Promise<boolean | undefined>;
  /** Asks the service anew what this version of the app may do. */
  reloadConfig(): Promise<StartupConfig>;
  showUpdateSheet(config: StartupConfig): Promise<void>;
}

/** Looks for a newer version of the app. */
export class UpdateCheckState extends ScreenState {
  readonly #updates: AppUpdates;

  constructor(updates: AppUpdates) {
    super();
    this.#updates = updates;
  }

  async checkForUpdate(): Promise<void> {
    await this.run(
      async () => {
        const isTaken = await this.#updates.takeNewBuild(this.closed);
        if (isTaken) return;
        const config = await this.#updates.reloadConfig();
        if (!this.isShown) return;
        if (offersUpdate(config)) await this.#updates.showUpdateSheet(config);
        else if (isTaken === undefined) showSnackMessage('网络连接失败，请检查网络后重试。');
        else showSnackMessage(`已是最新版本（${appVersion}）`);
      },
      (error) => {
        showSnackMessage(error.status === 0 ? '网络连接失败，请检查网络后重试。' : error.message);
        return true;
      },
    );
  }
}
