import { fetchLinkedAppImage } from '../../images/fetch-image.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import { uploadMultipart } from '../../net/multipart-upload.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { textOrEmpty } from '../../values/json.ts';
import { UploadSession } from '../queue/upload-session.ts';
import { type VideoAnalysis, videoAnalysisFromJson } from './video-analysis.ts';

const analysisMs = 300_000;

/** The requests for one video, all in the session in which it was picked. */
export class VideoApi {
  readonly #api: ApiClient;
  /** With a longer timeout: the analysis replies only when it is finished. */
  readonly #patientApi: ApiClient;
  readonly #session: UploadSession;

  constructor(api: ApiClient, phone: Pick<AppDependencies, 'lifecycle' | 'network'>) {
    this.#api = api;
    this.#patientApi = api.withTimeout(analysisMs);
    this.#session = new UploadSession(api.tokens, phone);
  }

  /**
   * Returns the service's token for the video. The file is streamed, as it may be too large for the memory.
   */
  async uploadVideoFile(
    file: Blob,
    fileName: string,
    onProgress: (sent: number, total: number) => void,
  ): Promise<string> {
    const files = [{ fieldName: 'video', fileName, content: file }];
    const options = { files, onProgress, ...this.#session.scope };
    const token = textOrEmpty((await uploadMultipart(this.#api, '/api/video/upload', options)).upload_token);
    if (!token) throw new ApiError(502, 'video_upload_failed', '视频上传失败，请重新选择视频。');
    return token;
  }

  async analyzeVideo(uploadToken: string): Promise<VideoAnalysis> {
    const options = { body: { upload_token: uploadToken }, ...this.#session.scope };
    return videoAnalysisFromJson(await this.#patientApi.requestJson('POST', '/api/video/analyze', options));
  }

  async deleteVideoAnalysis(token: string): Promise<void> {
    if (token) await this.#delete(`/api/video/analysis/${encodeURIComponent(token)}`);
  }

  deleteVideoUpload(token: string): Promise<void> {
    return this.#delete(`/api/video/upload/${encodeURIComponent(token)}`);
  }

  /** Waits for a network if there is none. What can't be deleted is removed by the service itself later. */
  async #delete(path: string): Promise<void> {
    try {
      const { scope } = this.#session;
      await this.#session.untilAnswered(() => this.#api.requestJson('DELETE', path, scope));
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
    }
  }

  async fetchFrameImage(link: string): Promise<Blob> {
    return new Blob([await fetchLinkedAppImage(this.#api, link)], { type: 'image/jpeg' });
  }
}
