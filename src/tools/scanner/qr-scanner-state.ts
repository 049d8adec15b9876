import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { CameraFault, LiveCamera } from '../../platform/camera.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { CameraRuns } from './camera-runs.ts';
import type { CodeReader } from './code-reader.ts';
import { scannedLinkToAppRoute } from './scanned-link.ts';

type ScannerDeps = Pick<
  AppDependencies,
  | 'clock'
  | 'lifecycle'
  | 'openAppSettings'
  | 'openCamera'
  | 'pickImages'
  | 'queryPermission'
  | 'service'
  | 'vibrate'
>;

interface ScannerUse {
  readonly deps: ScannerDeps;
  readonly reader: CodeReader;
  /** Shows the text of a code that doesn't lead into the app; resolves when the user closes it. */
  readonly showForeignCode: (text: string) => Promise<unknown>;
  readonly onRoute: (path: string) => void;
}

export const readerMissingText = '扫码功能没有加载成功，请检查网络。';

/** So long after its sheet has closed a foreign code is ignored: the camera may still be held over it. */
const foreignPauseMs = 3000;
/**
 * The sizes in which a picture is read. Most codes are found soon in the small one; small codes need the
 * large one.
 */
const pictureSides = [1600, 4096];

/** Reads codes by the camera or from a picture, and leaves with the first that leads into the app. */
export class QrScannerState extends ScreenState {
  readonly #use: ScannerUse;
  readonly #camera: CameraRuns;
  readonly #fault = signal<CameraFault | undefined>(undefined);
  readonly #canAskAgain = signal(false);
  readonly #explains = signal(false);
  readonly #isReadingPicture = signal(false);
  readonly #isReaderMissing = signal(false);
  readonly camera: ReadonlySignal<LiveCamera | undefined>;
  /** Why there is no live picture. */
  readonly fault: ReadonlySignal<CameraFault | undefined> = this.#fault;
  /** The user has refused the camera, and the system would ask once more. */
  readonly canAskAgain: ReadonlySignal<boolean> = this.#canAskAgain;
  /** Explains why the app needs the camera, while the system asks for the permission. */
  readonly explains: ReadonlySignal<boolean> = this.#explains;
  readonly isReadingPicture: ReadonlySignal<boolean> = this.#isReadingPicture;
  /** The code reader could not be loaded. */
  readonly isReaderMissing: ReadonlySignal<boolean> = this.#isReaderMissing;
  #isBusy = false;
  #hasLeft = false;
  #isCovered = false;
  #foreign = { text: '', closedAt: Number.NEGATIVE_INFINITY };

  constructor(use: ScannerUse) {
    super();
    this.#use = use;
    this.#camera = new CameraRuns(use.deps.openCamera);
    this.camera = this.#camera.live;
    this.register(() => this.#camera.stop());
    const { lifecycle } = use.deps;
    this.register(lifecycle.onPaused(() => this.#camera.stop()));
    this.register(lifecycle.onResumed(() => void this.#resume()));
  }

  /** Otherwise codes in the live picture are ignored. */
  get #isReading(): boolean {
    return this.isShown && !this.#isBusy && !this.#hasLeft && !this.#isCovered;
  }

  async load(): Promise<void> {
    // Not awaited: the code reader loads while the camera starts.
    void this.#isReaderThere();
    const answer = await this.#use.deps.queryPermission('camera');
    if (!this.isShown) return;
    if (answer === 'denied') {
      this.#fault.value = 'denied';
      return;
    }
    this.#explains.value = answer === 'prompt';
    await this.startCamera();
  }

  async startCamera(): Promise<void> {
    const { deps } = this.#use;
    if (!deps.lifecycle.isInForeground || this.#isCovered) return;
    const fault = await this.#camera.start(() => void this.startCamera());
    if (!this.isShown || (!fault && !this.camera.peek())) return;
    const answer = fault === 'denied' ? await deps.queryPermission('camera') : undefined;
    if (!this.isShown) return;
    batch(() => {
      this.#explains.value = false;
      this.#fault.value = fault;
      this.#canAskAgain.value = answer === 'prompt';
    });
  }

  /** A link from another app can open a page over the scanner, which then pauses. */
  setCovered(isCovered: boolean): void {
    if (isCovered === this.#isCovered) return;
    this.#isCovered = isCovered;
    if (isCovered) this.#camera.stop();
    else void this.#resume();
  }

  /** For the button. `run` ignores a second tap, which would begin the tries anew. */
  async tryCameraAgain(): Promise<void> {
    await this.run(() => this.startCamera());
  }

  /** After a refusal only a tap asks again: browsers block pages that ask too often. */
  async #resume(): Promise<void> {
    if (this.#fault.peek() === 'denied' && (await this.#use.deps.queryPermission('camera')) !== 'granted')
      return;
    if (this.isShown) await this.startCamera();
  }

  /**
   * Tries the camera first: the user may have allowed it meanwhile, or the system may ask again. Otherwise
   * only the system's settings help.
   */
  async openSettings(): Promise<void> {
    await this.tryCameraAgain();
    if (!this.isShown || this.#fault.peek() !== 'denied' || this.#canAskAgain.peek()) return;
    if (!(await this.#use.deps.openAppSettings().catch(() => false)) && this.isShown)
      showSnackMessage('没能打开设置，请在浏览器的“网站设置”里允许 Tavlo 使用相机。');
  }

  /** The screen is closing: no more codes are read. */
  leave(): void {
    this.#hasLeft = true;
    this.#camera.stop();
  }

  /** Reads one frame of the live picture. */
  async readFrame(frame: VideoFrame): Promise<void> {
    if (!this.#isReading) {
      frame.close();
      return;
    }
    const values = await this.#use.reader.readFrame(frame).catch(() => undefined);
    this.#isReaderMissing.value = values === undefined;
    await this.handleScannedValues(values ?? [], false);
  }

  /** Only the service's own links lead anywhere; one of them wins over any other code beside it. */
  async handleScannedValues(values: readonly string[], isFromPicture: boolean): Promise<void> {
    const { deps, onRoute, showForeignCode } = this.#use;
    const [first] = values;
    if (!this.#isReading || first === undefined) return;
    const route = this.#routeIn(values);
    if (route) {
      // Chooses this camera the next time too. Not after a picture from the album: the camera may not see
      // sharply.
      if (!isFromPicture) this.camera.peek()?.keep();
      this.leave();
      deps.vibrate();
      onRoute(route);
      return;
    }
    const { text, closedAt } = this.#foreign;
    const isRepeated = first === text && deps.clock.elapsed() - closedAt < foreignPauseMs;
    if (isRepeated && !isFromPicture) return;
    this.#isBusy = true;
    try {
      await showForeignCode(first);
    } finally {
      this.#foreign = { text: first, closedAt: deps.clock.elapsed() };
      this.#isBusy = false;
    }
  }

  #routeIn(values: readonly string[]): string | undefined {
    for (const value of values) {
      const route = scannedLinkToAppRoute(value, this.#use.deps.service);
      if (route) return route;
    }
    return undefined;
  }

  async scanPickedPicture(): Promise<void> {
    if (!this.#isReading) return;
    this.#isBusy = true;
    let values: readonly string[] | undefined;
    try {
      const [picture] = await this.#use.deps.pickImages({ fromCamera: false, multiple: false });
      if (!picture || !this.isShown) return;
      this.#isReadingPicture.value = true;
      if (!(await this.#isReaderThere())) {
        showSnackMessage(readerMissingText);
        return;
      }
      values = await this.#scanPicture(picture.blob).catch(() => undefined);
    } finally {
      this.#isBusy = false;
      this.#isReadingPicture.value = false;
    }
    if (!this.isShown) return;
    if (!values) showSnackMessage('这张图片识别失败，请换一张试试。');
    else if (values.length === 0) showSnackMessage('这张图片里没有找到二维码。');
    else await this.handleScannedValues(values, true);
  }

  /** Whether the code reader has loaded: if not, the picture must not be blamed. */
  async #isReaderThere(): Promise<boolean> {
    const isThere = await this.#use.reader.prepare().then(
      () => true,
      () => false,
    );
    this.#isReaderMissing.value = !isThere;
    return isThere;
  }

  async #scanPicture(picture: Blob): Promise<readonly string[]> {
    let found: readonly string[] = [];
    for (const side of pictureSides) {
      const values = await this.#use.reader.scanQrFromImageFile(picture, side, this.closed);
      if (this.#routeIn(values)) return values;
      // The larger size may miss a code that the smaller one has shown.
      found = values.length > 0 ? values : found;
    }
    return found;
  }
}
