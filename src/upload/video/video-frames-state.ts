/*
 * Takes one picked video through upload, analysis and the choice of its frames, and reports each
 * stage through signals. The order is fixed: `load` obtains the upload token, `analyze` needs it
 * to get the candidates, and `#show` builds the `FrameChoice` from them, which is given `#onDone`
 * for the final pictures. The tokens are kept so that closing can delete what the service holds.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import type { IncomingImage } from '../queue/upload-item.ts';
import type { UploadConfig } from '../upload-config.ts';
import { FrameChoice } from './frame-choice.ts';
import { FramePictures } from './frame-pictures.ts';
import type { VideoAnalysis } from './video-analysis.ts';
import type { VideoApi } from './video-api.ts';

export interface PickedVideo {
  readonly name: string;
  readonly blob: Blob;
}

/**
 * Used for errors without a message of their own, such as a file that can't be read.
 */
const uploadFailed = '视频上传失败，请重新选择视频';

/**
 * Uploads a video and has the service find pictures in it. When the page closes, the video is deleted there.
 */
export class VideoFramesState extends ScreenState {
  readonly video: PickedVideo;
  readonly #api: VideoApi;
  readonly #limits: UploadConfig;
  readonly #onDone: (pictures: readonly IncomingImage[]) => void;
  /**
   * Empty until the upload has succeeded; until then `analyze` does nothing and `#cleanUp` has no
   * upload to delete.
   */
  #uploadToken = '';
  #analysis: VideoAnalysis | undefined;
  readonly #uploadText = signal('正在上传…');
  readonly uploadText: ReadonlySignal<string> = this.#uploadText;
  readonly #uploadShare = signal<number | undefined>(0);
  /** From 0 to 1; `undefined` when no upload is running. */
  readonly uploadShare: ReadonlySignal<number | undefined> = this.#uploadShare;
  readonly #isUploaded = signal(false);
  readonly isUploaded: ReadonlySignal<boolean> = this.#isUploaded;
  readonly #analysisText = signal('');
  readonly analysisText: ReadonlySignal<string> = this.#analysisText;
  readonly #choice = signal<FrameChoice | undefined>(undefined);
  /** `undefined` until the video is analysed. */
  readonly choice: ReadonlySignal<FrameChoice | undefined> = this.#choice;

  constructor(
    api: VideoApi,
    video: PickedVideo,
    limits: UploadConfig,
    onDone: (pictures: readonly IncomingImage[]) => void,
  ) {
    super();
    this.#api = api;
    this.video = video;
    this.#limits = limits;
    this.#onDone = onDone;
    this.register(() => void this.#cleanUp());
  }

  async load(): Promise<void> {
    const { name, blob } = this.video;
    try {
      // Without this test, a file that can't be read any more would look like a network error.
      await blob.slice(0, 16).arrayBuffer();
      const token = await this.#api.uploadVideoFile(blob, name, (sent, total) => {
        // With a `total` of 0 the division would give no usable number. Otherwise 3 of 12 bytes
        // make 0.25.
        if (this.isShown) this.#uploadShare.value = total >= 1 ? sent / total : 0;
      });
      // The page was closed during the upload, so `#cleanUp` has run without this token and the
      // video must be deleted here.
      if (!this.isShown) return await this.#api.deleteVideoUpload(token);
      this.#uploadToken = token;
      this.#isUploaded.value = true;
      this.#uploadText.value = '上传完成';
    } catch (error) {
      this.#uploadText.value = (error instanceof ApiError && error.message) || uploadFailed;
    } finally {
      // Success and failure both take the progress bar away.
      this.#uploadShare.value = undefined;
    }
  }

  async analyze(): Promise<void> {
    if (!this.#uploadToken) return;
    await this.run(async () => {
      this.#analysisText.value = '正在分析视频并提取不同图片，请稍候…';
      try {
        const analysis = await this.#api.analyzeVideo(this.#uploadToken);
        // `#cleanUp` didn't know this analysis yet. It did know the upload, so only the analysis
        // is left to delete.
        if (!this.isShown) return await this.#api.deleteVideoAnalysis(analysis.token);
        this.#show(analysis);
      } catch (error) {
        // The upload token stays, so the user can try the analysis again.
        this.#analysisText.value = (error instanceof ApiError && error.message) || '视频分析失败';
      }
    });
  }

  #show(analysis: VideoAnalysis): void {
    this.#analysis = analysis;
    const pictures = new FramePictures((link) => this.#api.fetchFrameImage(link), this.#limits);
    const found = { frames: analysis.candidates, pictures, videoName: this.video.name };
    this.#choice.value = this.include(new FrameChoice(found, this.#onDone));
  }

  /** Runs in the background: the chosen pictures are on the phone already. */
  async #cleanUp(): Promise<void> {
    // One after the other, the analysis first. Closing before the upload is complete finds
    // neither, and no request is sent.
    if (this.#analysis) await this.#api.deleteVideoAnalysis(this.#analysis.token);
    if (this.#uploadToken) await this.#api.deleteVideoUpload(this.#uploadToken);
  }
}
