/*
 * Drives the upload queue against a test service that loses, cuts off, delays or refuses chosen
 * requests, and checks what the user and the service are left with. `service.trouble` gets a
 * request as method and path, and returns a trouble, or undefined for a normal reply; tests swap
 * it midway to let the service recover. The usual path is to add a photo, give it tag 11, submit
 * it and wait with `until` for a stage. What happened is then read from `service.works` and
 * `service.drafts`, since a lost answer must not turn one photo into two works.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { addPhotos, type Trouble, testPhoto, testUploads, until } from './test-uploads.ts';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));

/** Causes the trouble for the first `times` requests of one kind. */
function firstTimes(times: number, what: string, trouble: Trouble) {
  let left = times;
  // The count goes down only for a request that equals `what` in full, because `&&` stops before
  // `left--` otherwise. With `times` 2 the checks see 2, 1 and 0, so the third such request
  // passes. Infinity minus one stays Infinity, which makes a trouble that doesn't end.
  return (request: string) => (request === what && left-- > 0 ? trouble : undefined);
}

/**
 * A picture that was sent for publishing without a reply, while the service doesn't say what became of it.
 */
async function publishUnanswered(trouble: Trouble) {
  const { phone, queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  // Questions about the idempotency key are cut off as well, so the queue can't find out whether a
  // work exists: after 'lost' there is one, after 'cut' there is none. This function stays in
  // force when the helper returns, and a caller has to replace it before a retry.
  service.trouble = (what) =>
    what === 'POST /api/upload' ? trouble : what.includes('idempotency') ? 'cut' : undefined;
  queue.requestSubmit(item!);
  await until(() => item!.now.stage === 'failed');
  return { item: item!, phone, queue, service };
}

test.each([
  ['POST /api/upload-drafts', 'lost'],
  ['POST /api/upload-drafts', 'cut'],
  ['POST /api/upload-drafts', 'late'],
  ['POST /api/upload', 'lost'],
  ['POST /api/upload', 'cut'],
  ['POST /api/upload', 'late'],
] as const)('%s %s: the picture becomes one work, and leaves no draft', async (what, trouble) => {
  const { queue, service } = await testUploads();
  service.trouble = firstTimes(trouble === 'late' ? 1 : 2, what, trouble);
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  queue.requestSubmitAll();
  await until(() => queue.items.value.every(({ now }) => now.stage === 'done'));
  expect([...service.works.values()].map(({ name }) => name)).toEqual(['a.jpg']);
  expect(service.drafts.size).toBe(0);
});

test.each(['POST /api/upload-drafts', 'POST /api/upload'])(
  'a line on which %s gets nowhere for 200 seconds costs no photo, and the user hears that it goes on',
  async (stalled) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
    const { phone, queue, service } = await testUploads();
    const [item] = queue.addPickedFiles(await queue.keepFiles([testPhoto('a.jpg')]));
    queue.tags.toggleItemTag(item!, 11);
    queue.requestSubmit(item!);
    let isDead = true;
    // A promise that doesn't settle stands for a line with neither answer nor error. `isDead` is
    // read when a request comes in, so clearing it helps new requests alone: the queue has to send
    // anew to get to 'done'.
    service.trouble = (what) => (isDead && what === stalled ? new Promise(() => {}) : undefined);
    await until(() => service.requests.includes(stalled));
    const pass = async (seconds: number) => {
      // `pass(200)` makes 100 steps of two seconds. In one big jump, the timers due on the way
      // would all fire with the phone already at the end.
      for (let second = 0; second < seconds; second += 2) {
        phone.advance(2_000);
        await vi.advanceTimersByTimeAsync(2_000);
      }
    };
    expect(queue.isStuck).toBe(false);
    await pass(200);
    expect([queue.isStuck, item!.now.errorMessage]).toEqual([true, '']);
    isDead = false;
    await pass(60);
    await until(() => item!.now.stage === 'done');
    expect([queue.isStuck, service.works.size, service.drafts.size]).toEqual([false, 1, 0]);
  },
);

test.each([429, 500])(
  'a service that at first answers %i for what it has: the photo whose answer is lost then is there once',
  async (status) => {
    const { queue, service } = await testUploads();
    // The first look at the drafts gets the status, and the first sending of the file gets no
    // answer though the draft is stored. One draft at the end means that the photo was not stored
    // again.
    const busy = firstTimes(1, 'GET /api/upload-drafts', { status, json: { ok: false, message: '太快了' } });
    const lost = firstTimes(1, 'POST /api/upload-drafts', 'lost');
    service.trouble = (what) => busy(what) ?? lost(what);
    const [item] = await addPhotos(queue, 'a.jpg');
    expect([item!.now.stage, service.drafts.size]).toEqual(['ready', 1]);
  },
);

test('the same photo picked twice is two pictures, also when one is cut off while the other arrives', async () => {
  const { queue, service, phone } = await testUploads();
  service.trouble = firstTimes(1, 'POST /api/upload-drafts', 'cut');
  phone.service = async (request) => {
    // The service answers before the wait, so during the 500 ms the draft is already stored while
    // the second photo doesn't know of it. The first photo, an equal file, must not take it for
    // its own.
    const answer = await service.answer(request);
    // The second photo's reply comes only after the service was asked for the first one's draft.
    if (service.drafts.size === 1 && request.method === 'POST')
      await new Promise((resolve) => setTimeout(resolve, 500));
    return answer;
  };
  const items = await addPhotos(queue, 'a.jpg', 'a.jpg');
  expect(new Set(items.map(({ now }) => now.draftId)).size).toBe(2);
  expect(service.drafts.size).toBe(2);
});

test.each([1, 3])('a key that turns out to be used after %s looks makes no second work', async (looks) => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  // The order in the chain below matters. The first publishing makes a work and loses the answer;
  // `refused` isn't asked then, so its single use is left for the second one, which hears that the
  // draft is gone. Meanwhile the first looks at the key find an empty list.
  const lost = firstTimes(1, 'POST /api/upload', 'lost');
  const gone = { status: 404, json: { ok: false, code: 'upload_draft_not_found', message: '暂存已失效' } };
  const refused = firstTimes(1, 'POST /api/upload', gone);
  const running = firstTimes(looks, 'GET /api/upload-idempotency', { json: { ok: true, items: [] } });
  service.trouble = (what) => lost(what) ?? refused(what) ?? running(what);
  queue.requestSubmit(item!);
  await until(() => item!.now.stage === 'failed');
  queue.retryItem(item!);
  await until(() => item!.now.stage === 'done');
  const files = service.requests.filter((what) => what === 'POST /api/upload-drafts');
  // After one empty look the file has been sent once. After three it has been sent again for a new
  // draft, yet there is still one work and no draft left.
  expect([service.works.size, service.drafts.size, files.length]).toEqual([1, 0, looks === 1 ? 1 : 2]);
});

// The second row contains i2, the id that the test service gives the work. `firstTimes` compares
// whole strings, so the trouble occurs only as long as both agree.
test.each([
  ['whether it knows a picture whose answer was lost', 'GET /api/upload-idempotency', 1],
  ['how far it is with a work', 'GET /api/image/i2/storage-status', Number.POSITIVE_INFINITY],
])('a service that has no time to say %s holds up no upload', async (_, what, times) => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  const lost = firstTimes(1, 'POST /api/upload', 'lost');
  const busy = firstTimes(times, what, { status: 429, json: { ok: false, message: '太快了' } });
  service.trouble = (request) => lost(request) ?? busy(request);
  queue.requestSubmit(item!);
  await until(() => item!.now.stage !== 'uploading');
  await vi.advanceTimersByTimeAsync(120_000);
  expect([item!.now.stage, service.works.size]).toEqual(['done', 1]);
});

test('a picture that is removed while nobody knows whether it arrived leaves no draft', async () => {
  const { queue, service } = await testUploads();
  let isListed = true;
  service.trouble = (what) => {
    // From the first sending of the file on, that request included, the answers are lost. So the
    // draft exists, while the photo fails without learning of it.
    if (what === 'POST /api/upload-drafts') isListed = false;
    return isListed ? undefined : 'lost';
  };
  const [item] = await addPhotos(queue, 'a.jpg');
  expect([item!.now.stage, service.drafts.size]).toEqual(['failed', 1]);
  service.trouble = () => undefined;
  queue.removeItem(item!);
  await until(() => service.drafts.size === 0);
});

test('what an earlier upload of the same photo has left is not taken for the lost answer', async () => {
  const { queue, service } = await testUploads();
  const [former] = await addPhotos(queue, 'a.jpg');
  queue.resetAll();
  // The new photo's first request doesn't arrive, so a draft of this photo that is found at the
  // service can only be the former one. Taking it over would give both the same id.
  service.trouble = firstTimes(1, 'POST /api/upload-drafts', 'cut');
  const [item] = await addPhotos(queue, 'a.jpg');
  expect(item!.now.draftId).not.toBe(former!.now.draftId);
});

test.each([
  ['all requests', ''],
  ['files alone', 'POST'],
])('nothing fails because the network comes and goes, which cuts off %s: it waits', async (_, lost) => {
  const { queue, service, phone } = await testUploads();
  let tunnels = 8;
  // Asking about a request also sets `isOnline`: as long as tunnels are left, a matching request
  // is cut and the phone goes offline. `startsWith('')` holds for every string, so the first row
  // cuts everything, the second just what is sent with POST.
  service.trouble = (what) => {
    if (!what.startsWith(lost)) return undefined;
    phone.isOnline = tunnels === 0;
    return phone.isOnline ? undefined : 'cut';
  };
  const [item] = queue.addPickedFiles(await queue.keepFiles([testPhoto('a.jpg')]));
  while (tunnels > 0) {
    await until(() => !phone.isOnline);
    await vi.advanceTimersByTimeAsync(600_000);
    expect(item!.now.stage).toBe('staging');
    // Counted down before the listeners are told, so that a request which the news sets off in the
    // last round finds `tunnels` at 0 and gets through.
    tunnels--;
    phone.isOnline = true;
    for (const tell of phone.networkBack) tell();
  }
  await until(() => item!.now.stage === 'ready');
});

test('a refusal fails at once, and a retry goes on from there', async () => {
  const { queue, service } = await testUploads();
  const refusal = {
    status: 403,
    json: { ok: false, code: 'phone_verification_required', message: '请绑定' },
  };
  service.trouble = firstTimes(1, 'POST /api/upload-drafts', refusal);
  const [item] = await addPhotos(queue, 'a.jpg');
  expect([item!.now.errorCode, queue.messages.gateError.value?.message]).toEqual(['gate', '请绑定']);
  queue.retryGateFailures();
  await until(() => item!.now.stage === 'ready');
});

test.each([
  ['all that is accepted', false, { tags: [12, 21], watermark: false, public: false }],
  ['also when one of them is refused', true, { public: false }],
])('changes after a lost answer reach the work: %s', async (_, isRefused, wanted) => {
  const { item, queue, service } = await publishUnanswered('lost');
  queue.tags.toggleItemTag(item, 12);
  queue.editItem(item, { watermark: false, shootingParamsPublic: false });
  const refusal = { status: 400, json: { ok: false, message: '请选好必选 Tag' } };
  // The pattern ends after the id, so it meets a PUT on the work itself but no path below it. That
  // `public` still becomes false in this row shows that the camera setting travels in another
  // request, which a refused tag must not hold back.
  service.trouble = (what) => (isRefused && /^PUT \/api\/image\/[^/]+$/.test(what) ? refusal : undefined);
  queue.retryItem(item);
  await until(() => item.now.stage === 'done');
  const [published, ...others] = [...service.works.values()];
  expect(published!.edits).toMatchObject(wanted);
  expect(others).toEqual([]);
});

test('changes after a lost answer that the service has no time for reach the work later, each once', async () => {
  const { item, queue, service } = await publishUnanswered('lost');
  queue.editItem(item, { watermark: false });
  queue.rotateItem(item, 90);
  const busy = { status: 429, json: { ok: false, message: '太快了' } };
  const isTurn = (what: string) => what.includes('rotate');
  // The labels 'edit' and 'turn' replace real paths, which `trouble` sorts before it asks a
  // counter. Turns are sorted out first, so one that is sent with PUT wouldn't count as an edit.
  const [edits, turns] = [firstTimes(1, 'edit', busy), firstTimes(1, 'turn', busy)];
  service.trouble = (what) =>
    isTurn(what) ? turns('turn') : what.startsWith('PUT') ? edits('edit') : undefined;
  queue.retryItem(item);
  await until(() => item.now.stage === 'done');
  expect([...service.works.values()].map(({ edits }) => edits)).toMatchObject([{ watermark: false }]);
  // One refused and one accepted. A repeated edit does no harm, but turns add up: another accepted
  // request would leave the work at 180 degrees.
  expect(service.requests.filter(isTurn)).toHaveLength(2);
  expect(queue.messages.notice.value).toBe('');
});

test('a work that is not to show how it was taken does not, however many answers are lost after that choice', async () => {
  const { item, queue, service } = await publishUnanswered('lost');
  queue.editItem(item, { shootingParamsPublic: false });
  // The work comes from the first try, before the choice was made. A second unanswered try and an
  // empty look at the key must not let the queue believe that it was made with the new settings:
  // the choice has to arrive as an edit.
  const lost = firstTimes(1, 'POST /api/upload', 'lost');
  const running = firstTimes(1, 'GET /api/upload-idempotency', { json: { ok: true, items: [] } });
  service.trouble = (what) => lost(what) ?? running(what);
  queue.retryItem(item);
  await until(() => item.now.stage === 'done');
  expect([...service.works.values()].map(({ edits }) => edits.public)).toEqual([false]);
});

// After 'cut' there is no work, so the turn belongs to the publishing, and a rotate request on top
// would count it twice. After 'lost' the work exists unturned and gets one request with the signed
// angle: -90 is sent as -90, not as 270.
test.each<[string, Trouble, 90 | -90, object[]]>([
  ['did not arrive: it is published as it stands now', 'cut', 90, []],
  ['arrived: the work is turned', 'lost', 90, [{ degrees: 90 }]],
  ['arrived: to the left as well', 'lost', -90, [{ degrees: -90 }]],
])('a picture turned after a first try that %s', async (_, trouble, delta, turns) => {
  const { item, phone, queue, service } = await publishUnanswered(trouble);
  queue.rotateItem(item, delta);
  service.trouble = () => undefined;
  queue.retryItem(item);
  await until(() => item.now.stage === 'done');
  const asked = phone.requests.filter(({ url }) => url.pathname.endsWith('/rotate'));
  expect(asked.map(({ json }) => json)).toEqual(turns);
});

const refusal = { status: 400, json: { ok: false, code: 'bad_request', message: '这个地点已经不存在' } };
const place = { placeId: 7, name: '外滩', cityName: '', cityCode: '', isPending: false };

test('a picture that is refused can be corrected, and is published as it is then', async () => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  service.trouble = firstTimes(1, 'POST /api/upload', refusal);
  queue.requestSubmit(item!);
  await until(() => item!.now.stage === 'failed');
  expect(item!.now.submitRequested).toBe(false);
  // Undoing the addition must not remove it: the user has asked to publish it.
  queue.removeItems([item!]);
  queue.editItem(item!, { place });
  await until(() => item!.now.isDraftSaved);
  queue.tags.toggleItemTag(item!, 11);
  // The array is filled from left to right, so the stage is read after the retry. With tag 11
  // switched off, the retry returns what is lacking instead of starting.
  expect([queue.retryItem(item!), item!.now.stage]).toEqual([['场景'], 'failed']);
  queue.tags.toggleItemTag(item!, 12);
  queue.retryItem(item!);
  expect(item!.now.submitRequested).toBe(true);
  await until(() => item!.now.stage === 'done');
  expect([...service.works.values()].map(({ form }) => form.place_id)).toEqual(['7']);
});

test('what was chosen for a picture before it was stored is in its draft once its publishing is refused', async () => {
  const { queue, service } = await testUploads();
  const [item] = queue.addPickedFiles(await queue.keepFiles([testPhoto('a.jpg')]));
  queue.tags.toggleItemTag(item!, 11);
  service.trouble = firstTimes(1, 'POST /api/upload', refusal);
  queue.requestSubmit(item!);
  await until(() => item!.now.stage === 'failed');
  await until(() => item!.now.isDraftSaved);
  expect(service.drafts.get(item!.now.draftId!)!.fields.selected_tag_ids).toContain(11);
});

test.each<[string, Trouble, boolean]>([
  ['says that it made none', undefined, false],
  ['is still at it', { json: { ok: true, items: [{ key: 'same', state: 'running' }] } }, true],
  ['does not say', 'cut', true],
  ['can not say', { status: 500, json: { ok: false } }, true],
])('refused after a try without an answer, of which the service %s', async (_, answer, isLocked) => {
  const { item, queue, service } = await publishUnanswered('cut');
  item.change({ idempotencyKey: 'same' });
  expect(item.now.submitRequested).toBe(true);
  let isRefused = false;
  service.trouble = (what) => {
    // Looks at the key before the refusal get a normal reply, those after it the answer of the
    // row. Once set, the flag stays set.
    isRefused ||= what === 'POST /api/upload';
    if (what === 'POST /api/upload') return refusal;
    return isRefused && what.includes('idempotency') ? answer : undefined;
  };
  queue.retryItem(item);
  await until(() => item.now.stage === 'failed');
  // Locked means that the first try may still have made a work. Only a clear statement that there
  // is none unlocks the picture; a running job, silence or an error 500 doesn't, though the
  // message shown is that of the refusal.
  expect([item.now.errorMessage, item.now.submitRequested]).toEqual(['这个地点已经不存在', isLocked]);
  service.trouble = () => undefined;
  queue.retryItem(item);
  await until(() => item.now.stage === 'done');
  expect(service.works.size).toBe(1);
});

test('a work that can not be stored comes back, also when it has left the queue', async () => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  service.storageStatus = { status: 'processing' };
  queue.requestSubmit(item!);
  await until(() => item!.now.stage === 'processing');
  // A photo in 'processing' is cleared as well, while the service is still storing it. The queue
  // has to go on asking about it, or the failure below would go unnoticed.
  queue.clearFinished();
  expect(queue.items.value).toEqual([]);
  service.storageStatus = { status: 'failed', error_code: 'E7' };
  await until(() => queue.items.value.length > 0);
  expect(item!.now.errorMessage).toBe('这张图处理失败（E7），请重新上传。');
  service.storageStatus = { status: 'ready' };
  queue.retryItem(item!);
  await until(() => item!.now.stage === 'done');
  expect(service.works.size).toBe(2);
});

test('nothing is called done without an answer', async () => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  service.trouble = (what) => (what.endsWith('/storage-status') ? 'cut' : undefined);
  queue.requestSubmit(item!);
  await until(() => item!.now.stage === 'processing');
  for (let pass = 0; pass < 100; pass++) await vi.advanceTimersByTimeAsync(2_000);
  expect(item!.now.stage).toBe('processing');
  service.trouble = () => undefined;
  await until(() => item!.now.stage === 'done');
});

test('a picture in the queue whose answer was lost is not offered beside itself', async () => {
  const { queue, service } = await testUploads();
  let isListed = true;
  service.trouble = (what) => {
    if (what === 'POST /api/upload-drafts') isListed = false;
    return isListed ? undefined : 'lost';
  };
  await addPhotos(queue, 'a.jpg');
  service.trouble = () => undefined;
  // The service lists one draft, whose answer the photo in the queue has not received.
  // `pendingDrafts` must still recognise it, or the user could add the same photo twice.
  const listed = await queue.left.listDrafts();
  const { uploads } = await queue.left.pendingDrafts(listed);
  expect([listed.entries.length, uploads]).toEqual([1, []]);
});

test('a picture that had become a work before it was removed comes back', async () => {
  const { item, queue, service } = await publishUnanswered('lost');
  service.trouble = () => undefined;
  // The phone believes that publishing failed, but the work is there. The photo has to return as
  // 'done' rather than vanish while its work stays at the service.
  queue.removeItem(item);
  await until(() => item.now.stage === 'done');
  expect(queue.batch.holds(item)).toBe(true);
});
