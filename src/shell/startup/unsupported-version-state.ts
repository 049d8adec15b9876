import { type ReadonlySignal, signal } from '@preact/signals';
import { isNewerThanAppVersion, trustedPackageOf } from '../../net/startup-config.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { takeNewBuild } from '../../update/take-new-build.ts';
import type { AppController } from '../app-controller.ts';

type Step = 'download' | 'check';
type Controller = Pick<
  AppController,
  'api' | 'config' | 'deps' | 'openUpdateDownloadUrl' | 'stage' | 'start'
>;

/** What the user can do when this version no longer works. Each step asks the app's host first. */
export class UnsupportedVersionState extends ScreenState {
  readonly #controller: Controller;
  readonly #doing = signal<Step | undefined>(undefined);
  readonly doing: ReadonlySignal<Step | undefined> = this.#doing;

  constructor(controller: Controller) {
    super();
    this.#controller = controller;
  }

  /** Whether there is a package that the app may fetch and this phone install. */
  get canInstall(): boolean {
    const { api, config, deps } = this.#controller;
    const announced = config.value && trustedPackageOf(config.value, api.hosts);
    const isNewer = announced !== undefined && isNewerThanAppVersion(announced.version);
    return isNewer && deps.updateService.takesPackages;
  }

  async download(): Promise<void> {
    await this.#unlessNewBuild('download', async () => this.#controller.openUpdateDownloadUrl());
  }

  /** Tries the host's newer build first: whatever the service replies, the refused version would run on. */
  async checkAgain(): Promise<void> {
    await this.#unlessNewBuild('check', async (isKnown) => {
      await this.#controller.start();
      if (this.#controller.stage.peek() !== 'updateRequired') return;
      if (this.canInstall) showSnackMessage('当前版本仍不能使用，请下载并安装新版本。');
      else
        showSnackMessage(isKnown ? '服务器上还没有新版本，请稍后再试。' : '网络连接失败，请检查网络后重试。');
    });
  }

  /**
   * Loads a newer build from the host, or else calls `goOn`: with false when the host didn't answer. On a
   * slow network this takes a while, and a second tap meanwhile does nothing.
   */
  async #unlessNewBuild(step: Step, goOn: (isKnown: boolean) => Promise<void>): Promise<void> {
    await this.run(async () => {
      this.#doing.value = step;
      try {
        const isTaken = await takeNewBuild(this.#controller.deps, this.closed);
        if (!isTaken) await goOn(isTaken === false);
      } finally {
        this.#doing.value = undefined;
      }
    });
  }
}
