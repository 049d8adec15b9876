import { beforeEach, expect, test, vi } from 'vitest';
import type { OpenJournal } from '../../platform/journal.ts';
import { deferred, TestJournal } from '../../platform/test-dependencies.ts';
import { readDraftsSummary } from '../upload-draft.ts';
import { addPhotos, testPhoto, testUploads, until } from './test-uploads.ts';
import type { UploadQueueItem } from './upload-item.ts';
import type { UploadQueue } from './upload-queue.ts';

// Only timeouts are faked. `setImmediate` and promises stay real, so the loops of turns below let
// pending journal writes through without moving the clock, while pauses and retries that rest on
// timeouts wait until the clock is moved.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));

type Run = Awaited<ReturnType<typeof testUploads>>;

/** The app is killed: it gets no more replies. The next run finds the same phone and service. */
async function restart({ journal, phone, service, queue }: Run, isPrepared = true): Promise<Run> {
  // A promise that never settles, not a rejection: after a failure the old queue could still react
  // and change the journal. Requests that have already begun went through the former function, so
  // the service can still finish them after the restart; `closeWhileStoring` depends on this.
  phone.service = () => new Promise(() => {});
  journal.forgetWindow();
  queue.dispose();
  // Journal and service are handed on, the phone is not: the new run gets a fresh one, without the
  // function above that never replies.
  return testUploads({ journal, service, isPrepared });
}

async function resume({ queue, service }: Run) {
  const items = [...service.drafts].map(([draft_id, { name, size, fields }]) => ({
    draft_id,
    name,
    size_bytes: size,
    ...fields,
  }));
  const { uploads } = await queue.left.pendingDrafts(readDraftsSummary({ items }));
  const resumed = queue.addFromDrafts(uploads);
  // A failed item ends the wait too, so a test that needs the photo stored has to check that
  // itself. With nothing resumed, `every` is true at once and the result is an empty list.
  await until(() => resumed.every(({ now }) => now.stage !== 'staging'));
  return resumed;
}

const keys = 'GET /api/upload-idempotency';
/**
 * A list without any drafts: whatever `pendingDrafts` returns for it can't come from the list,
 * only from what the phone has kept.
 */
const nothing = { entries: [], unavailableCount: 0 };

const namesOf = (items: UploadQueue['items']['value']) => items.map(({ now }) => now.source.name);

test('photos, edits and order of a moment before the end are there after the restart', async () => {
  const run = await testUploads();
  const [first] = await addPhotos(run.queue, 'a.jpg', 'b.jpg');
  await until(() => first!.now.isDraftSaved);
  const stuck = deferred<undefined>();
  // Holds back only the request that creates a draft. The path of a save goes on with the id of
  // the draft, so edits to a.jpg still reach the service.
  run.service.trouble = (what) => (what === 'POST /api/upload-drafts' ? stuck.promise : undefined);
  run.queue.addPickedFiles(await run.queue.keepFiles([testPhoto('c.jpg')]));
  // Kept, but never added to the queue: the copy in the journal alone has to be enough to bring
  // d.jpg back as the fourth photo.
  await run.queue.keepFiles([testPhoto('d.jpg')]);
  run.queue.tags.toggleItemTag(first!, 12);
  run.queue.rotateItem(first!, 90);
  run.queue.editItem(first!, { shootingParamsPublic: false, watermark: false });

  // A single turn of the event loop is all that the edits get before the end. Writing them down
  // may therefore not wait for a timeout.
  await new Promise((resolve) => setImmediate(resolve));
  const next = await restart(run);
  next.service.trouble = () => undefined;
  const items = await resume(next);
  expect(namesOf(items)).toEqual(['a.jpg', 'b.jpg', 'c.jpg', 'd.jpg']);
  // Tag 21 is never toggled here: the item has it from the start, and the toggled 12 comes after
  // it.
  expect([...items[0]!.tags.ids.value]).toEqual([21, 12]);
  expect(items[0]!.now).toMatchObject({
    shootingParamsPublic: false,
    watermark: false,
    rotationDegrees: 90,
  });
  await until(() => next.service.drafts.get(items[0]!.now.draftId!)?.fields.rotation_degrees === 90);
  // Four photos, four drafts. c.jpg, whose request hung until the end, and d.jpg, which was never
  // sent, are stored by the second run, while a.jpg and b.jpg are not stored a second time.
  expect(next.service.drafts.size).toBe(4);
});

test('photos come back in the order in which they stood here, of which the service had not heard', async () => {
  const run = await testUploads();
  const items = await addPhotos(run.queue, 'a.jpg', 'b.jpg');
  await until(() => items.every(({ now }) => now.isDraftSaved));
  // Matches a save such as "POST /api/upload-drafts/d2", but not "POST /api/upload-drafts", which
  // creates a draft. So c.jpg can be stored while news about existing drafts gets cut off, and
  // only the journal knows the order.
  run.service.trouble = (what) => (/^POST .*drafts\/d/.test(what) ? 'cut' : undefined);
  run.queue.removeItem(items[0]!);
  await addPhotos(run.queue, 'c.jpg');
  const next = await restart(run);
  expect(namesOf(await resume(next))).toEqual(['b.jpg', 'c.jpg']);
});

test('the last of many changes is written down with the next write, and waits for no others', async () => {
  const run = await testUploads();
  const items = await addPhotos(run.queue, 'a.jpg', 'b.jpg', 'c.jpg');
  await until(() => items.every(({ now }) => now.isDraftSaved));
  run.phone.service = () => new Promise(() => {});
  // Three rounds over three pictures and one rotation make ten changes, but only two more writes
  // get through. The expected result needs the newest state of all three pictures within those
  // two, so one write per change, or per picture, would not do.
  run.journal.writesLeft = 2;
  for (const watermark of [false, true, false]) {
    for (const item of items) run.queue.editItem(item, { watermark });
  }
  run.queue.rotateItem(items[2]!, 90);
  for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => setImmediate(resolve));
  const resumed = await resume(await restart(run));
  const described = resumed.map(({ now }) => [now.watermark, now.rotationDegrees]);
  expect(described).toEqual([
    [false, 0],
    [false, 0],
    [false, 90],
  ]);
});

test('a choice made while the one before it is being saved outlives the app', async () => {
  const run = await testUploads();
  const { queue, service } = run;
  const [item] = await addPhotos(queue, 'a.jpg');
  await until(() => item!.now.isDraftSaved);
  const save = `POST /api/upload-drafts/${item!.now.draftId}`;
  // One reply for each of two saves. The first is given after the rotation has been chosen, the
  // second never, so when the app ends the service has confirmed the watermark only, and the
  // rotation has to come from the journal.
  const answers = [deferred<undefined>(), deferred<undefined>()];
  let saves = 0;
  service.trouble = (what) => (what === save ? answers[saves++]!.promise : undefined);
  queue.editItem(item!, { watermark: false });
  await until(() => saves === 1);
  queue.rotateItem(item!, 90);
  answers[0]!.resolve(undefined);
  await until(() => saves === 2);
  const next = await restart(run);
  service.trouble = () => undefined;
  const [resumed] = await resume(next);
  expect(resumed!.now).toMatchObject({ watermark: false, rotationDegrees: 90 });
  // The choice is saved at the service without another edit.
  await until(() => service.drafts.get(resumed!.now.draftId!)!.fields.rotation_degrees === 90);
});

// In the first case the app ends before it knows of its draft, in the second before it knows of
// its work. Either way the service has already done its part, and repeating it blindly would leave
// a second draft or a second work.
test.each(['POST /api/upload-drafts', 'POST /api/upload'])(
  'closed while %s was being answered: one work of each photo',
  async (what) => {
    const run = await testUploads();
    const { service } = run;
    const arrived = { times: 0 };
    const answer = service.answer;
    // The service carries the request out, but its reply never comes.
    run.phone.service = async (request) => {
      const reply = await answer(request);
      // The comparison is exact, so only the request under test loses its reply. It is made after
      // `answer` has run: by then the draft or the work exists.
      if (`${request.method} ${request.url.pathname}` !== what) return reply;
      arrived.times++;
      return new Promise(() => {});
    };
    const items = run.queue.addPickedFiles(await run.queue.keepFiles([testPhoto('a.jpg')]));
    run.queue.tags.toggleItemTag(items[0]!, 11);
    run.queue.requestSubmitAll();
    await until(() => arrived.times === 1);

    const next = await restart(run);
    await resume(next);
    next.queue.requestSubmitAll();
    await until(() => service.works.size === 1 && service.drafts.size === 0);
    await until(() => next.queue.items.value.every(({ now }) => now.stage === 'done'));
    // The form lists 11 before 21, although 11 was toggled after 21 was there. The tag had been
    // chosen in the first run, so it must have come through the restart.
    expect([...service.works.values()][0]!.form.tags).toBe('11,21');
  },
);

test('closed while a trimmed picture was being answered: it is there once, as it was described', async () => {
  const run = await testUploads();
  const { queue, service } = run;
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 12);
  queue.rotateItem(item!, 90);
  await until(() => item!.now.isDraftSaved);
  const answer = service.answer;
  // Every POST is carried out and then left without a reply, while reading still works. The first
  // run therefore never learns the id of the draft that it makes for the trimmed picture.
  run.phone.service = async (request) => {
    const reply = await answer(request);
    return request.method === 'POST' ? new Promise(() => {}) : reply;
  };
  await queue.replaceItemImage(item!, testPhoto('a.png', 90).blob, 'a.png');
  // The replacement resolves before the new file is stored, so its arrival has to be awaited. Two
  // drafts is the state in between: the one of the former picture and the new one, of which the
  // app has not heard.
  await until(() => service.drafts.size === 2);

  const next = await restart(run);
  const [resumed, ...others] = await resume(next);
  expect(others).toEqual([]);
  expect([...resumed!.tags.ids.value]).toEqual([21, 12]);
  expect(resumed!.now).toMatchObject({ rotationDegrees: 90, source: { name: 'a.png' } });
  // The next run has to recognise the second draft as its own and remove the former one. If it
  // stored the picture once more instead, the count would not come down to one.
  await until(() => service.drafts.size === 1);
});

test('a photo whose answer was lost is not offered beside itself while that is still unclear', async () => {
  const run = await testUploads();
  run.service.trouble = (what) => {
    // The handler replaces itself while it runs. This first POST still returns "lost", so the
    // service stores the photo and the reply goes missing; every request after it is cut off
    // before the app can find out what happened.
    if (what === 'POST /api/upload-drafts') run.service.trouble = () => 'cut';
    return what === 'POST /api/upload-drafts' ? 'lost' : undefined;
  };
  run.queue.addPickedFiles(await run.queue.keepFiles([testPhoto('a.jpg')]));
  await until(() => run.service.drafts.size === 1);
  const next = await restart(run);
  next.service.trouble = () => 'cut';
  // The photo is in the journal and also among the drafts, and with all requests cut off nobody
  // can say whether these are the same. Offering nothing for now is better than offering it twice.
  expect(await resume(next)).toEqual([]);
  next.service.trouble = () => undefined;
  expect(namesOf(await resume(next))).toEqual(['a.jpg']);
});

/** The app is closed while the service is still storing a photo. */
async function closeWhileStoring(run: Run) {
  // Holds the service in the middle of its work. The request goes on only when `store` resolves
  // this promise, which a test can do long after the next run has begun.
  const isStored = deferred<undefined>();
  run.service.trouble = (what) => (what === 'POST /api/upload-drafts' ? isStored.promise : undefined);
  run.queue.addPickedFiles(await run.queue.keepFiles([testPhoto('a.jpg')]));
  // The request has to be at the service before the restart. `restart` swaps the function that
  // sends, and a request made after that would never arrive, so there would be no late draft.
  await until(() => run.service.requests.includes('POST /api/upload-drafts'));
  const next = await restart(run);
  next.service.trouble = () => undefined;
  // `drafts` is the number to wait for once the held request has gone through. It includes what
  // the next run has stored by then, so the caller has to count that in.
  const store = async (drafts: number) => {
    isStored.resolve(undefined);
    await until(() => run.service.drafts.size === drafts);
  };
  return { next, store };
}

test.each([
  ['taken up', 1],
  ['thrown away', 0],
])(
  'a photo that arrives only after the next start is offered once; %s, it leaves %i drafts',
  async (_, drafts) => {
    const { next, store } = await closeWhileStoring(await testUploads());
    const { left } = next.queue;
    await next.queue.followFormerUploads();
    // The next run has not taken anything up yet, so the late draft is the only one. It must be
    // matched with the photo in the journal: two uploads offered here would mean that it was not.
    await store(1);
    const { uploads } = await left.pendingDrafts(await left.listDrafts());
    expect(uploads).toHaveLength(1);
    if (drafts > 0) next.queue.addFromDrafts(uploads);
    else await left.discardDrafts(uploads);
    // After throwing away, the queue is empty and this is true at once. The count of drafts below
    // is then what shows that the late one was deleted.
    await until(() => next.queue.items.value.every(({ now }) => now.isDraftSaved));
    await until(() => next.service.drafts.size === drafts);
  },
);

test('a photo that arrives once more after it was published does not come back', async () => {
  const { next, store } = await closeWhileStoring(await testUploads());
  const { queue, service } = next;
  const [item] = await resume(next);
  queue.tags.toggleItemTag(item!, 11);
  service.storageStatus = { status: 'processing' };
  queue.requestSubmitAll();
  await until(() => item!.now.stage === 'processing');
  // The draft that the second run had stored went with the publishing, so the one draft counted
  // here is the late copy from the first run.
  await store(1);
  // Neither the work in progress nor its late copy may be offered. The copy is removed instead,
  // and the number of works stays at one.
  expect(await resume(await restart(next))).toEqual([]);
  await until(() => service.drafts.size === 0);
  expect(service.works.size).toBe(1);
});

test('a photo that the service is publishing at the restart is not cut into a second work', async () => {
  const run = await testUploads();
  const { queue, service } = run;
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  // Keeps the publishing open: the service has received the request, but the work comes about only
  // with `finishLate` below.
  service.isLateDue = () => false;
  service.trouble = (what) => (what === 'POST /api/upload' ? 'late' : undefined);
  queue.requestSubmitAll();
  await until(() => service.requests.includes('POST /api/upload'));
  const next = await restart(run);
  service.trouble = () => undefined;
  const [offered] = await resume(next);
  const { blob } = testPhoto('', 90);
  // The rejection comes from `failIfPublished`: the journal brought back that the picture was
  // sent, and the service knows its key although there is no work yet. A cut picture gets a new
  // key, under which it could be published beside the first. Had `isReplaceable` refused, the
  // result would be false and not an error.
  await expect(next.queue.replaceItemImage(offered!, blob, 'a1.png')).rejects.toThrow('不能再修改');
  await service.finishLate();
  next.queue.requestSubmitAll();
  await until(() => offered!.now.stage === 'done');
  expect([...service.works.values()].map(({ name }) => name)).toEqual(['a.jpg']);
});

// The same draft appears 5 or 11 minutes after the work, and only the time decides what it is. The
// limit must lie somewhere between the two.
test.each([
  ['soon after it was published counts as a late copy of it', 5, []],
  ['later was sent once more on purpose', 11, ['a.jpg']],
])('the draft of a photo that comes %s', async (_, minutes, offered) => {
  const run = await testUploads();
  const { queue, service } = run;
  await queue.left.listDrafts();
  let sent = 0;
  // `sent++ === 0` is true for the first request only: that one is cut off, and the next try
  // stores the photo. Two tries for one photo are what makes a late copy possible at all.
  service.trouble = (what) => (what === 'POST /api/upload-drafts' && sent++ === 0 ? 'cut' : undefined);
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  const { name, size } = service.drafts.get(item!.now.draftId!)!;
  queue.requestSubmitAll();
  await until(() => item!.now.stage === 'done');
  const next = await restart(run);
  next.phone.advance(minutes * 60_000);
  await next.queue.followFormerUploads();
  // Same owner, name and size as the published photo, and not described yet, just as a copy from
  // the earlier try would look.
  service.drafts.set('again', { owner: 'Bearer access-first', name, size, fields: {} });
  const { left } = next.queue;
  const { uploads } = await left.pendingDrafts(await left.listDrafts());
  expect(namesOf(next.queue.addFromDrafts(uploads))).toEqual(offered);
  // A draft that counts as a late copy is not only kept from the user but also deleted: none is
  // left after 5 minutes, one after 11.
  await until(() => service.drafts.size === offered.length);
});

test('a photo that was published elsewhere is not offered from an older list', async () => {
  const run = await testUploads();
  await addPhotos(run.queue, 'a.jpg');
  const { left } = (await restart(run)).queue;
  const listed = await left.listDrafts();
  // The draft goes after the list was made. `pendingDrafts` may not trust the list alone, or it
  // would offer a photo that can no longer be published from here.
  run.service.drafts.clear();
  expect((await left.pendingDrafts(listed)).uploads).toEqual([]);
});

test('a photo of which the service has no time to say whether it was published is not offered meanwhile', async () => {
  const run = await testUploads();
  const [item] = await addPhotos(run.queue, 'a.jpg');
  run.queue.tags.toggleItemTag(item!, 11);
  // The work is made, but its reply is lost and the question about its key is cut off too. The
  // item can only fail, without knowing that it was published.
  run.service.trouble = (what) => (what === 'POST /api/upload' ? 'lost' : what === keys ? 'cut' : undefined);
  run.queue.requestSubmitAll();
  await until(() => item!.now.stage === 'failed');
  const next = await restart(run);
  const busy = { status: 429, json: { ok: false, message: '太快了' } };
  next.service.trouble = (what) => (what === keys ? busy : undefined);
  expect(await resume(next)).toEqual([]);
  next.service.trouble = () => undefined;
  // Still nothing, but now for a clear reason: the service can say that the work exists. Until
  // then the journal has to keep its entry, and only now may it be emptied.
  expect(await resume(next)).toEqual([]);
  await until(() => next.journal.entries.size === 0);
  expect(next.service.works.size).toBe(1);
});

// Each row gives the reply to the request for the file, the names offered and the count of
// unavailable drafts. With 409 the phone's copy is offered and the count falls from 1 to 0, since
// both stand for one photo. With 404 and 429 nothing is offered and the 1 stays.
test.each([
  ['can not be read by the service any more: it is stored anew, and counted once', 409, ['a.jpg'], 0],
  ['was published from another phone: it stays so', 404, [], 1],
  ['is told about when the service has time: it waits till then', 429, [], 1],
])('a draft that is no longer listed %s', async (_, status, offered, unavailable) => {
  const run = await testUploads();
  await addPhotos(run.queue, 'a.jpg');
  run.service.drafts.clear();
  const next = await restart(run);
  const refusal = { status, json: { ok: false, code: 'refused', message: '不行' } };
  next.service.trouble = (what) => {
    if (what === 'GET /api/upload-drafts') return { json: { ok: true, items: [], unavailable_count: 1 } };
    return what.endsWith('/file') ? refusal : undefined;
  };
  const { left } = next.queue;
  const pending = await left.pendingDrafts(await left.listDrafts());
  expect([pending.uploads.length, pending.unavailableCount]).toEqual([offered.length, unavailable]);
  expect(namesOf(await resume(next))).toEqual(offered);
});

test('a work that turns out not to be storable after the restart comes back with its photo', async () => {
  const run = await testUploads();
  const [item] = await addPhotos(run.queue, 'a.jpg');
  run.queue.tags.toggleItemTag(item!, 11);
  run.service.storageStatus = { status: 'processing' };
  run.queue.requestSubmitAll();
  await until(() => item!.now.stage === 'processing');
  const next = await restart(run, false);
  next.service.storageStatus = { status: 'failed' };
  await next.queue.followFormerUploads();
  // Nothing is resumed here: the item has to come back into the queue by itself when the service
  // reports the failure. It can then be retried like any other.
  await until(() => next.queue.items.value.length === 1);
  next.service.storageStatus = { status: 'ready' };
  next.queue.retryItem(next.queue.items.value[0]!);
  await until(() => next.queue.items.value[0]!.now.stage === 'done');
});

test('a photo that only the service had is kept before it is published, however often that takes', async () => {
  const { queue, service } = await testUploads();
  await addPhotos(queue, 'a.jpg');
  // Only the service is handed on. This run has a new journal, as on another phone, so the only
  // copy of the photo is the one at the service.
  const run = await testUploads({ service });
  const [item] = await resume(run);
  run.queue.tags.toggleItemTag(item!, 11);
  let left = 2;
  // `left` goes down only for file requests, as the first half of the condition is checked before
  // it. Two of them are cut off and the third succeeds.
  service.trouble = (what) => (what.endsWith('/file') && left-- > 0 ? 'cut' : undefined);
  service.storageStatus = { status: 'failed' };
  run.queue.requestSubmitAll();
  // Publishing has deleted the draft, and then storing the work fails. The retry below can succeed
  // only because the file was copied to the phone before it was sent.
  await until(() => item!.now.errorCode === 'processing_failed');
  service.storageStatus = { status: 'ready' };
  run.queue.retryItem(item!);
  await until(() => item!.now.stage === 'done');
});

test('a work that was being stored is followed to its end, and stays as it is', async () => {
  const run = await testUploads();
  const [item] = await addPhotos(run.queue, 'a.jpg');
  run.queue.tags.toggleItemTag(item!, 11);
  run.service.storageStatus = { status: 'processing' };
  run.queue.requestSubmitAll();
  await until(() => item!.now.stage === 'processing');
  const next = await restart(run, false);
  next.service.storageStatus = { status: 'ready' };
  await next.queue.followFormerUploads();
  await until(() => next.journal.entries.size === 0);
  // No edits have reached the work: following it to its end must not send its description again.
  expect([...next.service.works.values()].map(({ edits }) => edits)).toEqual([{}]);
});

test.each([
  ['a place that was removed', false],
  ['also by an earlier version of the app, which kept no mark of it', true],
])('%s stays so when the photo has to be stored anew', async (_, isFormer) => {
  const run = await testUploads();
  run.service.found = { place_auto: true, place: { place_id: 7, name: '外滩' } };
  const [item] = await addPhotos(run.queue, 'a.jpg');
  expect(item!.now.place?.placeId).toBe(7);
  // For the former version `placeSetByHand` is false, so only the missing place itself tells that
  // it was removed.
  run.queue.editItem(item!, { place: undefined, placeSetByHand: !isFormer });
  await until(() => item!.now.isDraftSaved);
  run.service.trouble = (what) => {
    if (what === 'GET /api/upload-drafts') return { json: { ok: true, items: [], unavailable_count: 1 } };
    return what.endsWith('/file') ? { status: 409, json: { ok: false } } : undefined;
  };
  const [resumed] = await resume(await restart(run));
  // The id d2 shows that the photo was stored anew. The service then finds the same place again,
  // and its suggestion must not undo the removal.
  expect(resumed!.now).toMatchObject({ draftId: 'd2', place: undefined });
});

test('a place that was removed stays so when the answer to the new draft came too late', async () => {
  const run = await testUploads();
  const { queue, service } = run;
  service.found = { place_auto: true, place: { place_id: 7, name: '外滩' } };
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.editItem(item!, { place: undefined, placeSetByHand: true });
  run.phone.service = async (request) => {
    const reply = await service.answer(request);
    return request.method === 'POST' ? new Promise(() => {}) : reply;
  };
  await queue.replaceItemImage(item!, testPhoto('a.png', 90).blob, 'a.png');
  await until(() => service.drafts.size === 2);
  const [resumed] = await resume(await restart(run));
  expect(resumed!.now).toMatchObject({ draftId: 'd2', place: undefined });
});

test.each([
  ['its deletion did not arrive', 'DELETE'],
  ['there was no network', ''],
])('a removed picture stays removed, though %s', async (_, lost) => {
  const run = await testUploads();
  const [first] = await addPhotos(run.queue, 'a.jpg', 'b.jpg');
  // Empties the log in place, so that the wait below sees only requests made from the removal on.
  run.service.requests.length = 0;
  const cut = (start: string) => (what: string) => (what.startsWith(start) ? 'cut' : undefined);
  run.service.trouble = cut(lost);
  run.queue.removeItem(first!);
  await until(() => run.service.requests.some((what) => what.startsWith(lost)));
  const next = await restart(run);
  // Deleting fails in the second run as well. The removal must stay in the journal until it has
  // worked, so that the third run can complete it.
  next.service.trouble = cut('DELETE');
  expect(namesOf(await resume(next))).toEqual(['b.jpg']);
  next.service.trouble = () => undefined;
  await restart(next).then(resume);
  await until(() => run.service.drafts.size === 1);
});

test.each([
  ['with all files readable', [], 'c.jpg'],
  ['with an unreadable one', ['d2'], 'b.jpg c.jpg'],
])(
  'throwing away what was left here spares what another phone has stored since, %s',
  async (_, broken, left) => {
    const run = await testUploads();
    await addPhotos(run.queue, 'a.jpg', 'b.jpg');
    const { queue, service } = await restart(run);
    for (const id of broken) service.unreadable.add(id);
    const { uploads: offered } = await queue.left.pendingDrafts(await queue.left.listDrafts());
    // Stored after the offer was put together, as if from another phone. Only what was offered may
    // be thrown away, not whatever the service holds by then.
    service.drafts.set('d3', { ...service.drafts.get('d1')!, name: 'c.jpg' });
    await queue.left.discardDrafts(offered);
    expect([...service.drafts.values()].map(({ name }) => name).join(' ')).toBe(left);
  },
);

test('after signing out nothing goes out for the next user, and the batch waits for its owner', async () => {
  const run = await testUploads();
  const { queue, service, signIn } = run;
  const gate = deferred<undefined>();
  service.trouble = (what) => (what === 'POST /api/upload-drafts' ? gate.promise : undefined);
  const items = queue.addPickedFiles(
    await queue.keepFiles(['a', 'b', 'c', 'd', 'e'].map((name) => testPhoto(`${name}.jpg`))),
  );
  // Five photos, but four requests at a time: four are on their way when the user changes, and the
  // fifth is still waiting. It must not go out under the session of the next user.
  await until(() => service.requests.filter((what) => what === 'POST /api/upload-drafts').length === 4);
  await signIn('second');
  queue.resetAll();
  service.requests.length = 0;
  service.trouble = () => undefined;
  gate.resolve(undefined);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([...service.drafts.values()].filter(({ owner }) => owner.includes('second'))).toEqual([]);
  expect(service.requests).toEqual([]);
  expect(await queue.left.pendingDrafts(nothing)).toEqual({ uploads: [], unavailableCount: 0 });
  expect(items[0]!.now.stage).toBe('staging');

  await signIn('first');
  queue.resetAll();
  const again = await resume({ ...run, queue });
  expect(namesOf(again)).toEqual(['a.jpg', 'b.jpg', 'c.jpg', 'd.jpg', 'e.jpg']);
  // The four held requests were still carried out for their owner. They have to be recognised, so
  // that only the fifth photo is sent now and the drafts don't double.
  expect(service.drafts.size).toBe(5);
});

test('what was changed right before signing out is there for its owner, however slow the phone is', async () => {
  const journal = new TestJournal();
  const open = journal.open.bind(journal);
  let pauseMs = 0;
  journal.open = async (...options) => {
    const store = await open(...options);
    // Slows down only `replace`. `pauseMs` is read at each call, so the setup runs at full speed
    // and the pause begins where the test sets it.
    const replace: OpenJournal['replace'] = async (...change) => {
      if (pauseMs) await new Promise((resolve) => setTimeout(resolve, pauseMs));
      await store?.replace(...change);
    };
    return store && { ...store, replace };
  };
  const run = await testUploads({ journal });
  const [item] = await addPhotos(run.queue, 'a.jpg');
  await until(() => item!.now.isDraftSaved);
  pauseMs = 500;
  run.queue.editItem(item!, { watermark: false });
  // A write begun by the first edit ends after 500 ms at the earliest. The second edit comes at
  // 100 ms and the sign-in at 200 ms, so the later choice has to be written for its owner although
  // the user has changed meanwhile.
  await vi.advanceTimersByTimeAsync(100);
  run.queue.editItem(item!, { originalArchive: true });
  await vi.advanceTimersByTimeAsync(100);
  await run.signIn('second');
  await vi.advanceTimersByTimeAsync(500);
  run.queue.resetAll();
  await vi.advanceTimersByTimeAsync(1_000);
  await run.signIn('first');
  run.queue.resetAll();
  const [again] = await resume(run);
  expect(again!.now).toMatchObject({ watermark: false, originalArchive: true });
});

test('what is taken up in a window that had lost the uploads is not offered beside itself', async () => {
  const before = await testUploads();
  await addPhotos(before.queue, 'a.jpg');
  const { queue, journal, service } = await restart(before);
  const { uploads } = await queue.left.pendingDrafts(await queue.left.listDrafts());
  // Opens the same journal while the run above is still alive, so two windows compete for it.
  // Taking up the uploads in the first one must not leave them on offer there.
  const other = await testUploads({ journal, service });
  await other.queue.left.hasUnfinishedUploads();
  queue.addFromDrafts(uploads);
  const again = await queue.left.pendingDrafts(await queue.left.listDrafts());
  expect([namesOf(queue.items.value), again.uploads.length]).toEqual([['a.jpg'], 0]);
});

test('a session that the service ends while pictures are stored is told, and the batch waits for its owner', async () => {
  const run = await testUploads();
  const { queue, service, signIn } = run;
  const ended = { ok: false, code: 'session_revoked', message: '请重新登录' };
  service.trouble = () => ({ status: 401, json: ended });
  const [first, ...later] = await queue.keepFiles(['a.jpg', 'b.jpg'].map((name) => testPhoto(name)));
  queue.addPickedFiles([first!]);
  await until(() => queue.messages.gateError.value?.message === ended.message);
  // The sign-in page replaces the upload page, which still had photos to add.
  queue.resetAll();
  // b.jpg was kept but never added. Dropping it comes after the session has ended, and may not
  // remove the copy that its owner gets back below.
  queue.dropFiles(later);
  await vi.advanceTimersByTimeAsync(100);

  service.trouble = () => undefined;
  await signIn('first');
  queue.resetAll();
  expect(queue.messages.gateError.value).toBeUndefined();
  expect(namesOf(await resume({ ...run, queue }))).toEqual(['a.jpg', 'b.jpg']);
});

test('the window that is used takes the uploads over; the other one stops and says so', async () => {
  const first = await testUploads();
  const [item] = await addPhotos(first.queue, 'a.jpg');
  first.queue.tags.toggleItemTag(item!, 11);
  const second = await testUploads({ journal: first.journal, service: first.service });
  // Looking after former uploads is not yet a reason to take over: the first window goes on. Only
  // taking them up in `resume` makes it stop and empty its list.
  await second.queue.followFormerUploads();
  expect(first.queue.messages.isElsewhere.value).toBe(false);
  expect(namesOf(await resume(second))).toEqual(['a.jpg']);
  expect([first.queue.messages.isElsewhere.value, first.queue.items.value]).toEqual([true, []]);
  // The message doesn't stay for the next user.
  first.queue.resetAll();
  expect(first.queue.messages.isElsewhere.value).toBe(false);
});

test('photos go out also when what the phone kept can no longer be read', async () => {
  const journal = new TestJournal();
  const open = journal.open.bind(journal);
  journal.open = async (...options) => {
    const store = await open(...options);
    // Opening works and only reading fails. That must not be mistaken for another window having
    // taken over, which would stop the queue and empty it.
    return store && { ...store, readAll: () => Promise.reject(new Error('Internal error.')) };
  };
  const { queue } = await testUploads({ journal });
  await addPhotos(queue, 'a.jpg', 'b.jpg');
  expect([queue.messages.isElsewhere.value, namesOf(queue.items.value)]).toEqual([false, ['a.jpg', 'b.jpg']]);
});

test('an upload is written down before it is sent, however slow the phone is', async () => {
  const journal = new TestJournal();
  const open = journal.open.bind(journal);
  let pauseMs = 0;
  journal.open = async (...options) => {
    const store = await open(...options);
    const write = async (key: string, value: unknown) => {
      if (pauseMs) await new Promise((resolve) => setTimeout(resolve, pauseMs));
      await store?.write(key, value);
    };
    return store && { ...store, write };
  };
  const { queue, service } = await testUploads({ journal });
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(item!, 11);
  pauseMs = 500;
  let written: unknown;
  service.trouble = (what) => {
    // Runs when the request reaches the service, and so catches what the journal holds at that
    // very moment, not what is written later.
    if (what === 'POST /api/upload') written = journal.entries.get(`first item/${item!.keptId}`);
    return undefined;
  };
  queue.requestSubmitAll();
  await until(() => item!.now.stage === 'done');
  // The try has to be counted before it is sent. `findPublished` asks the service only when
  // `sendAttempts` is above 0, so a restart with a count of 0 would send the picture again without
  // asking.
  expect(written).toMatchObject({ fields: { sendAttempts: 1 } });
});

test('a window that wakes up after another one has taken over sends nothing', async () => {
  const first = await testUploads();
  const [item] = await addPhotos(first.queue, 'a.jpg');
  first.queue.tags.toggleItemTag(item!, 11);
  // Unlike `restart`, this leaves the first queue alive: it stands for a window that has slept and
  // doesn't know yet that another one has the journal.
  first.journal.forgetWindow();
  const second = await testUploads({ journal: first.journal, service: first.service });
  await second.queue.left.pendingDrafts(nothing);
  first.queue.requestSubmitAll();
  await until(() => first.queue.messages.isElsewhere.value);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(first.service.works.size).toBe(0);
});

test('closed while a collage is taken apart: either it is there or all its parts, with their diagram', async () => {
  const outcomes = new Set<string>();
  // Each round lets one more journal write through before the end, and so tries a break after each
  // of the first writes.
  for (let writes = 0; writes < 12; writes++) {
    const run = await testUploads();
    const [whole] = await addPhotos(run.queue, 'a.jpg', 'b.jpg');
    await until(() => run.queue.items.value.every(({ now }) => now.isDraftSaved));
    const lighting = { picture: testPhoto('', 70).blob, fileName: 'a_lighting.png' };
    const [first, ...others] = [80, 81, 82].map((size) => ({
      name: `a${size}.png`,
      picture: testPhoto('', size).blob,
    }));
    run.phone.service = () => new Promise(() => {});
    run.journal.writesLeft = writes;
    void run.queue.replaceWithPieces(whole!, [{ ...first!, lighting }, ...others]);
    for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => setImmediate(resolve));
    const items = await resume(await restart(run));
    // A part without a diagram gives just its name, since `filter(Boolean)` drops the missing one;
    // the part with it reads "a80.png+a_lighting.png".
    const names = items.map(({ now }) => [now.source.name, now.lighting?.fileName].filter(Boolean).join('+'));
    outcomes.add(names.sort().join(' '));
    expect(run.service.drafts.size).toBe(items.length);
  }
  // A set keeps the order of first appearance: first the whole, then all the parts. Any mixture,
  // or parts without the diagram, would show up as a third outcome. This is why
  // `replaceWithPieces` puts all parts into the journal with a single write.
  expect([...outcomes]).toEqual(['a.jpg b.jpg', 'a80.png+a_lighting.png a81.png a82.png b.jpg']);
});

test('closed while a cut picture is on its way: its lighting diagram goes with the new version', async () => {
  const run = await testUploads();
  const [item] = await addPhotos(run.queue, 'a.jpg');
  const lighting = { picture: testPhoto('', 70).blob, fileName: 'a_lighting.png' };
  await run.queue.lighting.setItemLighting(item!, lighting);
  await until(() => item!.now.isDraftSaved);
  run.phone.service = async (request) => {
    const reply = await run.service.answer(request);
    return request.method === 'POST' ? new Promise(() => {}) : reply;
  };
  await run.queue.replaceItemImage(item!, testPhoto('', 90).blob, 'a.png');
  await until(() => run.service.drafts.size === 2);
  const next = await restart(run);
  const { left } = next.queue;
  const [resumed] = next.queue.addFromDrafts((await left.pendingDrafts(await left.listDrafts())).uploads);
  await next.queue.left.listDrafts();
  expect(resumed!.now).toMatchObject({ draftId: 'd2', lighting: { fileName: lighting.fileName } });
  next.queue.tags.toggleItemTag(resumed!, 11);
  next.queue.requestSubmit(resumed!);
  await until(() => resumed!.now.stage === 'done');
  // The first run never learned the id d2, so the diagram can reach the new draft only from this
  // run, out of what was read before the picture was replaced.
  expect(next.service.requests).toContain('POST /api/upload-drafts/d2/lighting');
});

test('closed while a picture is being cut: what the phone shows is what the service publishes', async () => {
  const outcomes = new Set<string>();
  for (let writes = 0; writes < 5; writes++) {
    const run = await testUploads();
    const [item] = await addPhotos(run.queue, 'a.jpg');
    await until(() => item!.now.isDraftSaved);
    run.phone.service = () => new Promise(() => {});
    run.journal.writesLeft = writes;
    void run.queue.replaceItemImage(item!, testPhoto('', 90).blob, 'a.png');
    for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => setImmediate(resolve));
    const next = await restart(run);
    const [resumed] = await resume(next);
    await next.queue.readFile(resumed!);
    const { draftId, source } = resumed!.now;
    const stored = run.service.drafts.get(draftId!)!;
    // Joins name and size as the phone has them with those of the draft; 90 is the size of the cut
    // picture. "a.png true a.jpg false" would mean that the user sees the cut picture while the
    // uncut one gets published.
    outcomes.add(`${source.name} ${source.blob!.size === 90} ${stored.name} ${stored.size === 90}`);
  }
  expect([...outcomes]).toEqual(['a.jpg false a.jpg false', 'a.png true a.png true']);
});

test.each<[string, (queue: UploadQueue, first: UploadQueueItem) => unknown, string[]]>([
  [
    'another photo is stored',
    async (queue) => queue.addPickedFiles(await queue.keepFiles([testPhoto('b.jpg')])),
    ['a.jpg', 'a.jpg b.jpg'],
  ],
  [
    'a cut picture is stored',
    (queue, first) => queue.replaceItemImage(first, testPhoto('', 90).blob, 'a.png'),
    ['a.jpg', 'a.png'],
  ],
  ['a picture is removed', (queue, first) => queue.removeItem(first), ['a.jpg', '']],
])(
  'closed at any moment while %s: each picture is there once, as it was described',
  async (_, act, outcomes) => {
    const seen = new Set<string>();
    // The number of writes grows until one round has some left over. By then the action has made
    // all its writes, so every point at which it could break off has been tried.
    for (let writes = 0, isDone = false; !isDone; writes++) {
      const run = await testUploads();
      const [first] = await addPhotos(run.queue, 'a.jpg');
      run.queue.editItem(first!, { shootingParamsPublic: false });
      await until(() => first!.now.isDraftSaved);
      run.journal.writesLeft = writes;
      void act(run.queue, first!);
      for (let turn = 0; turn < 40; turn++) await new Promise((resolve) => setImmediate(resolve));
      isDone = run.journal.writesLeft > 0;
      const items = await resume(await restart(run));
      seen.add(namesOf(items).join(' '));
      // Shooting parameters were made private for the first picture, and this must hold for its
      // cut version too. b.jpg is left out because it was never edited.
      expect(items.filter(({ now }) => now.shootingParamsPublic && now.source.name !== 'b.jpg')).toEqual([]);
      await until(() => run.service.drafts.size === items.length);
    }
    expect([...seen]).toEqual(outcomes);
  },
);

test('a photo whose answer was lost goes with its removal, but not the same one that another phone has described', async () => {
  const { queue, service } = await testUploads();
  service.trouble = (what) => {
    if (what !== 'POST /api/upload-drafts') return undefined;
    service.trouble = () => 'cut';
    return 'lost';
  };
  const [item] = await addPhotos(queue, 'a.jpg');
  queue.removeItem(item!);
  const [lost] = service.drafts.values();
  // Same name and size as the lost draft, but already rotated: somebody has described it, so it
  // can't be the bare copy whose reply went missing.
  service.drafts.set('other', { ...lost!, fields: { rotation_degrees: 90 } });
  service.trouble = () => undefined;
  await until(() => service.drafts.size === 1);
  expect([...service.drafts.keys()]).toEqual(['other']);
});

test('closed after a photo was cut whose answer had been lost: what the phone shows is what the service has', async () => {
  const run = await testUploads();
  run.service.trouble = (what) => {
    if (what !== 'POST /api/upload-drafts') return undefined;
    run.service.trouble = () => 'cut';
    // The service has stored the uncut photo, and every later request is cut off. The replacement
    // below therefore never arrives, and the uncut draft is all that the service has when the app
    // ends.
    return 'lost';
  };
  const [item] = await addPhotos(run.queue, 'a.jpg');
  await run.queue.replaceItemImage(item!, testPhoto('', 90).blob, 'a.png');
  const next = await restart(run);
  next.service.trouble = () => undefined;
  const [offered] = await resume(next);
  expect(await (await next.queue.readFile(offered!)).text()).toBe('photo');
});

test('closed while a part of a collage was being answered: it stays as the whole was described', async () => {
  const run = await testUploads();
  const { queue, service } = run;
  const [whole] = await addPhotos(queue, 'a.jpg');
  queue.tags.toggleItemTag(whole!, 11);
  queue.editItem(whole!, { isAiArtwork: true, watermark: false });
  await until(() => whole!.now.isDraftSaved);
  run.phone.service = async (request) => {
    const reply = await service.answer(request);
    return request.method === 'POST' ? new Promise(() => {}) : reply;
  };
  await queue.replaceWithPieces(whole!, [{ name: 'a1.png', picture: testPhoto('', 90).blob }]);
  await until(() => service.drafts.size === 2);
  const [part] = await resume(await restart(run));
  // The part takes over the tags and settings of the whole, and keeps them although the reply to
  // its upload never came.
  expect([...part!.tags.ids.value]).toEqual([21, 11]);
  expect(part!.now).toMatchObject({ isAiArtwork: true, watermark: false });
});

test('closed when only the first part of a collage had arrived: the others go out without a question', async () => {
  const run = await testUploads();
  const { queue, service } = run;
  const [whole] = await addPhotos(queue, 'a.jpg');
  await until(() => whole!.now.isDraftSaved);
  const pieces = [80, 81, 82].map((size) => ({ name: `a${size}.png`, picture: testPhoto('', size).blob }));
  let sent = 0;
  run.phone.service = async (request) => {
    if (request.method === 'GET') return service.answer(request);
    // Only the first request that is not a GET is carried out, and even its reply is dropped. So
    // the service ends up with the draft of the whole and that of one part.
    if (sent++ === 0) await service.answer(request);
    return new Promise(() => {});
  };
  await queue.replaceWithPieces(whole!, pieces);
  await until(() => service.drafts.size === 2);
  const items = await resume(await restart(run));
  // Ready and not failed: neither the part that had arrived nor the two that had not may wait for
  // a decision of the user.
  expect(items.map(({ now }) => now.stage)).toEqual(['ready', 'ready', 'ready']);
});
