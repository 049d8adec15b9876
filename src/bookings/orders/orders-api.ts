/*
 * Turns calls for orders, their images and price presets into HTTP requests, and the replies into
 * values for the forms. Requests go through the one `client`, and reader functions such as
 * `readPreset` and `readMessage` interpret the JSON. Saving an order and saving a preset share
 * `#save`, which chooses between creating and replacing. Nothing is cached here, so callers keep
 * the results and load again when they need fresh ones.
 */
import { type ApiClient, recordOf } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import { validateInAppPath } from '../../net/in-app-path.ts';
import { uploadMultipart } from '../../net/multipart-upload.ts';
import type { PickedImage } from '../../platform/dependencies.ts';
import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonIntOr,
  tells,
} from '../../values/json.ts';
import { type FormOptions, readFormOptions } from './form-options.ts';
import { type OrderMessage, readMessage } from './order-record.ts';
import { type PricePreset, readPreset } from './price-preset.ts';

const ordersPath = '/api/bookings/orders';
const presetsPath = '/api/bookings/presets';

/** The service's requests for orders and price presets. Failures arrive as ApiError. */
export class OrdersApi {
  /**
   * Public because callers such as OrderImagesState hand it to `sendChange` along with the
   * request.
   */
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  async fetchFormOptions(signal?: AbortSignal): Promise<FormOptions> {
    return readFormOptions(await this.client.requestJson('GET', '/api/bookings/form-options', { signal }));
  }

  async fetchOrder(id: number, signal?: AbortSignal): Promise<JsonObject> {
    return bookingOf(await this.client.requestJson('GET', `${ordersPath}/${id}`, { signal }));
  }

  /** Gives the order as it is now; `undefined` when the reply to a change says only that it is done. */
  async saveOrder(id: number | undefined, body: JsonObject): Promise<JsonObject | undefined> {
    const reply = await this.#save(ordersPath, id, body);
    // A new order always needs its record from the reply, so a create is read even if `booking` is
    // missing. For a change, `undefined` tells the caller that there is no newer record to show.
    return id === undefined || tells(reply, 'booking') ? bookingOf(reply) : undefined;
  }

  async deleteOrder(id: number): Promise<void> {
    await this.client.requestJson('DELETE', `${ordersPath}/${id}`);
  }

  async uploadOrderImage(id: number, image: PickedImage): Promise<void> {
    const file = { fieldName: 'image', fileName: image.name, content: image.blob };
    await uploadMultipart(this.client, `${ordersPath}/${id}/images`, { files: [file] });
  }

  /** Deletes an image by its path, which came with the order. */
  async deletePath(path: string): Promise<void> {
    // The path comes from a reply, not from this class, so it is checked before a DELETE goes to
    // it. “/api/bookings/images/1” passes; a path that fails validation or lies outside “/api/”
    // throws with status 0, and no request is sent.
    if (!validateInAppPath(path)?.startsWith('/api/'))
      throw new ApiError(0, 'bad_path', '操作失败，请稍后重试。');
    await this.client.requestJson('DELETE', path);
  }

  async fetchClientNames(query: string, signal?: AbortSignal): Promise<string[]> {
    const options = { query: { q: query }, signal };
    return asStringList((await this.client.requestJson('GET', '/api/bookings/clients', options)).clients);
  }

  async parseBookingText(text: string, eventId: number | undefined, today: string): Promise<OrderMessage> {
    // JSON drops keys that are undefined, so an order without an event sends an explicit null.
    const body = { text, event_id: eventId ?? null, today };
    return readMessage(await this.client.requestJson('POST', '/api/bookings/parse', { body }));
  }

  async fetchPresets(signal?: AbortSignal): Promise<PricePreset[]> {
    return presetsOf(await this.client.requestJson('GET', presetsPath, { signal }));
  }

  /** Gives the preset as the service keeps it now. */
  async savePreset(id: number | undefined, body: JsonObject): Promise<PricePreset> {
    return readPreset(asJsonMap((await this.#save(presetsPath, id, body)).preset));
  }

  async deletePreset(id: number): Promise<void> {
    await this.client.requestJson('DELETE', `${presetsPath}/${id}`);
  }

  async importPresetsFromCard() {
    const reply = await this.client.requestJson('POST', `${presetsPath}/import-card`);
    // Gives the presets from the reply together with the counts; a count that is missing reads as
    // 0.
    return {
      presets: presetsOf(reply),
      added: jsonIntOr(reply.added, 0),
      skipped: jsonIntOr(reply.skipped, 0),
    };
  }

  #save(path: string, id: number | undefined, body: JsonObject): Promise<JsonObject> {
    // Without an id this is POST /api/bookings/orders, with id 7 it is PUT /api/bookings/orders/7.
    // The test is for `undefined`, so an id of 0 would still be a PUT.
    const [method, target] = id === undefined ? ['POST', path] : ['PUT', `${path}/${id}`];
    return this.client.requestJson(method!, target!, { body });
  }
}

const bookingOf = (reply: JsonObject) => recordOf(reply, 'booking');
const presetsOf = (reply: JsonObject) => asJsonMapList(reply.presets).map(readPreset);
