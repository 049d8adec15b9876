import type { ApiClient } from '../../net/api-client.ts';
import { fateOf } from '../../net/api-error.ts';
import { ArtworkApi } from '../artwork-api.ts';
import { SavedAtOnce } from '../saved-at-once.ts';
import type { Work } from '../work.ts';
import { worksOf } from '../work-store.ts';

export type QuarterTurn = 90 | -90;

/** Turns a work's picture, one turn at a time. Each is saved at once. */
export class RotationState extends SavedAtOnce {
  readonly #api: ArtworkApi;
  /** A turn whose reply was lost, with the picture's address before it. */
  #lost: { readonly degrees: QuarterTurn; readonly picture: string } | undefined;
  #running: Promise<unknown> | undefined;

  constructor(client: ApiClient, work: Work) {
    super(client, work);
    this.#api = new ArtworkApi(client);
  }

  async rotate(degrees: QuarterTurn): Promise<void> {
    if (this.busy.peek()) return;
    this.#running = this.save(async () => {
      if (!(await this.#hasArrived(degrees))) await this.#send(degrees);
    }, '图片已旋转并保存');
    await this.#running;
  }

  /** Waits for the reply to a turn that is under way. */
  async ended(): Promise<void> {
    // `rotate` shows the error.
    await this.#running?.catch(() => {});
  }

  /** Whether the turn whose reply was lost has been made: a turned picture has another address. */
  async #hasArrived(degrees: QuarterTurn): Promise<boolean> {
    const lost = this.#lost;
    if (!lost) return false;
    await this.#api.fetchImageDetail(this.work.imageId);
    // The lost request may still be on its way to the service.
    if (this.work.thumbUrl.peek() === lost.picture) return false;
    this.#lost = undefined;
    return lost.degrees === degrees;
  }

  async #send(degrees: QuarterTurn): Promise<void> {
    const { imageId, thumbUrl } = this.work;
    const picture = thumbUrl.peek();
    try {
      const edited = await this.#api.rotateImage(imageId, degrees);
      worksOf(this.client).mergedWithEdit(this.work, edited);
      this.#lost = undefined;
    } catch (error) {
      if (fateOf(error) !== 'unknown' || !worksOf(this.client).has(this.work)) throw error;
      this.#lost = { degrees, picture };
      if (!(await this.#hasArrived(degrees).catch(() => false))) throw error;
    }
    // The reply left out the picture's new address.
    if (thumbUrl.peek() === picture) {
      await this.newestIfAny('detail', () => this.#api.fetchImageDetail(imageId));
    }
  }
}
