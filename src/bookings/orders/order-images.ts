import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { sendChange } from '../common/send-change.ts';
import type { OrdersApi } from './orders-api.ts';

export interface OrderImage {
  readonly id: number | undefined;
  /** The path under which the picture stands, and is deleted. */
  readonly url: string;
}

const readImages = (order: JsonObject): OrderImage[] =>
  asJsonMapList(order.images).map((image) => ({
    id: jsonIntOrNull(image.image_id),
    url: textOrEmpty(image.url),
  }));

/** The private reference images of an order that exists. They are kept at once, apart from the form. */
export class OrderImagesState extends ScreenState {
  readonly #api: OrdersApi;
  readonly #app: Pick<AppScope, 'deps'>;
  /** A new order has none, and can have no images. */
  #bookingId: number | undefined;
  readonly #recover: ErrorRecovery;
  readonly #images = signal<readonly OrderImage[]>([]);
  readonly images: ReadonlySignal<readonly OrderImage[]> = this.#images;
  readonly #most = signal(0);
  readonly most: ReadonlySignal<number> = this.#most;

  constructor(api: OrdersApi, app: Pick<AppScope, 'deps' | 'handleApiErrorWithRecovery'>) {
    super();
    this.#api = api;
    this.#app = app;
    this.#recover = handleMiniAppApiError(app);
  }

  show(order: JsonObject, most: number): void {
    this.#bookingId = jsonIntOrNull(order.booking_id);
    this.#images.value = readImages(order);
    this.#most.value = most;
  }

  async addImage(): Promise<void> {
    const id = this.#bookingId;
    if (id === undefined || this.busy.value) return;
    const [image] = await this.#app.deps.pickImages({ fromCamera: false, multiple: false });
    if (!image) return;
    await this.run(async () => {
      await sendChange(this, this.#api.client, () => this.#api.uploadOrderImage(id, image));
      const order = await this.#api.fetchOrder(id);
      if (this.isShown) this.#images.value = readImages(order);
    }, this.#recover);
  }

  async deleteImage(image: OrderImage): Promise<void> {
    await this.run(async () => {
      await sendChange(this, this.#api.client, () => this.#api.deletePath(image.url));
      this.#images.value = this.#images.value.filter(({ id }) => id !== image.id);
    }, this.#recover);
  }
}
