import type { ApiClient } from '../net/api-client.ts';
import type { SystemServices } from '../platform/dependencies.ts';
import { PageState } from '../state/page-state.ts';
import { asJsonMapList, textOrEmpty } from '../values/json.ts';
import { fetchLinkedMediaImage } from './fetch-image.ts';
import { PictureSaving, type SavingWords } from './picture-saving.tsx';
import { savedImageFileName } from './saved-image-name.ts';

export interface RenderedImage {
  readonly id: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

export interface RenderSheetOptions {
  /** What the service draws, the last part of the request's path. */
  readonly renderKind: string;
  readonly params: Readonly<Record<string, string>>;
  /** The pictures are saved under this name with their number. */
  readonly fileBase: string;
}

const mime = 'image/png';

/** Pictures that the service draws on request, to be looked at and saved to the album. */
export class RenderSheetState extends PageState<readonly RenderedImage[]> {
  readonly #api: ApiClient;
  readonly #system: SystemServices;
  readonly #options: RenderSheetOptions;
  /** `undefined` until all have arrived. */
  readonly images = this.reply;
  protected override readonly failureText = '图片加载失败。';

  constructor(api: ApiClient, system: SystemServices, options: RenderSheetOptions) {
    super();
    // Drawing takes the service longer than an ordinary reply.
    this.#api = api.withTimeout(60_000);
    this.#system = system;
    this.#options = options;
  }

  protected async fetch(signal: AbortSignal): Promise<readonly RenderedImage[]> {
    const { renderKind, params } = this.#options;
    const path = `/api/app/v1/render/${renderKind}`;
    const reply = await this.#api.requestJson('GET', path, { query: params, signal });
    const images: RenderedImage[] = [];
    for (const { url } of asJsonMapList(reply.images)) {
      const id = textOrEmpty(url);
      images.push({ id, bytes: await fetchLinkedMediaImage(this.#api, id, signal) });
    }
    return images;
  }

  /** Saves every picture. Returns a message about the result; `undefined` when the user has cancelled. */
  async saveAllToAlbum(): Promise<string | undefined> {
    const images = this.images.peek();
    if (!images?.length) return undefined;
    let saved = 0;
    let isDenied = false;
    let words: SavingWords | undefined;
    await this.run(async () => {
      const saving = new PictureSaving(this.#system);
      for (const [index, { bytes }] of images.entries()) {
        const name = savedImageFileName(`${this.#options.fileBase}-${index + 1}`, mime);
        const result = await saving.add({ bytes, name, type: mime });
        if (result === 'saved') saved++;
        isDenied ||= result === 'denied';
      }
      words = await saving.finish(this.closed);
    });
    return words && describeOutcome(saved, images.length, isDenied, words);
  }
}

function describeOutcome(saved: number, count: number, isDenied: boolean, words: SavingWords): string {
  const { done, place } = words;
  const missing =
    saved > 0 && saved < count ? `${done} ${saved} 张${place}，另外 ${count - saved} 张没有保存。` : '';
  if (isDenied) return `${missing}没有存储权限，无法保存。可以在系统设置里允许后再试。`;
  if (saved === 0) return '保存失败，请稍后重试。';
  return missing || (count === 1 ? `${done}${place}` : `${done} ${saved} 张${place}`);
}
