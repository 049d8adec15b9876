/*
 * Plays two phones of one account, and restarts of the app, against a single test service, and
 * checks whose decisions a photo goes out with and that it isn't published twice unasked. Passing
 * `service` alone to `testUploads` gives another phone; passing `journal` as well gives the same
 * phone after a restart. The tests change photos on one side, wait with `allSaved` until the
 * service has the changes, then publish on the other side and compare the submitted fields through
 * `formsOf`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { deferred } from '../../platform/test-dependencies.ts';
import { addPhotos, type TestUploadService, testPhoto, testUploads, until } from './test-uploads.ts';
import type { UploadItemFields, UploadQueueItem } from './upload-item.ts';
import type { UploadQueue } from './upload-queue.ts';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));

type Run = Awaited<ReturnType<typeof testUploads>>;

const place = { place_id: 7, name: '外滩' };

/** Three photos in the queue of one phone, ready to be published, with places that the service has found. */
async function phoneWithPhotos() {
  const run = await testUploads();
  // Set before the photos are added, so that their drafts start with place 7. A place that another
  // phone has removed, '' in the form, can then be told from one that was left alone.
  run.service.found = { place_auto: true, place };
  const items = await addPhotos(run.queue, 'a.jpg', 'b.jpg', 'c.jpg');
  // One toggle serves all three photos: `publish` expects `requestSubmit` to miss no tag on any of
  // them.
  run.queue.tags.toggleItemTag(items[0]!, 11);
  await allSaved(items);
  return { ...run, items };
}

const allSaved = (items: readonly UploadQueueItem[]) =>
  until(() => items.every(({ now }) => now.isDraftSaved));

/** The app was closed, and is open again. */
async function restarted({ journal, phone, queue, service }: Run): Promise<Run> {
  // From here on the old queue gets no answers, and what it still sends doesn't reach the service.
  // The new run takes over just the journal and the service, so anything the old one held in
  // memory alone is gone.
  phone.service = () => new Promise(() => {});
  journal.forgetWindow();
  queue.dispose();
  const run = await testUploads({ journal, service });
  await run.queue.followFormerUploads();
  return run;
}

const offeredBy = async ({ queue: { left } }: Run) =>
  (await left.pendingDrafts(await left.listDrafts())).uploads;

/** Another phone of the same account resumes the unfinished photos. */
async function takeUpElsewhere(service: TestUploadService) {
  // Without a journal this phone knows a photo only from its draft at the service, so what the
  // first phone has not saved is missing here.
  const run = await testUploads({ service });
  const items = run.queue.addFromDrafts(await offeredBy(run));
  return { ...run, items };
}

async function publish({ queue }: Run, items: readonly UploadQueueItem[]) {
  for (const item of items) expect(queue.requestSubmit(item)).toEqual([]);
  await until(() => items.every(({ now }) => now.stage === 'done' || now.stage === 'failed'));
}

const decided: Partial<UploadItemFields> = {
  place: undefined,
  placeSetByHand: true,
  isAiArtwork: true,
  rotationDegrees: 90,
  shootingParamsPublic: false,
};
const published = {
  place_id: '',
  is_ai_artwork: '1',
  rotation_degrees: '90',
  shooting_params_public: '0',
};

/**
 * A form without `place_id` reads as an empty one, since the spread comes after the default. Two
 * works of the same name would fall together under one key, so ruling out duplicates also needs
 * `works.size`.
 */
const formsOf = ({ works }: TestUploadService) =>
  Object.fromEntries([...works.values()].map(({ name, form }) => [name, { place_id: '', ...form }]));

test('unfinished photos are offered as another phone has left them, and not when it has published them', async () => {
  const here = await restarted(await phoneWithPhotos());
  const other = await takeUpElsewhere(here.service);
  const [first, second] = other.items;
  other.queue.editItem(first!, decided);
  await allSaved(other.items);
  await publish(other, [second!]);

  const items = here.queue.addFromDrafts(await offeredBy(here));
  expect(items.map(({ now }) => now.source.name)).toEqual(['a.jpg', 'c.jpg']);
  await publish(here, items);
  expect(here.service.works.size).toBe(3);
  expect(formsOf(here.service)).toMatchObject({ 'a.jpg': published, 'c.jpg': { place_id: '7' } });
});

test('a list that the app has kept from earlier takes back nothing that was decided since', async () => {
  const run = await phoneWithPhotos();
  // Taken before the decision and used after the restart, this list still has place 7. The newer
  // state that this phone has kept must win over it.
  const earlier = await run.queue.left.listDrafts();
  run.queue.editItem(run.items[0]!, decided);
  await allSaved(run.items);
  const here = await restarted(run);
  const [item] = here.queue.addFromDrafts((await here.queue.left.pendingDrafts(earlier)).uploads);
  await publish(here, [item!]);
  expect(formsOf(here.service)).toMatchObject({ 'a.jpg': published });
});

test('what was decided here and is not saved yet counts, also when another phone has described the photo since', async () => {
  const run = await phoneWithPhotos();
  run.service.trouble = (what) => (what.startsWith('POST') ? 'cut' : undefined);
  run.queue.editItem(run.items[0]!, { watermark: false });
  run.queue.tags.toggleItemTag(run.items[0]!, 31);
  // `setImmediate` isn't faked, so this really lets pending work run before the app is closed,
  // while no faked timer moves.
  await new Promise((resolve) => setImmediate(resolve));
  const here = await restarted(run);
  here.service.trouble = () => undefined;
  const other = await takeUpElsewhere(here.service);
  other.queue.editItem(other.items[0]!, decided);
  await allSaved(other.items);

  const [item] = here.queue.addFromDrafts(await offeredBy(here));
  await publish(here, [item!]);
  // This phone's unsaved description wins as a whole: place 7 and '0' for AI artwork stand
  // although it didn't touch these two, and nothing of `decided` is mixed in.
  expect(formsOf(here.service)).toMatchObject({
    'a.jpg': { place_id: '7', is_ai_artwork: '0', watermark: '0', tags: '11,21,31' },
  });
});

const list = 'GET /api/upload-drafts';

const comeBack = ({ phone }: Run) => phone.resumed.forEach((tell) => void tell());

test.each([
  ['is published', false],
  ['is described further by somebody who has just come back', true],
])('a photo that lies in an open queue and %s goes out as another phone has left it', async (_, isEdited) => {
  const here = await phoneWithPhotos();
  const other = await takeUpElsewhere(here.service);
  other.queue.editItem(other.items[0]!, decided);
  await allSaved(other.items);

  const [item] = here.items;
  if (isEdited) {
    // Holds back the list, so that the edit is made while this phone doesn't know yet what the
    // other has decided. `requests` is emptied first, or an earlier look could end the wait at
    // once. The two seconds give a save time to start too early, which could put old fields over
    // the other phone's. In the end both changes count: the watermark from here, the rest from
    // there.
    const answer = deferred<undefined>();
    here.service.trouble = (what) => (what === list ? answer.promise : undefined);
    here.service.requests.length = 0;
    comeBack(here);
    await until(() => here.service.requests.includes(list));
    here.queue.editItem(item!, { watermark: false });
    await vi.advanceTimersByTimeAsync(2_000);
    answer.resolve(undefined);
  }
  await allSaved([item!]);
  // By then the service has the changes of both phones.
  if (isEdited)
    expect(here.service.drafts.get('d1')!.fields).toMatchObject({ place_id: null, watermark: false });
  await publish(here, [item!]);
  expect(formsOf(here.service)).toMatchObject({ 'a.jpg': { ...published, watermark: isEdited ? '0' : '1' } });
});

test('a scene that another phone has given to all photos goes out with each, beside the automatic tags', async () => {
  const here = await testUploads();
  here.service.autoTags = { roots: { 1: { tag_id: 11, state: 'auto' }, 3: { tag_id: 31, state: 'auto' } } };
  // They come when the drafts are saved already: only this phone has them.
  const answer = deferred<undefined>();
  here.service.trouble = (what) => (what.endsWith('/auto-tags') ? answer.promise : undefined);
  const items = await addPhotos(here.queue, 'a.jpg', 'b.jpg');
  await allSaved(items);
  answer.resolve(undefined);
  await until(() => items.every(({ now }) => now.tagSuggestion.automatic.size > 0));
  here.service.autoTags = {};
  const other = await takeUpElsewhere(here.service);
  other.queue.tags.toggleItemTag(other.items[0]!, 12);
  await allSaved(other.items);
  await publish(here, items);
  // Tag 12 replaces the automatic 11 on both photos, although it was toggled on one. 'b.jpg' keeps
  // its automatic 31; 'a.jpg', on which the other phone made the choice, goes out without it.
  expect(formsOf(here.service)).toMatchObject({ 'a.jpg': { tags: '12,21' }, 'b.jpg': { tags: '12,21,31' } });
});

test('a list of drafts takes back nothing that was stored or saved while it was on its way', async () => {
  const { phone, queue, service } = await testUploads();
  const [saved] = await addPhotos(queue, 'a.jpg');
  await allSaved([saved!]);
  const [stored, listed] = [deferred<undefined>(), deferred<undefined>()];
  // A POST is held before the service sees it, the list after the service has made it. So the list
  // lacks 'b.jpg' and has the old watermark, yet arrives when both changes are stored.
  phone.service = async (request) => {
    if (request.method === 'POST') await stored.promise;
    const answer = await service.answer(request);
    if (request.url.pathname === '/api/upload-drafts' && request.method === 'GET') await listed.promise;
    return answer;
  };
  const [item] = queue.addPickedFiles(await queue.keepFiles([testPhoto('b.jpg')]));
  queue.editItem(saved!, { watermark: false });
  phone.requests.length = 0;
  await until(() => phone.requests.some(({ url }) => url.pathname.endsWith('/d1')));
  service.requests.length = 0;
  const looking = queue.left.listDrafts();
  await until(() => service.requests.includes(list));
  stored.resolve(undefined);
  await until(() => item!.now.stage === 'ready' && saved!.now.isDraftSaved);
  listed.resolve(undefined);
  await looking;
  expect([item!.now.stage, saved!.now.watermark]).toEqual(['ready', false]);
});

test('photos and tags go out without a look at the drafts, and are published together after one', async () => {
  const run = await testUploads();
  const { queue, service } = run;
  await queue.left.listDrafts();
  service.requests.length = 0;
  const items = await addPhotos(queue, ...Array.from({ length: 10 }, (_, index) => `${index}.jpg`));
  await allSaved(items);
  queue.tags.toggleItemTag(items[0]!, 11);
  await allSaved(items);
  expect(service.requests).not.toContain(list);
  service.requests.length = 0;
  queue.requestSubmitAll();
  await until(() => items.every(({ now }) => now.stage === 'done'));
  // Ten publishings share one look at the drafts. Without a look, decisions from another phone
  // would be missed; with one for each photo, the same list would be fetched ten times.
  expect(service.requests.filter((what) => what === list)).toHaveLength(1);
});

test('what another phone hides while a photo is held up does not show in the next one, once the user is back', async () => {
  const here = await phoneWithPhotos();
  const other = await takeUpElsewhere(here.service);
  const answer = deferred<'cut'>();
  let sent = 0;
  // `sent++` runs for publishing requests only, so the first one hangs until `answer` is resolved
  // and the others pass. A look made before that is older than what the other phone hides in
  // 'c.jpg', so coming back has to lead to a new one.
  here.service.trouble = (what) => (what === 'POST /api/upload' && sent++ === 0 ? answer.promise : undefined);
  const publishing = publish(here, here.items);
  await until(() => sent > 0);
  other.queue.editItem(other.items[2]!, decided);
  await allSaved(other.items);
  comeBack(here);
  answer.resolve('cut');
  await publishing;
  expect(formsOf(here.service)).toMatchObject({ 'c.jpg': published });
});

test('a photo in an open queue that was published elsewhere is not offered after a restart', async () => {
  const here = await phoneWithPhotos();
  const other = await takeUpElsewhere(here.service);
  await publish(other, other.items);
  await publish(here, here.items);
  const failure = { stage: 'failed', errorMessage: '这张图可能已在其他设备上发布或移出。' };
  expect(here.items.map(({ now }) => now)).toMatchObject([failure, failure, failure]);
  expect(await offeredBy(await restarted(here))).toEqual([]);
});

/**
 * Two ways to change the picture itself, both from an item to what takes its place: the first
 * keeps the item, the second gives new ones. The new names begin with 'a', by which a later test
 * tells them from the other photos.
 */
const cuts: [string, (queue: UploadQueue, item: UploadQueueItem) => Promise<readonly UploadQueueItem[]>][] = [
  [
    'cut',
    async (queue, item) => {
      expect(await queue.replaceItemImage(item, testPhoto('', 90).blob, 'a1.png')).toBe(true);
      return [item];
    },
  ],
  [
    'taken apart',
    (queue, item) => {
      const pieces = [90, 91].map((size, index) => ({
        name: `a${index + 1}.png`,
        picture: testPhoto('', size).blob,
      }));
      return queue.replaceWithPieces(item, pieces);
    },
  ],
];

test.each(cuts)(
  'a photo that another phone has published is not published again when it is %s',
  async (_, cut) => {
    const here = await phoneWithPhotos();
    const other = await takeUpElsewhere(here.service);
    await publish(other, [other.items[0]!]);
    const parts = await cut(here.queue, here.items[0]!);
    await until(() => parts.every(({ now }) => now.stage === 'failed'));
    // After another cut the user still has to confirm that it is published again.
    const [again] = await cut(here.queue, parts[0]!);
    expect(again!.now).toMatchObject({
      stage: 'failed',
      mayBePublished: true,
      errorCode: 'upload_draft_not_found',
    });
    // One work from the other phone, and the drafts of 'b.jpg' and 'c.jpg': no part is stored
    // while the question is open. `retryItem` is the user's consent, after which a second work is
    // wanted.
    expect([here.service.works.size, here.service.drafts.size]).toEqual([1, 2]);
    here.queue.retryItem(again!);
    await until(() => again!.now.stage === 'ready');
    await publish(here, [again!]);
    expect(here.service.works.size).toBe(2);
  },
);

test('the parts of a collage that another phone has published are asked about, also when the first one is removed', async () => {
  const here = await phoneWithPhotos();
  const other = await takeUpElsewhere(here.service);
  await publish(other, [other.items[0]!]);
  here.phone.isOnline = false;
  here.phone.service = () => ({ fault: 'socket' });
  const pictures = [90, 91, 92].map((size) => testPhoto(`${size}.png`, size));
  const pieces = pictures.map(({ blob, name }) => ({ name, picture: blob }));
  const [first, ...others] = await here.queue.replaceWithPieces(here.items[0]!, pieces);
  // The parts were made offline, before this phone could learn that the photo is published. As the
  // first one is gone when the network returns, the others must find out without it.
  here.queue.removeItem(first!);
  here.phone.isOnline = true;
  here.phone.service = here.service.answer;
  for (const tell of here.phone.networkBack) tell();
  await until(() => others.every(({ now }) => now.stage !== 'staging'));
  expect(others.map(({ now }) => now.mayBePublished)).toEqual([true, true]);
});

test.each(cuts)(
  'a photo that is %s without a network goes out as another phone has described it, also after a restart',
  async (_, cut) => {
    const run = await phoneWithPhotos();
    const other = await takeUpElsewhere(run.service);
    other.queue.editItem(other.items[0]!, { isAiArtwork: true, shootingParamsPublic: false });
    await allSaved(other.items);
    // The other phone's changes are saved by now, but this phone hasn't heard of them. The parts
    // have to take them over when they are stored after the restart.
    run.phone.isOnline = false;
    run.phone.service = () => ({ fault: 'socket' });
    await cut(run.queue, run.items[0]!);
    await new Promise((resolve) => setImmediate(resolve));
    const here = await restarted(run);
    const items = here.queue
      .addFromDrafts(await offeredBy(here))
      .filter(({ now }) => now.source.name.startsWith('a'));
    await until(() => items.every(({ now }) => now.stage === 'ready'));
    await publish(here, items);
    const hidden = { is_ai_artwork: '1', shooting_params_public: '0', tags: '11,21' };
    const works = Object.entries(formsOf(here.service));
    // As many works as parts, and none of them the whole 'a.jpg': the uncut photo must not go out
    // beside its parts.
    expect(works).toHaveLength(items.length);
    for (const [name, form] of works) expect([name, form]).toEqual([name, expect.objectContaining(hidden)]);
    expect(works.map(([name]) => name)).not.toContain('a.jpg');
  },
);

test('who comes back sees which photos another phone has published, and hears of them when they are removed', async () => {
  const here = await phoneWithPhotos();
  const other = await takeUpElsewhere(here.service);
  const [first, second, third] = here.items;
  await publish(other, [other.items[0]!]);
  // This look reveals the first publishing. The second one follows it, so this phone learns of it
  // only on removal. 'c.jpg' was not published, so its removal gives no notice and just deletes
  // its draft.
  await here.queue.left.listDrafts();
  expect(here.items.map(({ now }) => now.stage)).toEqual(['failed', 'ready', 'ready']);
  await publish(other, [other.items[1]!]);
  const { notice } = here.queue.messages;
  for (const [item, isTold] of [
    [first, true],
    [second, true],
    [third, false],
  ] as const) {
    here.queue.messages.say('');
    here.queue.removeItem(item!);
    await vi.advanceTimersByTimeAsync(1_000);
    expect(notice.value !== '').toBe(isTold);
  }
  expect(here.service.drafts.size).toBe(0);
});

/** The app is closed while a photo is being sent, which arrives all the same. */
async function closedWhileSending() {
  const run = await testUploads();
  // The service does its work first, then the reply to a POST is withheld for good: the draft
  // exists and this phone doesn't know. The run is returned still open; `restarted` closes it.
  run.phone.service = async (request) => {
    const reply = await run.service.answer(request);
    return request.method === 'POST' ? new Promise(() => {}) : reply;
  };
  run.queue.addPickedFiles(await run.queue.keepFiles([testPhoto('a.jpg')]));
  await until(() => run.service.drafts.size === 1);
  return run;
}

test.each([
  ['before', false],
  ['after', true],
])(
  'a photo that arrived while the app was closed, and was described elsewhere %s the next start, stays so',
  async (_, isFoundFirst) => {
    const run = await closedWhileSending();
    // Restarting first shows this phone the draft before the other one has described it,
    // restarting later shows it the finished description. In neither case may its own record,
    // which holds no decisions, count as the newer one.
    const found = isFoundFirst ? await restarted(run) : undefined;
    const other = await takeUpElsewhere(run.service);
    other.queue.tags.toggleItemTag(other.items[0]!, 11);
    other.queue.editItem(other.items[0]!, decided);
    await allSaved(other.items);
    const here = found ?? (await restarted(run));
    const [item] = here.queue.addFromDrafts(await offeredBy(here));
    await publish(here, [item!]);
    expect(formsOf(here.service)).toMatchObject({ 'a.jpg': published });
  },
);

test('a photo that arrived while the app was closed, and was seen since, is not offered once it is published', async () => {
  // This restart sees the draft, the next one comes after its publishing. A draft that was seen
  // and is now missing must not be taken for a photo that still has to be sent.
  const seen = await restarted(await closedWhileSending());
  const other = await takeUpElsewhere(seen.service);
  other.queue.tags.toggleItemTag(other.items[0]!, 11);
  await publish(other, other.items);
  expect(await offeredBy(await restarted(seen))).toEqual([]);
});

test.each([
  ['hidden', true, false, false],
  ['shown', true, true, true],
  ['shown, which the service does not keep', false, true, false],
])(
  'a photo whose camera settings are %s: another phone shows only what it is told to',
  async (_, isKept, isPublic, isPublicElsewhere) => {
    const run = await phoneWithPhotos();
    run.queue.editItem(run.items[0]!, { shootingParamsPublic: isPublic });
    await allSaved(run.items);
    // With the field gone from the draft, the other phone can't know the choice and has to hide
    // the settings. This phone keeps its own choice over the restart, as the last check shows.
    if (!isKept) delete run.service.drafts.get('d1')!.fields.shooting_params_public;
    const other = await takeUpElsewhere(run.service);
    expect(other.items[0]!.now.shootingParamsPublic).toBe(isPublicElsewhere);
    const here = await restarted(run);
    const [item] = here.queue.addFromDrafts(await offeredBy(here));
    expect(item!.now.shootingParamsPublic).toBe(isPublic);
  },
);
