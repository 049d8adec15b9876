/*
 * Follows a video from its upload to the finished pictures, against a service imitated in memory.
 * `openVideo` stops before the upload, and `openChoice` goes on until the frames are there. The
 * crop page, the work on pixels and the notices are replaced, and what they return comes from
 * `phone`; the states, the frames and `VideoApi` are the real ones. What the service still stores
 * can be read from `kept`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { testClient } from '../../net/test-client.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import type { IncomingImage } from '../queue/upload-item.ts';
import { UploadConfig } from '../upload-config.ts';
import { FrameViewerState } from './frame-viewer-state.ts';
import { VideoApi } from './video-api.ts';
import { VideoFramesState } from './video-frames-state.ts';

/**
 * Hoisted because vitest moves `vi.mock` above the imports, and the factories use this object. A
 * test sets `border` or `crop` before the code asks for it; `undefined` means no border found, or
 * a crop page left without a choice.
 */
const phone = vi.hoisted(() => ({
  border: undefined as Promise<object> | undefined,
  crop: undefined as Promise<object | undefined> | undefined,
  notices: [] as string[],
}));
vi.mock('../pictures/cut-picture.ts', () => ({
  findBlackBorder: () => phone.border,
  // The text of the cut tells which part was used: a width of 7 gives "part 7".
  cutPicture: async (_: object, { w }: PixelRect) => ({ name: 'cut.png', blob: new Blob([`part ${w}`]) }),
}));
vi.mock('../crop/crop-page.tsx', () => ({ showCropPage: () => phone.crop }));
vi.mock('../../ui/layers/dialogs.tsx', () => ({
  showNoticeDialog: async (text: string) => void phone.notices.push(text),
}));
// Replaces the fields but keeps the object, since the mocks hold on to it.
beforeEach(() => Object.assign(phone, { border: undefined, crop: undefined, notices: [] }));
afterEach(() => void vi.restoreAllMocks());

const part = (w: number) => ({ x: 0, y: 0, w, h: 1 });

/** A service that keeps one video and its pictures. `answers` replace its own. */
async function openVideo(answers: Record<string, TestAnswer | Promise<TestAnswer>> = {}, name = 'a.b.mp4') {
  // Holds "film" for the upload and "frames" for the analysis, the same words that serve as
  // tokens.
  const kept = new Set<string>();
  const { client, phone: device } = await testClient(async ({ method, url }) => {
    const what = `${method} ${url.pathname}`;
    // Looked up for each request, so a test can change `answers` later on. A promise holds the
    // reply back until the test resolves it.
    const answer = await answers[what];
    // A fault returns before `kept` is touched, as if the request had not arrived. Other replaced
    // answers are returned after it, so an upload answered without a token still leaves "film"
    // behind.
    if (answer && 'fault' in answer) return answer;
    if (method === 'DELETE') kept.delete(url.pathname.split('/').at(-1)!);
    if (what === 'POST /api/video/upload') kept.add('film');
    if (what === 'POST /api/video/analyze') kept.add('frames');
    if (answer) return answer;
    if (what.startsWith('GET /frames/')) return { text: what, type: 'image/jpeg' };
    const items = [0, 0.5, 1, 1.5].map((time, place) => ({ url: `/frames/${place}`, time }));
    return { json: { ok: true, upload_token: 'film', token: 'frames', items } };
  });
  const done: (readonly IncomingImage[])[] = [];
  const video = { name, blob: new Blob(['a film']) };
  const state = new VideoFramesState(
    new VideoApi(client, device.deps),
    video,
    new UploadConfig(),
    (pictures) => {
      done.push(pictures);
      // Closing after the pictures have arrived sets off the clean-up.
      state.close();
    },
  );
  return { state, done, kept, device };
}

async function openChoice(answers?: Record<string, TestAnswer | Promise<TestAnswer>>, name?: string) {
  const opened = await openVideo(answers, name);
  await opened.state.load();
  await opened.state.analyze();
  const choice = opened.state.choice.value!;
  return { ...opened, choice, frames: choice.frames };
}

const textOf = async (picture: Blob | undefined) => picture && (await picture.text());

test.each<[string, 'POST /api/video/upload' | 'POST /api/video/analyze']>([
  ['while the film is sent', 'POST /api/video/upload'],
  ['while it is looked through', 'POST /api/video/analyze'],
])('who leaves %s leaves nothing with the service', async (_, request) => {
  const late = deferred<TestAnswer>();
  const { state, kept } = await openVideo({ [request]: late.promise });
  const upload = state.load();
  // The second case needs a complete upload, or `analyze` would return at once for lack of a
  // token. In the first the upload is still held back, so waiting here would never end.
  if (request !== 'POST /api/video/upload') await upload;
  const analysis = state.analyze();
  state.close();
  late.resolve({ json: { ok: true, upload_token: 'film', token: 'frames' } });
  await Promise.all([upload, analysis]);
  // The clean-up runs in the background and gives no promise to wait for, so the set is checked
  // until it is empty.
  await vi.waitFor(() => expect([...kept]).toEqual([]));
});

test('who leaves without a network leaves nothing with the service once there is one', async () => {
  const answers: Record<string, TestAnswer> = {};
  const { device, done, choice, kept } = await openChoice(answers);
  // With all pictures on the phone, `choice.load` gets by without a network.
  await Promise.all(choice.frames.map((frame) => choice.pictures.read(frame)));
  device.isOnline = false;
  for (const path of ['analysis/frames', 'upload/film'])
    answers[`DELETE /api/video/${path}`] = { fault: 'socket' };
  await choice.load();
  // One listener, not two: the upload is deleted only after the analysis, whose request is still
  // waiting.
  await vi.waitFor(() => expect(device.networkBack.size).toBe(1));
  expect([done.length, kept.size]).toEqual([1, 2]);
  // From here on the service gives its own answers again.
  for (const request of Object.keys(answers)) delete answers[request];
  device.isOnline = true;
  for (const tell of device.networkBack) tell();
  await vi.waitFor(() => expect([...kept]).toEqual([]));
});

test('what fails says so; the film that is there can be looked through again', async () => {
  // The reply says `ok` but has no `upload_token`, which counts as a failed upload.
  const lost = await openVideo({ 'POST /api/video/upload': { json: { ok: true } } });
  await lost.state.load();
  expect(lost.state.uploadText.value).toBe('视频上传失败，请重新选择视频。');
  await lost.state.analyze();
  // "frames" would be here too if the analysis had been requested without a token.
  expect([...lost.kept]).toEqual(['film']);

  const refusal = { status: 422, json: { ok: false, code: 'video_unreadable', message: '读不出画面' } };
  const answers: Record<string, TestAnswer> = { 'POST /api/video/analyze': refusal };
  const { state } = await openVideo(answers);
  await state.load();
  await state.analyze();
  expect([state.analysisText.value, state.busy.value]).toEqual(['读不出画面', false]);
  delete answers['POST /api/video/analyze'];
  await state.analyze();
  expect(state.choice.value?.frames).toHaveLength(4);
});

test('every example takes the lighting diagram along, wherever in the film it stands', async () => {
  // Every frame has a border in this test, so each one that gets a role is cut to "part 7".
  phone.border = Promise.resolve(part(7));
  const { choice, done, frames, kept } = await openChoice();
  choice.toggleRole(frames[0]!, 'example');
  await choice.load();
  // An example without a lighting diagram brings a notice, and nothing is handed over.
  expect([phone.notices.length, done.length]).toEqual([1, 0]);

  choice.toggleRole(frames[1]!, 'lighting');
  choice.toggleRole(frames[2]!, 'lighting');
  // The diagram has moved to frame 2; frame 1 loses the role but stays selected.
  expect(frames[1]!.now).toMatchObject({ role: undefined, isSelected: true });
  choice.toggleRole(frames[3]!, 'example');
  // Deselects frame 1. As the diagram isn't numbered either, frames 0 and 3 become 001 and 002.
  frames[1]!.toggle();
  // All four have had a role at some time, frame 1 included.
  await vi.waitFor(() => expect(frames.filter(({ now }) => now.edited)).toHaveLength(4));
  // Back to the picture as loaded, so the second name must end in "jpg" while the first keeps
  // "png".
  frames[3]!.change({ edited: undefined });
  await choice.load();
  const [pictures] = done;
  expect(pictures!.map(({ name, lighting }) => [name, lighting?.fileName])).toEqual([
    ['a.b_frame_001.png', 'a.b_lighting.png'],
    ['a.b_frame_002.jpg', 'a.b_lighting.png'],
  ]);
  expect(pictures![0]!.lighting).toBe(pictures![1]!.lighting);
  await vi.waitFor(() => expect([...kept]).toEqual([]));
});

test('a frame that does not come leaves the others as they are, and can be loaded again', async () => {
  const answers: Record<string, TestAnswer> = { 'GET /frames/1': { fault: 'socket' } };
  const { choice, done, kept } = await openChoice(answers);
  await choice.load();
  // One notice, no result, and both tokens still stored, because the page stays open for another
  // try.
  expect([phone.notices.length, done.length, choice.busy.value, kept.size]).toEqual([1, 0, false, 2]);
  delete answers['GET /frames/1'];
  await choice.load();
  expect(await Promise.all(done[0]!.map(({ picture }) => textOf(picture)))).toEqual(
    [0, 1, 2, 3].map((place) => `GET /frames/${place}`),
  );
});

test('taking all or none takes the roles along', async () => {
  const { choice, frames } = await openChoice();
  choice.toggleRole(frames[0]!, 'example');
  choice.toggleAll();
  expect([choice.selectedCount.value, frames[0]!.now.role]).toEqual([0, undefined]);
  choice.toggleAll();
  expect(choice.isAllSelected.value).toBe(true);
});

test("borders that are found late don't undo what the user has done to the frame", async () => {
  const { choice, frames } = await openChoice();
  const [first, second] = frames;
  // Loaded beforehand, so that for this frame only the border is still awaited.
  await choice.pictures.read(first!);
  const border = deferred<object>();
  phone.border = border.promise;
  choice.toggleRole(first!, 'example');
  choice.toggleRole(second!, 'lighting');
  const viewer = new FrameViewerState(frames, choice.pictures, 0);
  phone.crop = Promise.resolve(part(3));
  // The crop gives the frame a new picture, so the border found later belongs to an older one.
  await viewer.crop();
  viewer.step(1);
  viewer.restore();
  border.resolve(part(9));
  // One turn of the timer lets the waiting promises run. A dropped result leaves nothing else to
  // wait for.
  await new Promise((resolve) => setTimeout(resolve));
  expect([await textOf(first!.picture), second!.now.edited]).toEqual(['part 3', undefined]);
});

test('a part is cut out of the frame in which it was chosen', async () => {
  const { choice, frames } = await openChoice();
  const chosen = deferred<object | undefined>();
  phone.crop = chosen.promise;
  const viewer = new FrameViewerState(frames, choice.pictures, 2);
  const cropping = viewer.crop();
  // Ignored, because the crop is still open and the state is busy.
  viewer.step(1);
  expect(viewer.index.value).toBe(2);
  chosen.resolve(part(5));
  await cropping;
  expect([await textOf(frames[2]!.picture), frames[3]!.now.edited]).toEqual(['part 5', undefined]);
  // Works again now, reaches the last frame and clears the message about the crop.
  viewer.step(1);
  expect([viewer.index.value, viewer.canGoOn.value, viewer.statusText.value]).toEqual([3, false, '']);
});
