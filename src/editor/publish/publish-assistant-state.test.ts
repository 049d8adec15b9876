/*
 * Runs the assistant against a small service and a phone made for the test, from tapping works to
 * writing texts and saving pictures. Each test opens its own assistant through one helper, which
 * answers the fixed requests itself and leaves requests for a text to the test. The helper hands
 * back the log of those requests, the means to change later answers, and short ways to tap works
 * and enter the caption step. The tests then compare what was sent, what the state shows and what
 * it says would be lost.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { PublishAssistantState } from './publish-assistant-state.ts';

/**
 * Vitest moves the mock below above the imports, so the object it returns must be created just as
 * early. Dialogs are answered with yes unless a test sets another answer.
 */
const dialogs = vi.hoisted(() => ({ showConfirmDialog: vi.fn(async () => true) }));
vi.mock('../../ui/layers/dialogs.tsx', () => dialogs);

interface Sent {
  readonly path: string;
  readonly key: string | undefined;
  readonly body: JsonObject;
}

const work = (image_id: string, more: JsonObject = {}) => ({
  image_id,
  thumb_url: `/t/${image_id}`,
  ...more,
});

/** An assistant with a small service. `write` replies to requests for a text. */
async function openAssistant(write: (sent: Sent) => TestAnswer | Promise<TestAnswer>, canEdit = false) {
  const sent: Sent[] = [];
  // Replies for the coming tag checks, taken from the front. Once the queue is empty, the tags
  // agree.
  const checks: JsonObject[] = [];
  // An object, so that a test can change the status while the assistant is already running.
  const estimate = { status: 200 };
  const replies: Record<string, () => JsonObject> = {
    '/api/app/v1/publish/config': () => ({ limits: { max_images: 3 } }),
    '/api/profile/works': () => ({
      items: [work('a'), work('gone', { taken_down: true }), work('b'), work('c')],
    }),
    '/api/billing/ai/estimate': () => ({ maximum: 12, available: 50 }),
    '/api/publish-assist/tags': () => checks.shift() ?? { consistent: true },
    '/api/publish-caption/history': () => ({ items: [] }),
    '/api/publish-caption/focus': () => ({
      aspects: [{ code: 'role' }, { code: 'scene' }],
      presets: [{ code: 'even', focus: { role: 1, scene: '1' } }],
      focus: {},
      default: { role: 1, scene: 1 },
    }),
  };
  const { app, phone, opened } = await testApp(({ url, headers, json }) => {
    const { pathname } = url;
    // The end of the path is part of the pattern, so tags, history and focus are still answered
    // from the table. The request is logged before the reply is made, which lets `write` count its
    // own request in `sent`.
    if (/publish-(assist|caption)$/.test(pathname)) {
      const request = { path: pathname, key: headers?.['x-tavlo-idempotency-key'], body: json as JsonObject };
      sent.push(request);
      return write(request);
    }
    if (pathname.endsWith('estimate') && estimate.status !== 200) {
      return { status: estimate.status, json: { ok: false } };
    }
    // A path that is not in the table throws here, so an unexpected request cannot pass as an
    // empty reply.
    return { json: { ok: true, ...replies[pathname]!() } };
  });
  const photos = (count: number) =>
    Array.from({ length: count }, (_, index) => ({ name: `${index}.jpg`, blob: new Blob() }));
  let drawn = 0;
  // The draws differ from one another but are the same in each run: 1/97, 2/97 and so on up to
  // 96/97, then 0.
  phone.deps.random = () => (++drawn % 97) / 97;
  phone.deps.pickImages = async () => photos(2) as never;
  const losses: string[] = [];
  // The newest entry is what would be lost now; an empty string means nothing.
  phone.deps.unfinishedWork.askBeforeLeaving = (_owner, loss) => void losses.push(loss);
  const state = new PublishAssistantState({ ...app, isNativeFeatureOn: () => canEdit });
  onTestFinished(() => state.close());
  await state.load();
  // The service lists four works, one of them taken down. That leaves a, b and c at places 0, 1
  // and 2, which are the numbers given to `tap`.
  await vi.waitFor(() => expect(state.choice.works.value).toHaveLength(3));
  const tap = (...places: number[]) => {
    for (const place of places) state.choice.toggleWork(state.choice.works.value[place]!);
  };
  // Waits for the focus settings as well, because a text generated earlier would be asked for
  // without them.
  const enter = async () => {
    state.continueFromPick();
    await vi.waitFor(() => expect(state.captions.focus.config.value).toBeDefined());
    return state.captions.texts.value!;
  };
  return { state, sent, checks, estimate, opened, losses, tap, enter };
}

const caption = (title: string): TestAnswer => ({ json: { ok: true, titles: [title] } });
/**
 * An answer for the question about differing tags, for tests in which it plays no part.
 */
const never = async () => undefined;

test('works and photos share one limit; the service learns no more of photos than their number', async () => {
  const { state, sent, opened, tap, enter } = await openAssistant(() => caption('好'));
  // The order of the taps is kept, so c comes before a. With a limit of 3, only the first of the
  // two photos that the phone offers still fits.
  tap(2, 0);
  await state.choice.addDeviceImages();
  expect(state.choice.count.value).toBe(3);
  tap(1);
  expect(state.choice.count.value).toBe(3);
  expect(state.choice.entries().map(({ source }) => source.key)).toEqual(['w:c', 'w:a', 'd:1']);
  state.goToStep(2);
  // Without the native editor, step 2 opens the web page, which gets the ids of the works but
  // nothing of the photo.
  expect(opened).toEqual(['web /mini-apps/publish/edit?ids=c,a']);
  const texts = await enter();
  state.captions.settings.note.value = ' 初次 ';
  state.captions.settings.credits.摄影.value = '  ';
  await texts.generate(never);
  const common = {
    image_ids: ['c', 'a'],
    platform: 'xiaohongshu',
    style: 'casual',
    note: '初次',
    lang: 'zh',
  };
  const credits = { 出镜: '', 摄影: '', 后期: '' };
  // Two works and one photo make a publish_count of 3. No focus was saved, so the default goes
  // out; it carries the code “even” because that preset has the same levels, once its scene “1” is
  // read as a number.
  expect(sent[0]).toMatchObject({
    path: '/api/publish-caption',
    body: {
      ...common,
      credits,
      device_count: 1,
      publish_count: 3,
      focus: { role: 1, scene: 1 },
      focus_preset: 'even',
    },
  });
  state.captions.settings.choose({ bodyStyle: 'plain' });
  await texts.continueWithVideo();
  expect(sent[1]).toMatchObject({
    path: '/api/publish-assist',
    body: { kind: 'video', title_style: 'plain' },
  });
  expect(Object.keys(sent[1]!.body)).not.toContain('publish_count');
});

test('a late text never stands under other pictures, and the one under way for the same is waited for', async () => {
  const gate = deferred<void>();
  const { state, sent, tap, enter } = await openAssistant(async ({ body }) => {
    // Only the first request is held back; later ones are answered at once.
    if (sent.length === 1) await gate.promise;
    return caption(String(body.image_ids));
  });
  tap(0);
  const first = await enter();
  const writing = first.generate(never);
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  state.goToStep(1);
  // Going back and forth without changing the pictures keeps the same texts object, and with it
  // the request under way.
  expect(await enter()).toBe(first);
  // This returns while the gate is still closed, and the count below shows that nothing more was
  // sent.
  await first.generate(never);
  expect(sent).toHaveLength(1);

  state.goToStep(1);
  // Deselects a and selects b, so the pictures are different ones.
  tap(0, 1);
  const second = await enter();
  expect(second.busy.value).toBe(false);
  await second.generate(never);
  // The answer for a arrives after that for b is shown. It must stay with the first texts object.
  gate.resolve();
  await writing;
  expect(state.captions.texts.value?.caption.value).toMatchObject({ titles: ['b'] });
  expect(state.captions.copyText()).toBe('b');
});

test('who chose the free text never pays, whatever the service says later', async () => {
  const { state, sent, estimate, tap, enter } = await openAssistant(() => caption('好'));
  tap(0);
  const texts = await enter();
  const { captions } = state;
  // The AI text becomes the engine only once the estimate has arrived, so choosing the free one
  // earlier would not test a change.
  await vi.waitFor(() => expect(captions.engine.value).toBe('ai'));
  captions.settings.choose({ engine: 'template' });
  await texts.generate(never);
  state.goToStep(1);
  await (await enter()).generate(never);
  expect(sent.map(({ path }) => path)).toEqual(['/api/publish-assist', '/api/publish-assist']);

  captions.settings.choose({ engine: 'ai' });
  estimate.status = 503;
  state.goToStep(1);
  await enter();
  // The user chose the AI text, but without an estimate the engine falls back to the free one.
  await vi.waitFor(() => expect(captions.engine.value).toBe('template'));
  estimate.status = 200;
  captions.loadMissing();
  await vi.waitFor(() => expect(captions.canUseAi.value).toBe(true));
  // AI can be used again, yet the engine stays free until the user chooses once more.
  expect(captions.engine.value).toBe('template');
  captions.settings.choose({ engine: 'ai' });
  expect(captions.engine.value).toBe('ai');
});

test('a text whose answer was lost is asked for under the same key, another one under its own', async () => {
  const answers: TestAnswer[] = [
    { fault: 'socket' },
    { status: 402, json: { ok: false, code: 'insufficient_credits', message: '不够' } },
    caption('一'),
    caption('二'),
  ];
  const { sent, state, tap, enter } = await openAssistant(() => answers.shift()!);
  tap(0);
  const texts = await enter();
  await vi.waitFor(() => expect(state.captions.engine.value).toBe('ai'));
  await texts.generate(never);
  expect(texts.errorText.value).toContain('可以先看看“历史”');
  await texts.generate(never);
  expect(texts.errorText.value).toBe('积分不足：可以先充值积分，或把“方式”换成免费拼装。');
  // Two calls at the same time share one request, so five calls in this test lead to four
  // requests.
  await Promise.all([texts.generate(never), texts.generate(never)]);
  await texts.generate(never);
  expect(texts.caption.value).toMatchObject({ titles: ['二'], _ai: true });
  const keys = sent.map(({ key }) => key);
  expect(keys).toHaveLength(4);
  // The first answer was lost, so the second request repeats its key. The refusal with 402 was a
  // real answer, after which a new key is used: four requests, three different keys.
  expect(keys[1]).toBe(keys[0]);
  expect(new Set(keys).size).toBe(3);
});

test('works whose tags differ are shown until they agree or the user says that it is right so', async () => {
  const { state, sent, checks, tap, enter } = await openAssistant(() => caption('好'));
  const differ = { consistent: false };
  tap(0, 1);
  const texts = await enter();
  // Entering the step checks the tags by itself. Waiting for that keeps it from taking one of the
  // replies queued below.
  await vi.waitFor(() => expect(texts.tagsCheck.value).toBeDefined());
  const ask = vi.fn();
  checks.push(differ, differ, { consistent: true }, differ, differ);
  ask.mockResolvedValue('recheck');
  // The two calls act as one: the tags differ twice, which asks twice, and agree at the third
  // check, after which one text is requested.
  await Promise.all([texts.generate(ask), texts.generate(ask)]);
  expect([ask.mock.calls.length, sent.length]).toEqual([2, 1]);
  ask.mockResolvedValue(undefined);
  state.captions.setSeen(false);
  // Not awaited, since the call cannot end before the screen is seen again and the question is
  // answered.
  const generating = texts.generate(ask);
  await vi.waitFor(() => expect(texts.tagsCheck.value).toMatchObject(differ));
  // The user is on another screen, where the question must not appear.
  expect(ask).toHaveBeenCalledTimes(2);
  state.captions.setSeen(true);
  await generating;
  // The question came up once more, and leaving it without an answer sent nothing.
  expect([ask.mock.calls.length, sent.length]).toEqual([3, 1]);
  ask.mockResolvedValue('skip');
  await texts.generate(ask);
  expect(sent).toHaveLength(2);
});

test('what is saved follows the choice, and what was left unsaved is not said of other pictures', async () => {
  const { state, tap } = await openAssistant(() => caption('好'), true);
  tap(0, 1);
  state.continueFromPick();
  await state.enterCaptionStep();
  state.choice.works.value[1]!.delete();
  // Drawing a picture fails in this test.
  await state.saveAllImages();
  // Work b was deleted after the step was entered, so only a is left to save.
  expect(state.session.value?.images.value.map(({ source }) => source.workId)).toEqual(['a']);
  expect(state.exporter.value.errorText.value).toBe('保存失败，请稍后重试。');
  const saving = state.saveAllImages();
  // The error names pictures by their number, which can change in this step.
  state.goToStep(2);
  await saving;
  expect(state.exporter.value.errorText.value).not.toBe('');
  await state.enterCaptionStep();
  // On return, the error gives way to a text without picture numbers.
  expect(state.exporter.value.errorText.value).toBe('上次有图片没有保存。再点保存只补没保存的。');
});

test('a picture that was removed is not saved in the place of one that is gone', async () => {
  const { state, tap } = await openAssistant(() => caption('好'), true);
  const [gone, removed] = state.choice.works.value;
  tap(0, 1);
  state.continueFromPick();
  const session = state.session.value!;
  session.removeImage(session.images.value[1]!);
  await state.enterCaptionStep();
  gone!.delete();
  await state.saveAllImages();
  // One picture was deleted and the other removed in the editor; saving brings back neither.
  expect(session.images.value).toEqual([]);
  // When it is chosen again, the editor opens, where the user can mark it again.
  state.choice.toggleWork(removed!);
  state.continueFromPick();
  // Removing the picture had also deselected it, so the toggle above selects it again, alone, and
  // the editor opens at step 2.
  expect([state.step.value, session.images.value.length]).toEqual([2, 1]);
});

test('no text is written for a picture of which nothing is left; one that was cut can be chosen again', async () => {
  const { state, tap } = await openAssistant(() => caption('好'), true);
  const session = () => state.session.value!;
  const chosen = () => state.choice.entries().map(({ source }) => source.key);
  tap(0, 1);
  await state.choice.addDeviceImages();
  state.continueFromPick();
  const [first, second, photo] = session().images.value;
  // Cuts the first picture into a left half from 0 to 0.5 and a right half from 0.5 to 1.
  const pieces = [0, 0.5].map((left) => {
    const recipe = { kind: 'slice', parent: first!.capture(), rect: [left, 0, left + 0.5, 1] } as const;
    return session().newDerivedImage({ kind: 'slice', recipe });
  });
  // Puts both halves in the place of the one picture at index 0, which makes four: two halves,
  // work b and the photo.
  session().replaceImages(0, pieces, 1);
  for (const piece of pieces) session().markEdited(piece, 'slice');
  for (const image of [pieces[0], second, photo]) session().removeImage(image!);
  // The right half is still there, so work a stays chosen. Nothing is left of work b or the photo,
  // and both are deselected.
  expect(chosen()).toEqual(['w:a']);
  // Work 0 is deselected and selected again.
  state.goToStep(1);
  tap(0, 0, 1);
  state.continueFromPick();
  // An uncut picture has an empty kind and is shown by its key. The half that was left stays in
  // front, and a comes back whole behind it.
  expect(session().images.value.map(({ kind, source }) => kind || source.key)).toEqual([
    'slice',
    'w:a',
    'w:b',
  ]);
});

test('the next post has nothing of the last one but the settings', async () => {
  const { state, sent, tap } = await openAssistant(() => caption('好'), true);
  const { settings } = state.captions;
  const firstSession = state.session.value!;
  tap(0, 1);
  state.continueFromPick();
  firstSession.markEdited(firstSession.images.value[0]!, 'slice');
  firstSession.collage.change({ margin: 20 });
  await state.enterCaptionStep();
  settings.note.value = '给林夏的';
  for (const name of Object.values(settings.credits)) name.value = '林夏';
  settings.choose({ platform: 'douyin' });
  state.exporter.value.setFormat('png');
  const writing = state.captions.texts.value!;
  state.goToStep(1);
  // Nothing is selected any more, but an edited picture is left.
  tap(0, 1);
  expect(state.hasPictures.value).toBe(true);
  // The first answer is no, which must leave the session as it was; the next one is yes again.
  dialogs.showConfirmDialog.mockResolvedValueOnce(false);
  await state.endPost();
  expect(state.session.value).toBe(firstSession);
  await state.endPost();
  expect([state.hasPictures.value, state.loss.value, writing.isShown]).toEqual([false, '', false]);

  tap(0);
  state.continueFromPick();
  const session = state.session.value!;
  // One picture, no edits, and a margin back at 0 instead of 20.
  expect([session.images.value.length, session.hasEdits.value, session.collage.look.value.margin]).toEqual([
    1,
    false,
    0,
  ]);
  await state.enterCaptionStep();
  await state.captions.texts.value!.generate(never);
  // The note and the first credit belong to the finished post and are emptied. The other two
  // credits, the platform and the format count as settings and stay.
  expect(sent[0]!.body).toMatchObject({
    note: '',
    credits: { 出镜: '', 摄影: '林夏', 后期: '林夏' },
    platform: 'douyin',
    edit: { edited: false, tools: [] },
  });
  expect(state.exporter.value.formatFor(session)).toBe('png');
});

test('leaving is asked about while something would be lost, and not once the album has it all', async () => {
  const { state, losses, tap } = await openAssistant(() => caption('好'), true);
  // Saving is replaced, because only its result matters here: true means that the album has all
  // pictures.
  const save = vi.spyOn(state.exporter.value, 'saveAllImages').mockResolvedValue(true);
  const { note, credits } = state.captions.settings;
  const write = (text: string) => {
    note.value = text;
  };
  tap(0);
  state.continueFromPick();
  expect(losses.at(-1)).toBe('');
  // A single chosen picture does not count as a loss, but a second one does.
  tap(1);
  expect(losses.at(-1)).toBe('现在更新，发布助手里的选图就没有了。');
  tap(1);
  credits.摄影.value = '林夏';
  expect(state.loss.value).toBe('填写的文字就没有了。');
  tap(1);
  state.continueFromPick();
  const session = state.session.value!;
  session.markEdited(session.images.value[0]!, 'slice');
  expect(state.loss.value).toBe('选图、修图、填写的文字就没有了。');
  await state.enterCaptionStep();
  await state.saveAllImages();
  expect(state.loss.value).toBe('');
  // Each pair makes a change and takes it back. The loss must vanish again, so it has to depend on
  // a comparison with what was saved and not on the mere fact of a change.
  for (const [change, takeBack] of [
    [() => write('初次'), () => write('')],
    [
      () => session.moveImage(session.images.value[0]!, 1),
      () => session.moveImage(session.images.value[1]!, -1),
    ],
    [() => session.collage.change({ gap: 0 }), () => session.collage.change({ gap: 8 })],
    [() => tap(2), () => tap(2)],
  ] as const) {
    change();
    expect(state.loss.value).not.toBe('');
    takeBack();
    expect(state.loss.value).toBe('');
  }
  // After a save that failed, the new note still counts as unsaved.
  save.mockResolvedValue(false);
  write('初次');
  await state.saveAllImages();
  expect(losses.at(-1)).not.toBe('');
  state.close();
  // Closing withdraws the warning, though the note was never saved.
  expect(losses.at(-1)).toBe('');
});
