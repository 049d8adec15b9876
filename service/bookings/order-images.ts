/*
 * Stores, serves and removes the reference pictures of orders. The bytes are kept as a file in the
 * store, while the order holds a small record with the id, file name and type. Reading and
 * removing go by the image id alone, and `findImage` finds the order that it belongs to within the
 * caller's own ledger.
 */
import { badRequest, get, notFound, post, RawReply, type Route, remove } from '../core/area.ts';
import { typeOfPicture, withoutTraces } from '../core/picture-files.ts';
import { idOf } from '../core/read-fields.ts';
import type { Ledger, Ledgers } from './ledger.ts';

/** How many reference images an order may have. */
export const mostImages = 9;

/**
 * Searches this one ledger only, so the id of another user's picture is simply not found.
 */
function findImage(ledger: Ledger, id: number) {
  const order = ledger.data.orders.find((one) => one.images.some((image) => image.image_id === id));
  const image = order?.images.find((one) => one.image_id === id);
  return order && image ? { order, image } : undefined;
}

export const orderImageRoutes = (ledgers: Ledgers): Route[] => [
  post('/api/bookings/orders/:id/images', async (call) => {
    const file = call.files.find((one) => one.field === 'image');
    if (!file) throw badRequest('请选择一张图片。');
    const { type, ending } = await typeOfPicture(file);
    // This refuses a picture that was cut off on its way. The owner keeps the original.
    await withoutTraces(file);
    // Fetched after the awaits, during which other requests may have changed the order. From here
    // on nothing waits, so two uploads to an order with 8 pictures cannot both pass the limit.
    const ledger = ledgers.of(call.userId);
    const order = ledger.orders.get(call.params.id);
    if (order.images.length >= mostImages) throw badRequest(`每单最多 ${mostImages} 张参考图。`);
    // Comes after the limit, so that a refused upload leaves no file behind.
    const name = ledgers.context.store.keepFile(file, ending);
    const image = { image_id: ledger.newId(), file: name, type };
    // Added directly and not through `orders.change`; a new picture leaves the order's
    // `updated_at` alone.
    order.images.push(image);
    return { image: { image_id: image.image_id, url: `/api/bookings/images/${image.image_id}` } };
  }),

  get('/api/bookings/images/:id', (call) => {
    const image = findImage(ledgers.of(call.userId), idOf(call))?.image;
    // A record whose file is gone gets the same reply as an unknown id.
    const file = image && ledgers.context.store.findFile(image.file);
    if (!file) throw notFound('图片不存在或已删除。');
    // The browser may reuse the picture for 24 hours, 86400 seconds; "private" keeps shared caches
    // from storing it.
    return new RawReply(200, { 'content-type': image.type, 'cache-control': 'private, max-age=86400' }, file);
  }),

  remove('/api/bookings/images/:id', (call) => {
    const found = findImage(ledgers.of(call.userId), idOf(call));
    // Removing a picture twice succeeds both times, so a repeated request does no harm.
    if (!found) return {};
    // The record goes before the file: if removing the file fails, no order points at a missing
    // picture.
    found.order.images = found.order.images.filter((one) => one !== found.image);
    ledgers.context.store.removeFile(found.image.file);
    return {};
  }),
];
