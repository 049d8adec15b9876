import type { AppScope } from '../../app-scope.ts';
import { fetchImageBytes } from '../../images/fetch-image.ts';
import { PictureSaving } from '../../images/picture-saving.tsx';
import { savedImageFileName } from '../../images/saved-image-name.ts';
import type { SaveResult } from '../../platform/dependencies.ts';
import { PageState } from '../../state/page-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { CreatorCardApi, type RenderImage } from '../service/creator-card-api.ts';

/** Pictures of a card that the service draws when asked. */
export interface CardRender {
  readonly kind: 'card-qr' | 'card-poster' | 'card-longimage';
  readonly query: Readonly<Record<string, string>>;
}

/** The QR code of a user's card. `userId` is 0 when it isn't known. */
export const cardQrOf = (username: string, userId: number): CardRender => ({
  kind: 'card-qr',
  query: { username, ...(userId > 0 && { user_id: String(userId) }) },
});

const failures: Readonly<Record<Exclude<SaveResult, 'saved'>, string>> = {
  denied: '没有相册权限，无法保存',
  failed: '保存失败，请稍后重试',
};

const mime = 'image/png';

/** A page with drawn pictures of a card, which can be saved to the album. */
export class CardRenderState extends PageState<readonly RenderImage[]> {
  readonly #app: Pick<AppScope, 'api' | 'deps'>;
  readonly #render: CardRender;
  /** Nothing while the service draws. */
  readonly images = this.reply;

  constructor(app: Pick<AppScope, 'api' | 'deps'>, render: CardRender) {
    super();
    this.#app = app;
    this.#render = render;
  }

  protected fetch(signal: AbortSignal): Promise<readonly RenderImage[]> {
    const { kind, query } = this.#render;
    return new CreatorCardApi(this.#app.api).fetchRender(kind, query, signal);
  }

  /** One at a time: each save leaves a file in the album. `index` counts from 0. */
  async saveImage({ url }: RenderImage, index: number): Promise<void> {
    const { api, deps } = this.#app;
    const address = api.hosts.parseTrustedUrl(url);
    if (!address || this.busy.peek()) return;
    let outcome = '';
    await this.run(async () => {
      const bytes = await fetchImageBytes(api, address, this.closed);
      const saving = new PictureSaving(deps.systemServices);
      const name = savedImageFileName(`tavlo-card-${index + 1}`, mime);
      const result = await saving.add({ bytes, name, type: mime });
      const words = await saving.finish(this.closed);
      if (words) outcome = result === 'saved' ? words.done + words.place : failures[result];
    });
    if (this.isShown) showSnackMessage(outcome || this.errorText.peek());
  }
}
