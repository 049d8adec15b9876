import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { sendChange } from '../common/send-change.ts';
import type { OrderDetails, OrderImage } from './order-details.ts';
import type { OrdersApi } from './orders-api.ts';

/** The private reference images of a saved order. Each is uploaded or deleted at once, not with the form. */
export class OrderImagesState extends ScreenState {
  readonly #api: OrdersApi;
  readonly #app: Pick<AppScope, 'deps'>;
  /** `undefined` for a new order, which can have no images yet. */
  #bookingId: number | undefined;
  readonly #loadOrder: () => Promise<void>;
  readonly #recover: ErrorRecovery;
  readonly #images = signal<readonly OrderImage[]>([]);
  readonly images: ReadonlySignal<readonly OrderImage[]> = this.#images;
  readonly #most = signal(0);
  readonly most: ReadonlySignal<number> = this.#most;

  /** `loadOrder` loads the form's order again, which then calls `show`. An earlier load of it ends with that. */
  constructor(
    api: OrdersApi,
    app: Pick<AppScope, 'deps' | 'handleApiErrorWithRecovery'>,
    loadOrder: () => Promise<void>,
  ) {
    super();
    this.#api = api;
    this.#app = app;
    this.#loadOrder = loadOrder;
    this.#recover = handleMiniAppApiError(app);
  }

  show({ id, images }: OrderDetails, most: number): void {
    this.#bookingId = id;
    this.#images.value = images;
    this.#most.value = most;
  }

  async addImage(): Promise<void> {
    const id = this.#bookingId;
    if (id === undefined || this.busy.value) return;
    const [image] = await this.#app.deps.pickImages({ fromCamera: false, multiple: false });
    if (!image) return;
    await this.run(async () => {
      await sendChange(this, this.#api.client, () => this.#api.uploadOrderImage(id, image));
      // The image is saved even if this fails: the form then tries again by itself.
      await this.#loadOrder();
    }, this.#recover);
  }

  async deleteImage(image: OrderImage): Promise<void> {
    await this.run(async () => {
      await sendChange(this, this.#api.client, () => this.#api.deletePath(image.url));
      this.#images.value = this.#images.value.filter(({ id }) => id !== image.id);
      // The late answer to an earlier load would bring the image back.
      void this.#loadOrder();
    }, this.#recover);
  }
}
