/*
 * Runs the state of the upload page without drawing it, against a test service that keeps drafts
 * and a phone whose picker is scripted. `openPage` builds all of this and starts loading; a test
 * then steers by changing the settings, the answers to dialogs or the troubles of the service, and
 * waits for a mode or a queue state. Requests and loading go on in the background, so the order in
 * which a test holds back and releases answers is mostly what it is about. The list of spoken
 * messages is shared by the whole file and isn't emptied between tests.
 */
import { type Signal, signal } from '@preact/signals';
import { afterEach, expect, test, vi } from 'vitest';
import { ApiError } from '../../net/api-error.ts';
import type { AppDependencies, PickedImage } from '../../platform/dependencies.ts';
import { deferred } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import type { JsonObject } from '../../values/json.ts';
import { TestUploadService } from '../queue/test-uploads.ts';
import type { UploadQueueItem } from '../queue/upload-item.ts';
import { uploadQueueOf } from '../queue/upload-queue-of.ts';
import { uploadSettingsOf } from '../upload-settings-cache.ts';
import { BatchUploadState } from './batch-upload-state.ts';

/**
 * `vi.mock` factories are moved above the imports, so the list they write to has to be created by
 * `vi.hoisted`.
 */
const said = vi.hoisted((): string[] => []);
// Only the snack message is replaced; the rest of the module stays real.
vi.mock('../../ui/layers/messages.tsx', async (original) => ({
  ...(await original<object>()),
  showSnackMessage: (text: string) => void said.push(text),
}));
// Stands in for real decoding. The contents decide which file fails, which works because `photo`
// writes the name at the end of the bytes.
vi.mock('../pictures/previews.ts', () => ({
  makePreview: async (file: Blob) => {
    if ((await file.text()).endsWith('half.jpg')) throw new Error('The source image could not be decoded.');
    return file;
  },
}));
// Puts back what spies have replaced, above all `open` on the shared `layers`, which would
// otherwise carry one test's answers into the next.
afterEach(() => void vi.restoreAllMocks());

const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, ...new Uint8Array(20)]);
/**
 * The name is part of the contents, so photos with different names also differ in their bytes:
 * "a.jpg" gives 24 + 5 = 29 bytes. The type is `image/jpeg` even for "b.gif", so only the suffix
 * tells that one apart.
 */
const photo = (name: string): PickedImage => {
  const blob = new Blob([jpeg, name], { type: 'image/jpeg' });
  return { name, size: blob.size, blob, readBytes: async () => new Uint8Array(await blob.arrayBuffer()) };
};

interface Opening {
  readonly picked?: readonly PickedImage[];
  readonly canOpenPicker?: boolean;
  /**
   * Answers by the last part of the request path, laid over the empty defaults. The value 'cut'
   * breaks the connection instead of answering.
   */
  readonly setup?: Record<string, unknown>;
  /** The user's answers to dialogs, sheets and pages, in turn. */
  readonly answers?: readonly unknown[];
  /** The fields of a draft that an earlier run has left at the service. */
  readonly unfinished?: Record<string, unknown>;
}

/** The upload page with a service that keeps drafts. */
async function openPage(given: Opening = {}) {
  const { picked = [], canOpenPicker = true, setup = {}, answers = [], unfinished } = given;
  const service = new TestUploadService();
  if (unfinished)
    service.drafts.set('d9', { owner: 'Bearer access-first', name: 'old.jpg', size: 5, fields: unfinished });
  // Read anew at each request and handed to the test, which can therefore change an answer
  // halfway, such as from 'cut' to `{}` before a retry.
  const settings: Record<string, unknown> = { config: {}, 'phone-gate': {}, 'upload-settings': {}, ...setup };
  const { app, phone } = await testApp(async (request) => {
    const name = request.url.pathname.split('/').at(-1)!;
    const known = settings[name];
    if (known === 'cut') return { fault: 'socket' };
    // An empty object counts as known and gives a bare `{ ok: true }`. Paths that aren't among the
    // settings go to the test service.
    return known ? { json: { ok: true, ...(known as object) } } : service.answer(request);
  });
  const pickImages = vi.fn(async () => [...picked]);
  Object.assign(phone.deps, {
    // Each picture needs a different key.
    random: Math.random,
    canOpenPicker: () => canOpenPicker,
    pickImages,
  } satisfies Partial<AppDependencies>);
  Object.assign(app, { isNativeFeatureOn: () => true });
  await phone.storage.write('draft_owner_v1', '1');
  // A copy, as answers are taken off its front. Once it is used up, further dialogs resolve to
  // undefined, like one closed without a choice.
  const left = [...answers];
  const open = vi.spyOn(layers, 'open').mockImplementation(async () => left.shift() as undefined);
  const leave = vi.fn();
  const page = new BatchUploadState(app, leave);
  const queue = uploadQueueOf(app);
  // Not awaited, so that a test can step in while the page is loading. It is returned inside an
  // object because an async function would wait for a bare promise.
  const opening = page.load();
  return { app, page, queue, leave, pickImages, open, opening, settings, service };
}

/**
 * Polls until the mode is reached, and fails with the last mismatch when the time runs out.
 */
const settled = (mode: string, page: BatchUploadState) =>
  vi.waitFor(() => expect(page.mode.value).toBe(mode));

// Nothing is picked by default, so the one automatic opening of the picker ends in one call of
// `leave`.
test('an empty page opens the picker; who picks nothing is back where they came from', async () => {
  const { leave, opening, pickImages } = await openPage();
  await opening;
  expect([pickImages.mock.calls.length, leave.mock.calls.length]).toEqual([1, 1]);
});

test('who leaves while pictures go out hears that the app must stay open, and later nothing', async () => {
  // Earlier tests may have left messages in the shared list, and this test compares all of it.
  said.length = 0;
  const { app, page, queue } = await openPage({ picked: [photo('a.jpg')] });
  const { hasActiveItems } = queue.batch;
  // A subscription catches the moment at which the upload becomes active, however short; polling
  // could miss it.
  await new Promise<void>((resolve) => hasActiveItems.subscribe((isActive) => isActive && resolve()));
  page.close();
  expect(said).toEqual(['上传会继续，请先不要关闭 Tavlo']);
  await vi.waitFor(() => expect(hasActiveItems.value).toBe(false));
  // Accepted works need no open app, even while the service is still storing them.
  for (const stage of ['processing', 'done'] as const) {
    // The stages are set by hand on the same queue. Each new page state closes over one accepted
    // picture, and the count of messages has to stay at one.
    queue.items.peek()[0]!.change({ stage });
    new BatchUploadState(app, () => {}).close();
  }
  expect(said).toHaveLength(1);
});

test('photos whose page was left before they were compared with earlier works are compared at the next visit', async () => {
  const setup = { config: { tools: { similarity: { enabled: true } } } };
  const { app, open, page, queue, service } = await openPage({ picked: [photo('a.jpg')], setup });
  const line = deferred<undefined>();
  // Holds the creation of the draft until the first page is closed. Resolving with undefined means
  // no trouble, so the request then goes on as usual.
  service.trouble = (what) => (what === 'POST /api/upload-drafts' ? line.promise : undefined);
  await settled('preparing', page);
  page.close();
  line.resolve(undefined);
  await vi.waitFor(() => expect(queue.items.value[0]!.now.stage).toBe('ready'));
  const visits: number[] = [];
  for (let visit = 0; visit < 2; visit++) {
    const next = new BatchUploadState(app, () => {});
    await next.load();
    await settled('list', next);
    // A second dialog that wrongly opens would come a little later, and there is no event to wait
    // for when it rightly doesn't.
    await new Promise((resolve) => setTimeout(resolve, 20));
    // Counts all calls so far, not those of this visit: [1, 1] means that the first visit compares
    // and the second adds nothing.
    visits.push(open.mock.calls.filter(([, , options]) => options?.testId === 'similarity-dialog').length);
    next.close();
  }
  expect(visits).toEqual([1, 1]);
});

test('a double tap opens one picker', async () => {
  const { opening, page, pickImages } = await openPage();
  await opening;
  // Opening the page has used the picker once already. Both calls below start before either has
  // its photos, as two quick taps would.
  pickImages.mockClear();
  await Promise.all([page.adding.pickImages(), page.adding.pickImages()]);
  expect(pickImages).toHaveBeenCalledOnce();
});

test('while the phone copies what was picked, the page does not offer to pick again', async () => {
  const { page, pickImages, queue } = await openPage({ canOpenPicker: false });
  await settled('empty', page);
  // Allowed only after loading, so that the picker opens through the call below and not by itself.
  page.app.deps.canOpenPicker = () => true;
  pickImages.mockResolvedValue([photo('a.jpg')]);
  const copied = deferred<readonly PickedImage[]>();
  const keeping = vi.spyOn(queue, 'keepFiles').mockReturnValue(copied.promise);
  const picking = page.adding.pickImages();
  await vi.waitFor(() => expect(keeping).toHaveBeenCalled());
  expect(page.mode.value).toBe('waiting');
  // Nothing comes out of the copying, so the page ends up empty although the picker gave a photo.
  copied.resolve([]);
  await picking;
  expect(page.mode.value).toBe('empty');
});

test('where no picker opens by itself, the page offers its button', async () => {
  const { leave, page, pickImages } = await openPage({ canOpenPicker: false });
  await settled('empty', page);
  expect([pickImages.mock.calls.length, leave.mock.calls.length]).toEqual([0, 0]);
});

// The picker opens before the set-up is there. The photo therefore has to outlive the error page
// and be added by the retry, without a second picking.
test('picked pictures wait for a set-up that fails, and come in after "重试"', async () => {
  const { page, queue, settings } = await openPage({ picked: [photo('a.jpg')], setup: { config: 'cut' } });
  await settled('error', page);
  settings.config = {};
  page.retrySetup();
  await settled('list', page);
  expect(queue.items.value.map(({ now }) => now.source.name)).toEqual(['a.jpg']);
});

test('they come in too when the first upload asks for its settings only then', async () => {
  const setup = { config: 'cut', 'upload-settings': { first_prompt_needed: true } };
  // There is one answer, for the question about the settings; a second dialog would get undefined.
  const { page, queue, settings } = await openPage({ picked: [photo('a.jpg')], setup, answers: [{}] });
  await settled('error', page);
  settings.config = {};
  page.retrySetup();
  await settled('list', page);
  expect(queue.items.value).toHaveLength(1);
});

// The room is counted before the suffixes are checked: with two places "a.jpg" and "b.gif" are
// taken, then "b.gif" is refused, and "c.jpg" doesn't move up into its place.
test('what the service has no room for is told, and refused files leave the others alone', async () => {
  const setup = { config: { drafts: { max_per_user: 2 }, files: { suffixes: ['jpg'] } } };
  const { page, queue } = await openPage({ picked: ['a.jpg', 'b.gif', 'c.jpg'].map(photo), setup });
  await settled('list', page);
  expect(queue.items.value.map(({ now }) => now.source.name)).toEqual(['a.jpg']);
});

// Three files fail at three different points: "b.gif" by its suffix, "half.jpg" while its preview
// is made, "bad.jpg" at the service. The four codes must lead to the same result, as each speaks
// of the file itself.
test.each(['file_damaged', 'file_type_unsupported', 'file_too_large', 'file_empty'])(
  'photos that can not be drawn, or that the service refuses as %s, leave alone and are named',
  async (code) => {
    const setup = { config: { files: { suffixes: ['jpg'] } } };
    const names = ['a.jpg', 'b.gif', 'half.jpg', 'bad.jpg', 'c.jpg'];
    const { page, queue, service } = await openPage({ picked: names.map(photo), setup });
    const refusal = { status: 400, json: { ok: false, code, message: '不行。' } };
    service.refusedFile = ({ name }) => (name === 'bad.jpg' ? refusal : undefined);
    await settled('list', page);
    expect(queue.items.value.map(({ now }) => now.source.name)).toEqual(['a.jpg', 'c.jpg']);
    // All three failures come in one message, a line for each file in the order of picking. Only
    // the last entry counts, as the list is shared.
    expect(said.at(-1)).toBe(
      'b.gif：不支持这种图片格式（.gif）。\nhalf.jpg：这张图读取失败，请重新选择。\nbad.jpg：不行。',
    );
  },
);

// Unlike a refusal that is about one file, a general one such as `bad_request` takes back the
// whole selection.
test('a photo that can not be stored withdraws all picked with it at once, also one still on its way', async () => {
  const { open, page, queue, service } = await openPage({ picked: ['a.jpg', 'b.jpg'].map(photo) });
  const refusal = { status: 400, json: { ok: false, code: 'bad_request', message: '不行。' } };
  // The first request never ends and the second is refused. The list being empty at the end shows
  // that both had gone out, so the first photo was withdrawn while its request was still open.
  const answers = [new Promise<undefined>(() => {}), refusal];
  service.trouble = (what) => (what === 'POST /api/upload-drafts' ? answers.shift() : undefined);
  await settled('empty', page);
  expect([queue.items.value, answers]).toEqual([[], []]);
  expect(open).toHaveBeenLastCalledWith(expect.anything(), expect.anything(), {
    testId: 'upload-stage-failed',
  });
});

// The draft `d9` lies at the service before the page opens. Resuming it must bring its rotation
// along, so `rotation_degrees: 90` arrives as `rotationDegrees: 90`.
test('a page that opens without a tap offers unfinished uploads, with what was decided about them', async () => {
  const { page } = await openPage({
    canOpenPicker: false,
    setup: { config: { tools: { drafts_resume: true } } },
    unfinished: { rotation_degrees: 90 },
    answers: ['resume'],
  });
  await settled('list', page);
  expect(page.selected.item.value?.now).toMatchObject({ draftId: 'd9', rotationDegrees: 90 });
});

const withdrawn = { training_opt_out: { default: true }, shooting_params_public: { default: false } };
const privacyOf = ({ now }: UploadQueueItem) => [now.trainingOptOut, now.shootingParamsPublic];

// The new config arrives either before the picker returns or after the second photo is in the
// queue. Both orders must end alike: the opt-out from training reaches the first photo too.
test.each([
  ['while the picker was open', false],
  ['only after they were added', true],
])('photos follow settings that were changed elsewhere, of which the page heard %s', async (_, isLate) => {
  const { page, pickImages, queue, settings } = await openPage({ picked: [photo('a.jpg')] });
  await settled('list', page);
  const answer = deferred<object>();
  const asked = vi.spyOn(queue.api, 'fetchConfig');
  // Held back until both photos are in the queue. In the other case the real request runs, and
  // resolving `answer` later changes nothing.
  if (isLate) asked.mockReturnValue(answer.promise as Promise<JsonObject>);
  settings.config = withdrawn;
  pickImages.mockImplementation(async () => {
    if (!isLate) await vi.waitFor(() => expect(queue.batch.config.value?.trainingOptOutDefault).toBe(true));
    return [photo('b.jpg')];
  });
  await page.adding.pickImages();
  await vi.waitFor(() => expect(queue.items.value).toHaveLength(2));
  answer.resolve(withdrawn);
  await vi.waitFor(() =>
    // The first photo keeps its own choice about its camera settings.
    expect(queue.items.value.map(privacyOf)).toEqual([
      [true, true],
      [true, false],
    ]),
  );
});

// The limit is four and three drafts are unfinished. Resumed, they leave one place, for "a.jpg";
// discarded, they make room for all three new photos; left alone, they still take their places, so
// again only "a.jpg" fits.
test.each([
  ['taken up', 'resume', ['old1', 'old2', 'old3', 'a.jpg']],
  ['thrown away', 'discard', ['a.jpg', 'b.jpg', 'c.jpg']],
  ['left where they are again', undefined, ['a.jpg']],
])(
  'new photos wait behind the question about unfinished ones that take their room; these are %s',
  async (_, answer, names) => {
    const config = { drafts: { max_per_user: 4 }, tools: { drafts_resume: true } };
    const { open, page, pickImages, queue, service } = await openPage({
      canOpenPicker: false,
      setup: { config },
    });
    await settled('empty', page);
    service.mostDrafts = 4;
    // Added after the page has loaded, so it learns of them only while the picker is open, which
    // `pick` waits for.
    for (const name of ['old1', 'old2', 'old3'])
      service.drafts.set(name, { owner: 'Bearer access-first', name, size: 5, fields: {} });
    page.app.deps.canOpenPicker = () => true;
    const pick = async (...picked: string[]) => {
      pickImages.mockImplementation(async () => {
        await vi.waitFor(() => expect(page.setup.drafts.hasAny.value).toBe(true));
        return picked.map(photo);
      });
      await page.adding.pickImages();
      await settled('list', page);
      return queue.items.value;
    };
    // In the first round the question gets no answer, so the old drafts stay and the single photo
    // takes the fourth place. Removing it brings the service back to three before the question is
    // put again.
    open.mockClear();
    const [first] = await pick('first.jpg');
    expect(open).toHaveBeenCalledOnce();
    queue.removeItem(first!);
    await vi.waitFor(() => expect(service.drafts.size).toBe(3));

    open.mockResolvedValue(answer);
    const items = await pick('a.jpg', 'b.jpg', 'c.jpg');
    expect(items.map(({ now }) => now.source.name)).toEqual(names);
  },
);

test('unfinished uploads keep tags that another phone has made meanwhile, also when the list fails at first', async () => {
  // The draft names tags 11 and 12, but this list doesn't have 12 yet.
  const tags = [
    { tag_id: 1, name_zh: '场景' },
    { tag_id: 11, parent_tag_id: 1, name_zh: '海边' },
  ];
  const { open, page, queue, settings } = await openPage({
    canOpenPicker: false,
    setup: { config: { tools: { drafts_resume: true } }, tags: { tags } },
    unfinished: { selected_tag_ids: [11, 12] },
  });
  // The tags break at the moment the question is answered, after the first list was loaded. The
  // resumed picture must then wait for a new list rather than enter the queue with the old one.
  open.mockImplementation(async () => {
    settings.tags = 'cut';
    return 'resume';
  });
  await settled('error', page);
  expect(queue.items.value).toEqual([]);
  settings.tags = { tags: [...tags, { tag_id: 12, parent_tag_id: 1, name_zh: '灯塔' }] };
  page.retrySetup();
  await settled('list', page);
  expect([...page.selected.item.value!.tags.ids.value]).toEqual([11, 12]);
});

test('photos that waited for the set-up come in also when the settings are asked for first', async () => {
  const { open, page, queue, settings } = await openPage({
    picked: [photo('a.jpg')],
    setup: { config: 'cut', 'upload-settings': 'cut' },
  });
  await settled('error', page);
  // Now the service also wants the first question answered, which the page couldn't know while
  // both requests failed.
  Object.assign(settings, { config: {}, 'upload-settings': { first_prompt_needed: true } });
  open.mockResolvedValue({ watermark: 'none' });
  page.retrySetup();
  await settled('list', page);
  expect(queue.items.value.map(({ now }) => now.source.name)).toEqual(['a.jpg']);
});

test('in a window whose user another window has signed out, no photo is kept for the next one', async () => {
  const { app, phone } = await testApp();
  Object.assign(app, { account: signal({ uid: 1, displayName: '甲', handle: '' }) });
  // The window still shows account 1 while the storage already belongs to 2. The photo stays
  // usable in this window, but nothing may be written to the journal of account 2.
  await phone.storage.write('draft_owner_v1', '2');
  const [kept] = await uploadQueueOf(app).keepFiles([photo('a.jpg')]);
  expect([kept!.name, await phone.deps.journal.isEmpty('2')]).toEqual(['a.jpg', true]);
});

test('the first picker does not keep to the limit of the account that was signed in before', async () => {
  const setup = { config: { drafts: { max_per_user: 1 } } };
  const { app, opening, page, pickImages } = await openPage({ setup });
  await opening;
  // The limit of one has to be known before the account changes, or the test would pass without
  // any limit to forget.
  await vi.waitFor(() => expect(page.setup.isLoading.value).toBe(false));
  page.close();
  // A new session number plays the change of account. The picker call after it carries no limit.
  (app.session as Signal<number>).value++;
  await new BatchUploadState(app, () => {}).load();
  expect(pickImages).toHaveBeenLastCalledWith({ fromCamera: false, multiple: true });
});

test('whoever was asked before the first upload is not asked again at the next visit', async () => {
  const setup = { 'upload-settings': { first_prompt_needed: true } };
  const { open, opening, page, settings } = await openPage({ canOpenPicker: false, setup });
  await opening;
  page.close();
  page.app.deps.canOpenPicker = () => true;
  // Puts the need for the question into the cache, so that the next page can ask at once.
  await uploadSettingsOf(page.app).refresh({ force: true });
  open.mockClear();
  for (let visit = 0; visit < 2; visit++) {
    const next = new BatchUploadState(page.app, () => {});
    await next.load();
    await vi.waitFor(() => expect(next.setup.isLoading.value).toBe(false));
    next.close();
    // From here on the service reports the question as settled. The second visit must therefore
    // stay quiet, and the count covers both visits.
    settings['upload-settings'] = {};
  }
  expect(open).toHaveBeenCalledOnce();
});

test('what another phone has settled since is not asked for again, which would undo it', async () => {
  const { open, opening, page, settings } = await openPage({ canOpenPicker: false });
  await opening;
  page.close();
  // The cache is made to say that the question is due, and then the service changes its mind. The
  // page has to go by the service's present answer before it asks.
  settings['upload-settings'] = { first_prompt_needed: true };
  await uploadSettingsOf(page.app).refresh({ force: true });
  settings['upload-settings'] = {};
  page.app.deps.canOpenPicker = () => true;
  open.mockClear();
  const next = new BatchUploadState(page.app, () => {});
  await next.load();
  expect(open).not.toHaveBeenCalled();
  next.close();
});

test('who has turned down the question for a phone number is not asked again at the next visit', async () => {
  const { app, open, opening, page, queue } = await openPage({ canOpenPicker: false });
  await opening;
  open.mockClear();
  // Ends in the same gate error as a refused upload. It is cleared only after the dialog is
  // through, so the wait below makes sure that the handling is over.
  queue.messages.tellEnd(new ApiError(403, 'phone_verification_required', '请绑定手机号'));
  await vi.waitFor(() => expect(queue.messages.gateError.value).toBeUndefined());
  expect(open).toHaveBeenCalledOnce();
  page.close();
  const next = new BatchUploadState(app, () => {});
  await next.load();
  expect(open).toHaveBeenCalledOnce();
  next.close();
});

test('a picture is not published before it is known whether its original is kept, and then it is', async () => {
  const { page, queue, service } = await openPage({ picked: [photo('a.jpg')] });
  await settled('list', page);
  const item = queue.items.value[0]!;
  const answer = deferred<JsonObject>();
  vi.spyOn(queue.api, 'fetchOriginalArchiveEligibility').mockReturnValue(answer.promise);
  // Left pending on purpose: while the eligibility is unknown, `submit` must turn the picture away
  // without marking it as requested.
  const asking = page.actions.originalArchive.toggleOriginalArchive(item, true);
  await page.submit(item);
  expect(item.now.submitRequested).toBe(false);
  answer.resolve({ allowed: true });
  await asking;
  await page.submit(item);
  expect(item.now.submitRequested).toBe(true);
  await vi.waitFor(() => expect(service.works.size).toBe(1));
  expect([...service.works.values()].map(({ form }) => form.original_archive)).toEqual(['1']);
});

test('after a membership has ended, its untouched files can stay behind and the pictures go out', async () => {
  const { open, page, queue, service } = await openPage({ picked: [photo('a.jpg'), photo('b.jpg')] });
  await settled('list', page);
  const { items } = queue;
  for (const item of items.value) queue.editItem(item, { originalArchive: true });
  const refusal = { status: 403, json: { ok: false, code: 'membership_required', message: '会员功能' } };
  const wantsOriginals = () => items.value.some(({ now }) => now.originalArchive);
  // Refuses as long as one picture still wants its untouched file, so publishing succeeds only
  // after the wish is dropped.
  service.trouble = (what) => (what === 'POST /api/upload' && wantsOriginals() ? refusal : undefined);
  open.mockClear();
  await page.submit(items.value[0]!);
  await vi.waitFor(() => expect(open).toHaveBeenCalledOnce());
  await vi.waitFor(() => expect(queue.messages.gateError.value).toBeUndefined());
  expect([items.value[0]!.now.stage, wantsOriginals()]).toEqual(['failed', true]);
  // The first dialog got no answer, which leaves the picture failed and its wish in place. Now the
  // user agrees, and this covers both pictures: the second goes out unasked, which makes two
  // dialogs in all.
  open.mockResolvedValue(true);
  await page.retry(items.value[0]!);
  await vi.waitFor(() => expect(service.works.size).toBe(1));
  await page.submit(items.value[1]!);
  await vi.waitFor(() => expect(service.works.size).toBe(2));
  expect(open).toHaveBeenCalledTimes(2);
});

test('a picture that was on its way when the user let its untouched file go is not asked about again', async () => {
  const { open, page, queue, service } = await openPage({ picked: [photo('a.jpg'), photo('b.jpg')] });
  await settled('list', page);
  const { items } = queue;
  for (const item of items.value) queue.editItem(item, { originalArchive: true });
  const refusal = { status: 403, json: { ok: false, code: 'membership_required', message: '会员功能' } };
  const [choice, underWay] = [deferred<boolean>(), deferred<typeof refusal>()];
  // The first request is refused at once and the second stays under way. Later requests find the
  // list empty and reach the service.
  const answers = [refusal, underWay.promise];
  service.trouble = (what) => (what === 'POST /api/upload' ? answers.shift() : undefined);
  open.mockClear();
  open.mockReturnValue(choice.promise);
  page.submitAll();
  await vi.waitFor(() => expect(answers).toEqual([]));
  choice.resolve(true);
  await vi.waitFor(() => expect(items.value.some(({ now }) => now.originalArchive)).toBe(false));
  // This refusal belongs to a request sent before the user's choice. It has to lead to another try
  // without the untouched file, not to a second dialog.
  underWay.resolve(refusal);
  await vi.waitFor(() => expect(service.works.size).toBe(2));
  expect(open).toHaveBeenCalledOnce();
});

test('a picture whose draft went from another phone becomes a work here only when the user wants a second one', async () => {
  const { open, page, queue, service } = await openPage({ picked: [photo('a.jpg')] });
  await settled('list', page);
  const item = queue.items.value[0]!;
  // Plays the other phone: the draft is gone, and this window can't tell whether it became a work.
  service.drafts.clear();
  await page.submit(item);
  await vi.waitFor(() => expect(item.now.stage).toBe('failed'));
  open.mockResolvedValue(false);
  await page.retry(item);
  // Saying no must leave everything as it was, without even a new draft. Only the yes below
  // creates one and publishes it.
  expect([item.now.stage, service.drafts.size]).toEqual(['failed', 0]);
  open.mockResolvedValue(true);
  await page.retry(item);
  await vi.waitFor(() => expect(service.works.size).toBe(1));
});

test('a refused picture is not published again before what it is being given is there', async () => {
  const { page, queue, service } = await openPage({ picked: [photo('a.jpg')] });
  await settled('list', page);
  const item = queue.items.value[0]!;
  const refusal = { status: 400, json: { ok: false, code: 'bad_request', message: '不行' } };
  service.trouble = (what) => (what === 'POST /api/upload' ? refusal : undefined);
  await page.submit(item);
  await vi.waitFor(() => expect(item.now.errorMessage).toBe('不行'));
  const answer = deferred<JsonObject>();
  vi.spyOn(queue.api, 'fetchOriginalArchiveEligibility').mockReturnValue(answer.promise);
  // While this is open, a retry has to leave the picture failed, or it would go out without the
  // choice being made.
  const asking = page.actions.originalArchive.toggleOriginalArchive(item, true);
  await page.retry(item);
  expect(item.now.stage).toBe('failed');
  answer.resolve({ allowed: true });
  await asking;
  await page.retry(item);
  // Checked right after the retry, while the request is still on its way: the service goes on
  // refusing, so the stage wouldn't last.
  expect(item.now).toMatchObject({ stage: 'uploading', originalArchive: true });
});
