/*
 * Tests the state classes behind name suggestions, order images and the preset editor against a
 * simulated service. Each test hands `open` a function that answers requests, drives a state
 * object through its methods, then reads its signals or the requests recorded by the test phone.
 * Some of these functions close over a variable such as `refuses`, `images` or `preset`, so
 * changing it changes what the service says from then on. Timers are faked, so a test that depends
 * on a pause has to advance the clock itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import { deferred, type TestAnswer, type TestService } from '../../platform/test-dependencies.ts';
import type { JsonObject } from '../../values/json.ts';
import { ClientNames } from './client-names.ts';
import { readOrderDetails } from './order-details.ts';
import { OrderForm } from './order-form.ts';
import { OrderImagesState } from './order-images.ts';
import { OrdersApi } from './orders-api.ts';
import { PresetEditorState } from './preset-editor-state.ts';

// No user is there to tap, so the dialog answers false at once. Vitest hoists this call above the
// imports, so modules loaded by them already get the replacement.
vi.mock('../../ui/layers/dialogs.tsx', () => ({ showTwoWayDialog: async () => false }));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Wires a real OrdersApi and client to the given answers. The recovery stub reports false, and the
 * tests read failures from `errorText`.
 */
async function open(service: TestService) {
  const { client, phone } = await testClient(service);
  const app = { api: client, deps: phone.deps, handleApiErrorWithRecovery: async () => false };
  return { api: new OrdersApi(client), phone, app };
}

test('earlier clients are asked for after a pause, and only the newest answer counts', async () => {
  // Resolved by hand, so that the answer to “小” arrives after the one to “小白”.
  const late = deferred<TestAnswer>();
  const { api, phone } = await open(({ url }) => {
    const query = url.searchParams.get('q');
    if (query === '小') return late.promise;
    return {
      json: {
        ok: true,
        clients: [
          '小白',
          '小满',
          ...Array(20)
            .fill('客人')
            .map((name, at) => name + at),
        ],
      },
    };
  });
  const clients = new ClientNames(api, new OrderForm(phone.deps.clock));
  clients.focus(true);
  // Replaced before its pause is over, so “x” is never asked for.
  clients.type('x');
  clients.type('小');
  await vi.advanceTimersByTimeAsync(300);
  clients.type('小白');
  await vi.advanceTimersByTimeAsync(300);
  late.resolve({ json: { ok: true, clients: ['过时'] } });
  // Advances no time but lets pending promise callbacks run, so that the outdated answer has
  // arrived before the list is checked.
  await vi.advanceTimersByTimeAsync(0);
  expect(phone.requests.map(({ url }) => url.searchParams.get('q'))).toEqual(['小', '小白']);
  // The service gives 22 names. “小白” is already typed in full and is left out; of the other 21 the
  // first 16 are offered.
  expect(clients.offered.value.slice(0, 2)).toEqual(['小满', '客人0']);
  expect(clients.offered.value).toHaveLength(16);
  clients.focus(false);
  expect(clients.offered.value).toEqual([]);
});

test('once a name is chosen, answers still on their way offer nothing more', async () => {
  const { api, phone } = await open(() => ({ json: { ok: true, clients: ['小白', '小满'] } }));
  const clients = new ClientNames(api, new OrderForm(phone.deps.clock));
  clients.focus(true);
  await vi.advanceTimersByTimeAsync(300);
  clients.type('小');
  // Chosen within the pause after typing, so the 300 ms that follow must not bring the list back.
  clients.choose('小满');
  await vi.advanceTimersByTimeAsync(300);
  expect(clients.offered.value).toEqual([]);
});

test('images come and go with the service, and stay when it refuses', async () => {
  const images = [{ image_id: 1, url: '/api/bookings/images/1' }, { image_id: 2 }];
  let refuses = false;
  const { api, phone, app } = await open(({ method }) => {
    if (refuses) return { status: 400, json: { ok: false, message: '图片太大了。' } };
    return { json: { ok: true, booking: method === 'GET' ? { booking_id: 7, images } : {} } };
  });
  const picked = { name: 'a.jpg', blob: new Blob(['x']), readBytes: async () => new Uint8Array() };
  const deps = { ...phone.deps, pickImages: async () => [picked] };
  // Plays the part of the form's `loadOrder`. It may name `state` before its declaration because
  // it is called only later; the explicit type there breaks the circle in type inference.
  const load = async () => state.show(readOrderDetails(await api.fetchOrder(7)), 9);
  const state: OrderImagesState = new OrderImagesState(api, { ...app, deps }, load);
  // Sets the booking id, without which `addImage` returns before picking anything. No images are
  // shown yet, so the two counted below come from the reload after the upload.
  state.show(readOrderDetails({ booking_id: 7 }), 9);
  await state.addImage();
  expect(state.images.value).toHaveLength(2);

  refuses = true;
  await state.addImage();
  // A refusal ends the step before the reload or the filter that would follow it, so both images
  // stay.
  await state.deleteImage(state.images.value[0]!);
  expect([state.images.value.length, state.errorText.value]).toEqual([2, '图片太大了。']);

  refuses = false;
  phone.requests.length = 0;
  // This image came without a url, so `deletePath` throws before a request is made.
  await state.deleteImage(state.images.value[1]!);
  expect([state.images.value.length, phone.requests.length]).toEqual([2, 0]);
  // The simulated service deletes nothing by itself. Its list has to shrink first, or the reload
  // that `deleteImage` starts would bring image 1 back.
  images.shift();
  await state.deleteImage(state.images.value[0]!);
  expect(state.images.value.map(({ id }) => id)).toEqual([2]);
});

test('a preset is saved once, and the form is ready for the next', async () => {
  const { phone, app } = await open(() => ({ json: { ok: true, presets: [] } }));
  const state = new PresetEditorState(app);
  const saved = () => phone.requests.filter(({ method }) => method !== 'GET').map(({ json }) => json);
  state.form.change('price', 'abc');
  await state.save();
  expect(state.form.errorText.value).toBe('请填写名称。');
  state.form.change('name', ' 单人 4 张 ');
  await state.save();
  expect(state.form.errorText.value).toBe('价格只能填数字。');

  state.form.change('price', '123.45');
  state.form.change('depositRatio', '30');
  // 30% of 123.45 is 37.035, shown in whole yuan as 37, which leaves 86.45.
  expect(state.form.depositPreview.value).toBe('定金 ¥37 · 尾款 ¥86.45');
  state.form.change('depositRatio', '150');
  // 150% would exceed the price, so the deposit stops at its whole yuan, 123.
  expect(state.form.depositPreview.value).toBe('定金 ¥123 · 尾款 ¥0.45');
  for (const field of ['photoCount', 'depositRatio', 'deliverDays'] as const) {
    const { [field]: before } = state.form.fields.value;
    state.form.change(field, '6张');
    await state.save();
    expect([state.form.errorText.value, state.form.isFaulty(field)]).toEqual(['只能填整数。', true]);
    // Restored, so that the next field is the only faulty one.
    state.form.change(field, before);
  }
  // The second call comes while the first is under way and sends nothing more. The body has the
  // name trimmed, the price in cents and the ratio as typed, though the preview capped its amount.
  await Promise.all([state.save(), state.save()]);
  expect(saved()).toEqual([
    { name: '单人 4 张', photo_count: 0, people: 1, price: 12345, deposit_ratio: 150, deliver_days: null },
  ]);
  expect([state.form.fields.value.name, state.form.depositPreview.value]).toEqual(['', '']);
});

test('an open preset shows what another phone has made of it, around what is being typed', async () => {
  const preset = { preset_id: 2, name: '单人', price: 10000, deposit_ratio: 30 };
  const { app } = await open(() => ({ json: { ok: true, presets: [preset] } }));
  const state = new PresetEditorState(app);
  await state.load();
  await state.loadPreset(state.reply.value![0]!);
  // An unfinished amount: the reload below must leave it alone while the untouched name follows
  // the service.
  state.form.change('price', '12.');
  preset.name = '双人';
  await state.load();
  expect(state.form.fields.value).toMatchObject({ name: '双人', price: '12.' });
});

test('a price that cannot be read goes back as it came', async () => {
  const preset = { preset_id: 2, name: '单人', price: '面议' };
  const { app, phone } = await open(() => ({ json: { ok: true, presets: [preset] } }));
  const state = new PresetEditorState(app);
  await state.load();
  await state.loadPreset(state.reply.value![0]!);
  // Only the name is touched. The price is no amount, yet it must be sent back unchanged, not as
  // null or 0.
  state.form.change('name', '双人');
  await state.save();
  expect(phone.requests.find(({ method }) => method === 'PUT')?.json).toMatchObject({
    name: '双人',
    price: '面议',
  });
});

test('a preset whose answer was lost is not made twice', async () => {
  const presets: JsonObject[] = [];
  const { phone, app } = await open(({ method, json }) => {
    if (method === 'GET') return { json: { ok: true, presets } };
    if (method === 'PUT') return { json: { ok: true } };
    presets.push({ preset_id: presets.length + 1, ...(json as JsonObject) });
    // The first preset is stored and then its answer is lost: the length is 1 right after the
    // push. Later ones are answered normally.
    return presets.length === 1 ? { fault: 'socket' } : { json: { ok: true } };
  });
  const { form } = new PresetEditorState(app);
  form.change('name', '单人 4 张');
  expect([await form.save(), form.errorText.value]).toEqual([false, expect.stringContaining('网络')]);
  form.change('price', '128');
  expect(await form.save()).toBe(true);
  // The preset already exists, so the second save is a PUT, with 128 yuan as 12800 cents.
  expect(phone.requests.find(({ method }) => method === 'PUT')?.json).toMatchObject({ price: 12800 });
  // After that success the form stands for a new preset again, so this name makes a second entry.
  form.change('name', '双人 4 张');
  await form.save();
  expect(presets.map(({ name }) => name)).toEqual(['单人 4 张', '双人 4 张']);
});
