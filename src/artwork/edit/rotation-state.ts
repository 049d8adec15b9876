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
  /** A turn whose answer was lost, with the picture as it was before. */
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

  /** The turn under way, if any, has been answered. */
  async ended(): Promise<void> {
    // How it ended is said where it was started.
    await this.#running?.catch(() => {});
  }

  /** A picture that was turned has another address. */
  async #hasArrived(degrees: QuarterTurn): Promise<boolean> {
    const lost = this.#lost;
    if (!lost) return false;
    await this.#api.fetchImageDetail(this.work.imageId);
    // It may still be on its way.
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
    // Without the picture's new address in the answer it is asked for.
    if (thumbUrl.peek() === picture) {
      await this.newestIfAny('detail', () => this.#api.fetchImageDetail(imageId));
    }
  }
}
