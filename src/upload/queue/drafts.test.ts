/*
 * Runs the upload queue against a simulated service and compares what the phone shows with what
 * the service has received and stored. A test builds its own queue with `testUploads`, adds
 * photos, and steers the answers through `service.trouble`, which is given the method and path of
 * a request and returns `undefined` to let it pass. A returned promise holds the request back, so
 * that the test can act in between. Results arrive asynchronously, hence the waiting with `until`
 * before the expectations. The state of a picture is read from `item.now` afresh, because it
 * changes while requests are under way.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { deferred } from '../../platform/test-dependencies.ts';
import { WorkerNotLoaded } from '../../platform/worker-calls.ts';
import { UploadConfig } from '../upload-config.ts';
import { addPhotos, testPhoto, testTags, testUploads, until } from './test-uploads.ts';
import { isRefusedItem } from './upload-item.ts';

// Only these two functions are replaced. The 800 ms pause before a save therefore ends when a test
// moves the clock, while promises and microtasks go on by themselves.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));

/**
 * The whole string is compared, so requests to longer paths of the same draft, such as its
 * `/lighting`, are not counted.
 */
const savesOf = (requests: readonly string[], draftId: string | undefined) =>
  requests.filter((what) => what === `POST /api/upload-drafts/${draftId}`).length;

test('a burst of changes is saved once, 800 ms after the last one', async () => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  // A new picture is saved once without any edit. Waiting for that keeps it out of the difference
  // that is measured from `before`.
  await until(() => item!.now.isDraftSaved);
  const { draftId } = item!.now;
  const before = savesOf(service.requests, draftId);
  // The edits come at 0, 700 and 1400 ms and the clock stops at 2100 ms. If the pause did not
  // start anew with each edit, the first one would have been saved at 800 ms.
  for (const isAiArtwork of [true, false, true]) {
    queue.editItem(item!, { isAiArtwork });
    await vi.advanceTimersByTimeAsync(700);
  }
  expect(savesOf(service.requests, draftId)).toBe(before);
  await until(() => item!.now.isDraftSaved);
  expect(savesOf(service.requests, draftId)).toBe(before + 1);
  // The last of the three values counts. Tag 21 is on a new picture in these tests without anybody
  // choosing it.
  expect(service.drafts.get(draftId!)!.fields).toMatchObject({ is_ai_artwork: true, selected_tag_ids: [21] });
});

test('a change that could not be saved is saved when the network is back, or the app is left', async () => {
  const { queue, service, phone } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  await until(() => item!.now.isDraftSaved);
  const fields = () => service.drafts.get(item!.now.draftId!)!.fields;
  service.trouble = () => 'cut';
  queue.editItem(item!, { isAiArtwork: true });
  // Longer than the pause of 800 ms, so the save has been tried and has failed before the network
  // returns.
  await vi.advanceTimersByTimeAsync(1_000);
  service.trouble = () => undefined;
  for (const tell of phone.networkBack) tell();
  await until(() => fields().is_ai_artwork === true);
  queue.editItem(item!, { watermark: false });
  // This has to be set before the listeners are told: `#syncDraft` reads it when the flush starts,
  // and takes from it both `keepalive` and whether to wait for the list of drafts.
  phone.isInForeground = false;
  for (const tell of phone.paused) tell();
  // Moving the clock by 0 ms only lets the pending promises run. The pause has not passed, so the
  // save can only come from the flush on leaving the app.
  await vi.advanceTimersByTimeAsync(0);
  expect(phone.requests.at(-1)).toMatchObject({ keepalive: true, json: { watermark: false } });
});

test('a choice that is taken back stays so, though the answer to it was lost', async () => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.editItem(item!, { shootingParamsPublic: false });
  await until(() => item!.now.isDraftSaved);
  const { draftId } = item!.now;
  // With 'lost' the service carries out the request but the phone gets no answer. The draft then
  // holds `true` although the phone still counts it as not saved.
  service.trouble = (what) => (what === `POST /api/upload-drafts/${draftId}` ? 'lost' : undefined);
  const isPublicThere = () => service.drafts.get(draftId!)!.fields.shooting_params_public;
  queue.editItem(item!, { shootingParamsPublic: true });
  await until(() => isPublicThere() === true);
  service.trouble = () => undefined;
  // This equals the value of the last confirmed save. Had the edit been skipped as no change, the
  // service would have kept `true`; `schedule` marks the draft as unsaved whatever the value is.
  queue.editItem(item!, { shootingParamsPublic: false });
  await until(() => item!.now.isDraftSaved);
  expect([item!.now.shootingParamsPublic, isPublicThere()]).toEqual([false, false]);
});

// `queue_order` is the index in the queue at the time of the save. Without the first picture the
// other two move from 1 and 2 to 0 and 1, so their drafts must be saved again though nobody edited
// them.
test('when one is removed, the service learns the new places of those behind it', async () => {
  const { queue, service } = await testUploads();
  const items = await addPhotos(queue, 'a.jpg', 'b.jpg', 'c.jpg');
  const orders = () => [...service.drafts.values()].map(({ fields }) => fields.queue_order);
  await until(() => String(orders()) === '0,1,2');
  queue.removeItem(items[0]!);
  await until(() => String(orders()) === '0,1');
});

test('a picture that was cut takes the place of the former one only when the service has it', async () => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  const cut = testPhoto('a.png', 90).blob;
  service.trouble = (what) =>
    what === 'POST /api/upload-drafts' ? { status: 400, json: { ok: false, message: '不行' } } : undefined;
  // `true` only says that the queue has taken the cut picture. Its upload goes on afterwards, and
  // a refusal shows in `stage`.
  expect(await queue.replaceItemImage(item!, cut, 'a.png')).toBe(true);
  await until(() => item!.now.stage === 'failed');
  expect([...service.drafts.values()].map(({ name }) => name)).toEqual(['a.jpg']);
  // An account that is full with the former draft has no room for both.
  service.mostDrafts = 1;
  // The limit is set on both sides, in the service and in the queue's own config. The third
  // argument must be given again, because `prepare` would otherwise turn `toolsOn` off and no
  // choices would be saved.
  queue.batch.prepare(new UploadConfig({ drafts: { max_per_user: 1 } }), testTags, true);
  service.trouble = () => undefined;
  queue.retryItem(item!);
  await until(() => item!.now.stage === 'ready');
  expect([...service.drafts.values()].map(({ name }) => name)).toEqual(['a.png']);
  // Tag 11 was chosen before the cut and is still there after a failed upload and a second try.
  expect([...item!.tags.ids.value]).toEqual([21, 11]);
});

test('the parts of a picture stand in its place, with its settings', async () => {
  const { queue, service } = await testUploads();
  const [, whole] = await addPhotos(queue, 'a.jpg', 'b.jpg', 'c.jpg');
  queue.editItem(whole!, { watermark: false, rotationDegrees: 90 });
  await until(() => whole!.now.isDraftSaved);
  const pieces = [80, 81].map((size) => ({ name: `b${size}.png`, picture: testPhoto('', size).blob }));
  const parts = await queue.replaceWithPieces(whole!, pieces);
  // Three drafts, minus that of the whole picture, plus two parts make 4. With both parts ready, a
  // count of 5 would mean that the whole picture's draft had not been deleted yet.
  await until(() => parts.every(({ now }) => now.stage === 'ready') && service.drafts.size === 4);
  expect(queue.items.value.map(({ now }) => now.source.name)).toEqual([
    'a.jpg',
    'b80.png',
    'b81.png',
    'c.jpg',
  ]);
  // The watermark choice passes to the parts, but the rotation does not: they start at 0 although
  // the whole picture was turned by 90.
  expect(parts.map(({ now }) => [now.watermark, now.rotationDegrees])).toEqual([
    [false, 0],
    [false, 0],
  ]);
  // The whole picture has left the queue, so a second division finds no place to put parts in and
  // gives none.
  expect(await queue.replaceWithPieces(whole!, pieces)).toEqual([]);
});

test('photos go out also when the phone has no room for copies', async () => {
  const { queue, journal, service } = await testUploads();
  journal.fault = 'full';
  await addPhotos(queue, 'a.jpg');
  expect(service.drafts.size).toBe(1);
});

test('a photo of which a part is missing is refused alone', async () => {
  const { queue } = await testUploads({
    // The size tells the two photos apart: 90 is the one that can not be decoded. This error makes
    // a photo refused, whereas the errors of the next test leave it uploadable without a small
    // copy.
    makePreview: async (file) => {
      if (file.size === 90) throw new Error('InvalidStateError: The source image could not be decoded.');
      return file;
    },
  });
  const items = queue.addPickedFiles(
    await queue.keepFiles([testPhoto('half.jpg', 90), testPhoto('whole.jpg', 91)]),
  );
  await until(() => items.every(({ now }) => now.stage !== 'staging'));
  expect(items.map(({ now }) => [now.stage, isRefusedItem(now)])).toEqual([
    ['failed', true],
    ['ready', false],
  ]);
});

test.each([
  ['the code for it could not be loaded', new WorkerNotLoaded(), true],
  ['the phone can not draw it', new Error('out of memory'), false],
])(
  'a photo without a small copy, because %s, is tried again only if that may help',
  async (_, error, isTriedAgain) => {
    let tries = 0;
    const { queue } = await testUploads({
      makePreview: async (file) => {
        // Only the first call fails. A second call would succeed, so a thumbnail that is still
        // missing at the end shows that no second call was made.
        if (tries++ === 0) throw error;
        return file;
      },
    });
    const [item] = await addPhotos(queue, 'a.jpg');
    // The missing small copy does not hold up the upload.
    expect([item!.now.stage, item!.thumbnail.value]).toEqual(['ready', undefined]);
    expect((await queue.thumbnailOf(item!)) !== undefined).toBe(isTriedAgain);
  },
);

test('what the service finds in a photo comes with its draft', async () => {
  const { queue, service } = await testUploads();
  const [other] = await addPhotos(queue, 'a.jpg');
  const place = { place_id: 7, name: '外滩', city_code: 'sh', city_name: '上海' };
  service.found = { ai_detected: true, place_auto: true, place, place_suggestions: [place] };
  // The keys are the root tags. The number 12 and the string '31' are both accepted as ids, and a
  // guess is chosen just like an automatic tag, but is also listed in `guesses`. Tag 99 must not
  // turn up among the chosen ones.
  service.autoTags = {
    roots: {
      1: { tag_id: 12, state: 'auto' },
      3: { tag_id: '31', state: 'guess' },
      2: { tag_id: 99, state: 'auto' },
    },
  };
  const [found] = await addPhotos(queue, 'b.jpg');
  expect(found!.now).toMatchObject({ isAiArtwork: true, placeAutoSet: true, place: { placeId: 7 } });
  expect(queue.messages.notice.value).toBe('检测到 AI 生成标识，已标为 AI 作品');
  // The place was found in the second photo only. The first one gets it as a suggestion, marked as
  // coming from the batch.
  expect(other!.now.placeSuggestions).toMatchObject([{ placeId: 7, isOfBatch: true }]);
  // The recognised tags come with a request of their own, after the draft, so the picture can be
  // ready before they are there.
  await until(() => found!.now.tagSuggestion.guesses.size > 0);
  expect([...found!.tags.ids.value]).toEqual([21, 12, 31]);
});

test('a place that nobody has proposed yet is offered to the photo in which it was found, too', async () => {
  const { queue, service } = await testUploads();
  const [other] = await addPhotos(queue, 'a.jpg');
  const place = { name: '会展中心', is_new: true };
  service.found = { place_auto: true, place, place_suggestions: [{ place_id: 7, name: '外滩' }] };
  const [found] = await addPhotos(queue, 'b.jpg');
  const offered = [found, other].map((item) => item!.now.placeSuggestions.map(({ name }) => name));
  // A new place has no id and is therefore not set, in spite of `place_auto`. It is offered first
  // in its own photo. The other photo gets only the place that was found, not the further
  // suggestion 外滩.
  expect([found!.now.place, offered]).toEqual([undefined, [['会展中心', '外滩'], ['会展中心']]]);
});

test('tags that were cleared before the service has recognised any stay away', async () => {
  const { queue, service } = await testUploads();
  const answer = deferred<undefined>();
  service.autoTags = { roots: { 1: { tag_id: 12, state: 'auto' }, 2: { tag_id: 21, state: 'auto' } } };
  service.trouble = (what) => (what.endsWith('/auto-tags') ? answer.promise : undefined);
  const [item] = await addPhotos(queue, 'a.jpg');
  // Takes tag 21 off again while the recognition is held back. `toggleItemTag` also sets
  // `draftEdited` for the whole picture, and tag 12, which is suggested under another root, is
  // expected to stay away as well.
  queue.tags.toggleItemTag(item!, 21);
  answer.resolve(undefined);
  await until(() => item!.now.tagSuggestion.automatic.size > 0);
  expect([...item!.tags.ids.value]).toEqual([]);
});

test('a work keeps the tags with which it was published, whatever the service recognises later', async () => {
  const { queue, service } = await testUploads();
  const answer = deferred<undefined>();
  service.trouble = (what) => (what.endsWith('/auto-tags') ? answer.promise : undefined);
  service.autoTags = { roots: { 3: { tag_id: 31, state: 'auto' } } };
  // Keeps the published work in 'processing', which leaves time for the recognition to arrive
  // between publishing and 'done'.
  service.storageStatus = { status: 'processing' };
  const [first, item] = await addPhotos(queue, 'a.jpg', 'b.jpg');
  // The second picture gets the tag from the first: nobody has chosen tags on it directly.
  queue.tags.toggleItemTag(first!, 11);
  queue.rotateItem(item!, 90);
  queue.requestSubmit(item!);
  await until(() => item!.now.stage === 'processing');
  answer.resolve(undefined);
  await vi.advanceTimersByTimeAsync(100);
  service.storageStatus = { status: 'ready' };
  await until(() => item!.now.stage === 'done');
  // Tag 31 came too late for the form, and the empty `edits` shows that it was not added to the
  // work afterwards either.
  expect([...service.works.values()].map(({ form, edits }) => [form.tags, edits])).toEqual([['11,21', {}]]);
});

test('a diagram goes with its picture to the service, also when the work is published at once', async () => {
  const { queue, service } = await testUploads();
  const [first, second] = await addPhotos(queue, 'a.jpg', 'b.jpg');
  const lighting = { picture: testPhoto('', 70).blob, fileName: 'lamp.jpg' };
  const sent = (what: string) => service.requests.filter((request) => request === what).length;
  await queue.lighting.setItemLighting(first!, lighting);
  await queue.lighting.setItemLighting(second!, lighting);
  // Both pictures use the same diagram, and the list of diagrams holds it once.
  expect([first!.now.lightingOnDraft, queue.lighting.diagrams.value]).toEqual([true, [lighting]]);

  const path = `POST /api/upload-drafts/${second!.now.draftId}/lighting`;
  service.trouble = (what) =>
    what === path ? { status: 400, json: { ok: false, message: '不行' } } : undefined;
  const other = { picture: testPhoto('', 71).blob, fileName: 'other.jpg' };
  await expect(queue.lighting.setItemLighting(second!, other)).rejects.toThrow();
  // A refused replacement leaves the former diagram in force, on the phone as well as on the
  // draft.
  expect(second!.now).toMatchObject({ lighting, lightingOnDraft: true });

  service.trouble = () => undefined;
  // Not awaited on purpose: publishing is requested while the new diagram is still on its way, and
  // has to cope with that.
  const setting = queue.lighting.setItemLighting(second!, other);
  queue.tags.toggleItemTag(second!, 11);
  expect(queue.requestSubmit(second!)).toEqual([]);
  await setting;
  await until(() => second!.now.stage === 'done');
  expect([...service.works.values()][0]!.form.lighting_from_draft).toBe('1');
  expect(sent(path)).toBeGreaterThan(1);
});

test('cut pictures that are published while their diagrams are on their way: each diagram is sent once', async () => {
  const { queue, service } = await testUploads();
  const items = await addPhotos(queue, 'a.jpg', 'b.jpg', 'c.jpg');
  // One choice is enough for all three, since `toggleItemTag` hands tags of the carried families
  // on to the pictures behind.
  queue.tags.toggleItemTag(items[0]!, 12);
  for (const [index, item] of items.entries()) {
    const lighting = { picture: testPhoto('', 70 + index).blob, fileName: 'lamp.jpg' };
    await queue.lighting.setItemLighting(item, lighting);
  }
  const answer = deferred<undefined>();
  const isDiagram = (what: string) => /^POST .*lighting$/.test(what);
  service.trouble = (what) => (isDiagram(what) ? answer.promise : undefined);
  // Forgets the three uploads made above, so that only diagrams sent for the cut pictures are
  // counted.
  service.requests.length = 0;
  const sent = () => service.requests.filter(isDiagram).length;
  for (const item of items) await queue.replaceItemImage(item, testPhoto('', 60).blob, 'cut.png');
  await until(() => sent() > 0);
  // At least one diagram is under way here and its answer is held back. Publishing must wait for
  // that request instead of sending the diagram a second time, which would give more than 3.
  queue.requestSubmitAll();
  answer.resolve(undefined);
  await until(() => items.every(({ now }) => now.stage === 'done' || now.stage === 'failed'));
  expect([items.map(({ now }) => now.errorMessage), sent()]).toEqual([['', '', ''], 3]);
});

test('a diagram whose removal got no answer is published after all, or is removed the next time', async () => {
  const { queue, service } = await testUploads();
  const [first, second] = await addPhotos(queue, 'a.jpg', 'b.jpg');
  const lighting = { picture: testPhoto('', 70).blob, fileName: 'lamp.jpg' };
  for (const item of [first!, second!]) await queue.lighting.setItemLighting(item, lighting);
  service.trouble = (what) => (/^DELETE .*lighting$/.test(what) ? 'lost' : undefined);
  for (const item of [first!, second!])
    await expect(queue.lighting.clearItemLighting(item)).rejects.toThrow();
  service.trouble = () => undefined;
  const before = service.requests.length;
  // The lost request has deleted the first diagram: another try finds nothing.
  service.trouble = (what) => (what.startsWith('DELETE') ? { status: 404, json: { ok: false } } : undefined);
  // A 404 on deletion counts as success, because the diagram is gone, which is what was wanted.
  await queue.lighting.clearItemLighting(first!);
  queue.tags.toggleItemTag(second!, 11);
  queue.requestSubmit(second!);
  await until(() => second!.now.stage === 'done');
  expect(first!.now.lighting).toBeUndefined();
  // After the lost answer the phone can not know whether the second draft still has its diagram.
  // Publishing therefore sends it again to d2 rather than relying on the draft.
  expect(service.requests.slice(before).filter((what) => what.endsWith('/lighting'))).toEqual([
    'DELETE /api/upload-drafts/d1/lighting',
    'POST /api/upload-drafts/d2/lighting',
  ]);
});

test('a picture is not cut while its diagram, which only the service has, is out of reach', async () => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  // The phone knows that the draft has a diagram but does not hold the picture itself. A cut leads
  // to a new draft, so the diagram must be fetched first or it would be lost with the old one.
  item!.change({ lightingOnDraft: true });
  const { source } = item!.now;
  const cut = () => queue.replaceItemImage(item!, testPhoto('', 60).blob, 'a.png');
  for (const trouble of ['cut', { status: 500, json: {} }] as const) {
    service.trouble = (what) => (/^GET .*lighting$/.test(what) ? trouble : undefined);
    await expect(cut()).rejects.toThrow();
  }
  // A failed fetch, by a broken connection or by status 500, leaves the picture as it was: same
  // source, same diagram on the draft.
  expect(item!.now).toMatchObject({ source, lightingOnDraft: true });
  service.trouble = (what) =>
    /^GET .*lighting$/.test(what) ? { text: 'lamp', type: 'image/png' } : undefined;
  expect(await cut()).toBe(true);
  expect(await item!.now.lighting?.picture.text()).toBe('lamp');
});

test('a photo that is removed while the service says what it has does not go out', async () => {
  const { queue, service } = await testUploads();
  const list = deferred<undefined>();
  service.trouble = (what) => (what === 'GET /api/upload-drafts' ? list.promise : undefined);
  const [item] = queue.addPickedFiles(await queue.keepFiles([testPhoto('a.jpg')]));
  // The queue asks for the existing drafts before it sends a photo. The removal falls exactly
  // between the two requests.
  await until(() => service.requests.includes('GET /api/upload-drafts'));
  queue.removeItem(item!);
  list.resolve(undefined);
  await vi.advanceTimersByTimeAsync(100);
  expect(service.requests).not.toContain('POST /api/upload-drafts');
});

test('a photo that is removed while it is being sent leaves no draft', async () => {
  const { queue, service } = await testUploads();
  const sending = deferred<undefined>();
  service.trouble = (what) => (what === 'POST /api/upload-drafts' ? sending.promise : undefined);
  const [item] = queue.addPickedFiles(await queue.keepFiles([testPhoto('a.jpg')]));
  await until(() => service.requests.includes('POST /api/upload-drafts'));
  // The request can not be called back, and the service creates the draft once it is let through.
  // The queue has to delete that draft although the picture has already left.
  queue.removeItem(item!);
  sending.resolve(undefined);
  await until(() => service.requests.some((what) => what.startsWith('DELETE')));
  expect(service.drafts.size).toBe(0);
});

test('a draft that was damaged before its diagram came is stored anew by the next try, and goes', async () => {
  const { queue, service } = await testUploads();
  const lighting = { picture: testPhoto('', 70).blob, fileName: 'lamp.jpg' };
  service.trouble = (what) =>
    /lighting$/.test(what) ? { status: 409, json: { ok: false, code: 'upload_draft_corrupt' } } : undefined;
  const [item] = queue.addPickedFiles(await queue.keepFiles([testPhoto('a.jpg', 60)]));
  // Set directly on the item while the photo is still being uploaded, so it is the upload that has
  // to send the diagram along.
  item!.change({ lighting });
  await until(() => item!.now.stage === 'failed');
  service.trouble = () => undefined;
  queue.retryItem(item!);
  await until(() => item!.now.stage === 'ready');
  expect(item!.now).toMatchObject({ lighting, lightingOnDraft: true });
  // Only the draft of the second try may remain. The damaged one can disappear a little later than
  // the picture becomes ready, hence the waiting.
  await until(() => String([...service.drafts.keys()]) === item!.now.draftId);
});

test('a damaged diagram does not make its photo one that can not be uploaded', async () => {
  const { queue, service } = await testUploads();
  const refusal = { status: 400, json: { ok: false, code: 'file_damaged', message: '已损坏' } };
  service.trouble = (what) => (what.endsWith('/lighting') ? refusal : undefined);
  const [item] = queue.addPickedFiles(await queue.keepFiles([testPhoto('a.jpg', 60)]));
  item!.change({ lighting: { picture: testPhoto('', 70).blob, fileName: 'lamp.jpg' } });
  await until(() => item!.now.stage === 'failed');
  // The code `file_damaged` would speak against the photo if it came for the photo itself. Here it
  // answers the diagram's request, so the picture fails without being marked as refused.
  expect(isRefusedItem(item!.now)).toBe(false);
});

test('a diagram that was on its way while the picture was cut goes to the new draft', async () => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  const lighting = { picture: testPhoto('', 70).blob, fileName: 'lamp.jpg' };
  const { promise, resolve } = deferred<undefined>();
  // Only the diagram request of the first draft is held back; the one for d2 passes. When the old
  // answer finally comes, it must not be taken as proof that the new draft has the diagram.
  service.trouble = (what) => (what === 'POST /api/upload-drafts/d1/lighting' ? promise : undefined);
  const setting = queue.lighting.setItemLighting(item!, lighting);
  expect(await queue.replaceItemImage(item!, testPhoto('', 60).blob, 'a.png')).toBe(true);
  resolve(undefined);
  await setting;
  await until(() => item!.now.stage === 'ready');
  expect(item!.now).toMatchObject({ draftId: 'd2', lighting, lightingOnDraft: true });
  expect(service.requests).toContain('POST /api/upload-drafts/d2/lighting');
});

test('without a network the user hears at once that a lighting diagram was not stored', async () => {
  const { queue, service, phone } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  phone.isOnline = false;
  service.trouble = () => 'cut';
  const lighting = { picture: testPhoto('', 70).blob, fileName: 'lamp.jpg' };
  // Unlike the choices in a draft, which are saved later when the network is back, a diagram fails
  // at once and is taken off the picture again.
  await expect(queue.lighting.setItemLighting(item!, lighting)).rejects.toThrow();
  expect(item!.now.lighting).toBeUndefined();
});

test('a picture that is turned and published at once goes out without its former pose', async () => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  queue.editItem(item!, { pose: { pose_summary: '站立' } });
  await until(() => item!.now.isDraftSaved);
  let pose: unknown;
  service.trouble = (what) => {
    // Read at the moment of publishing, since that is the state of the draft from which the work
    // is made.
    if (what === 'POST /api/upload') pose = service.drafts.get(item!.now.draftId!)!.fields.pose;
    return undefined;
  };
  queue.rotateItem(item!, 90);
  // The pause of 800 ms has not passed, and from now on `#isSavable` turns ordinary saves away.
  // Publishing itself has to bring the draft up to date, or the saved pose would still be there.
  queue.requestSubmit(item!);
  await until(() => item!.now.stage === 'done');
  expect(pose).toBeNull();
});

test('a pose chosen while the one before it is being saved is that of the work', async () => {
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  await until(() => item!.now.isDraftSaved);
  const answer = deferred<undefined>();
  let saves = 0;
  let pose: unknown;
  service.trouble = (what) => {
    // The counter rises only for saves of this draft, and just the first one is held back. The
    // wait for `isDraftSaved` above ensures that this is the save of the first pose.
    if (what === 'POST /api/upload-drafts/d1' && ++saves === 1) return answer.promise;
    if (what === 'POST /api/upload') pose = service.drafts.get('d1')!.fields.pose;
    return undefined;
  };
  queue.editItem(item!, { pose: { pose_summary: '站立' } });
  await until(() => saves === 1);
  // This edit is a new object, so the end of the first save does not mark the draft as saved, and
  // the second pose is not mistaken for one that the service has.
  queue.editItem(item!, { pose: { pose_summary: '坐着' } });
  queue.requestSubmit(item!);
  answer.resolve(undefined);
  await until(() => item!.now.stage === 'done');
  expect(pose).toEqual({ pose_summary: '坐着' });
});

test('without room for copies a collage stays until the service has all its parts', async () => {
  const { queue, journal, service } = await testUploads();
  journal.fault = 'full';
  const [whole] = await addPhotos(queue, 'a.jpg');
  const pieces = [80, 81].map((size) => ({ name: `a${size}.png`, picture: testPhoto('', size).blob }));
  const names = () => [...service.drafts.values()].map(({ name }) => name).join(' ');
  let arrived = 0;
  // The first part is stored and each later attempt is refused, until `trouble` is reset.
  service.trouble = (what) =>
    what === 'POST /api/upload-drafts' && ++arrived > 1 ? { status: 400, json: { ok: false } } : undefined;
  const parts = await queue.replaceWithPieces(whole!, pieces);
  await until(() => parts.every(({ now }) => now.stage !== 'staging'));
  // Leaves ample time for a deletion that would come too early. With no copies on the phone, the
  // draft of the whole picture is the only place where the missing part can still be found.
  await vi.advanceTimersByTimeAsync(5_000);
  expect(names()).toBe('a.jpg a80.png');
  service.trouble = () => undefined;
  queue.retryItem(parts[1]!);
  // Once the second part is stored too, the draft of the whole picture goes and just the two parts
  // remain.
  await until(() => names() === 'a80.png a81.png');
});
