/*
 * Runs `ItemActions` against a real upload queue and a test service that answers by request path.
 * Dialogs, messages and picture cutting are replaced: `openItem` hands out prepared dialog
 * answers, `said` collects the messages, and `cutting` decides what the cutter finds. Several
 * tests hold a reply back or change the replies midway, to see what happens to a picture that
 * changes while an action waits. They check the picture's state as well as what the user is told.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import type { JsonObject } from '../../values/json.ts';
import { addPhotos, testUploads, until } from '../queue/test-uploads.ts';
import { parsePlaceSuggestion } from '../upload-draft.ts';
import { ItemActions } from './item-actions.ts';

/**
 * `vi.mock` is moved above the imports, so whatever its factory uses has to be made by
 * `vi.hoisted`. The mock keeps hold of this very array, which is why it is emptied between tests
 * and not replaced.
 */
const said = vi.hoisted((): string[] => []);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));
const cutting = vi.hoisted(() => ({
  rest: undefined as object | undefined,
  part: undefined as Blob | undefined,
}));
// The cutter's two results are read at call time. Without `rest` there is no border; with `rest`
// but no `part` the cut yields nothing, which stands for a picture that is too large.
vi.mock('../pictures/cut-picture.ts', () => ({
  findBlackBorder: async () => cutting.rest,
  cutPicture: async () => cutting.part && { name: 'a.png', blob: cutting.part },
}));

beforeEach(() => {
  said.length = 0;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => void vi.restoreAllMocks());

/** One stored picture. `replies` has the service's replies by path, `answers` the user's to each dialog. */
async function openItem(
  replies: Record<string, TestAnswer | Promise<TestAnswer>> = {},
  answers: unknown[] = [],
) {
  // A request reads like 'POST /api/places', so the second word is its path. Paths missing from
  // `replies` get the service's normal answer. The lookup happens on each request, so a test may
  // change `replies` after this call. Every opened layer takes the next of `answers`; once they
  // run out it gets `undefined`, like a dialog closed without an answer.
  const { queue, service } = await testUploads();
  const [item] = await addPhotos(queue, 'a.jpg');
  service.trouble = (request) => replies[request.split(' ')[1]!];
  const { app } = await testApp(service.answer);
  vi.spyOn(layers, 'open').mockImplementation(async () => answers.shift() as undefined);
  return { actions: new ItemActions(app, queue), item: item!, queue, service };
}

const json = (reply: JsonObject): TestAnswer => ({ json: { ok: true, ...reply } });
const refused: TestAnswer = { status: 400, json: { ok: false, code: 'bad_place', message: '不能新增' } };

test('a place that the library lacks is proposed before the picture has it', async () => {
  // This reply has a city code but no city name. The 杭州 expected below can therefore only come
  // from the suggestion.
  const place = { place_id: 7, name: '会展中心', city_code: '330100' };
  const nearby = { name: '会展中心', city_code: '330100', city_name: '杭州', is_new: true, ref: 'x1' };
  const replies: Record<string, TestAnswer> = { '/api/places': refused };
  const { actions, item } = await openItem(replies);
  await actions.choosePlaceSuggestion(item, parsePlaceSuggestion(nearby)!);
  expect([item.now.place, said]).toEqual([undefined, ['不能新增']]);
  replies['/api/places'] = json({ place });
  await actions.choosePlaceSuggestion(item, parsePlaceSuggestion(nearby)!);
  expect(item.now.place).toMatchObject({ placeId: 7, cityCode: '330100', cityName: '杭州' });
  actions.clearItemPlace(item);
  expect(item.now.place).toBeUndefined();
});

// The second row makes the first attempt to store the draft again fail, so that the removal also
// has to survive a repeated attempt.
test.each([undefined, 'lost'] as const)(
  'a place that was removed stays so when the photo has to be stored again, the answer being %s',
  async (trouble) => {
    const { actions, item, queue, service } = await openItem();
    // The service has an automatic place for this picture. It must not come back after the user
    // has cleared it.
    service.found = { place_auto: true, place: { place_id: 7, name: '外滩' } };
    actions.clearItemPlace(item);
    queue.tags.toggleItemTag(item, 11);
    service.storageStatus = { status: 'failed' };
    queue.requestSubmit(item);
    await until(() => item.now.stage === 'failed');
    service.storageStatus = { status: 'ready' };
    let left = 1;
    // `left` counts down only for this request, because `&&` stops at other ones. The first draft
    // request finds 1 and gets the trouble, the second finds 0 and goes through.
    service.trouble = (what) => (what === 'POST /api/upload-drafts' && left-- > 0 ? trouble : undefined);
    queue.retryItem(item);
    await until(() => item.now.stage === 'done');
    expect([...service.works.values()].at(-1)!.form.place_id).toBeUndefined();
  },
);

test('only the label that stands in the file itself is asked about before the mark goes', async () => {
  const { actions, item, queue } = await openItem({}, [false, true]);
  const turnOff = async () => {
    await actions.setItemAiArtwork(item, false);
    return item.now.isAiArtwork;
  };
  queue.editItem(item, { isAiArtwork: true, aiLabelDetected: true });
  // The first answer, false, keeps the mark; the second, true, lets it go. After that the label no
  // longer stands in the file, so no third dialog opens and the count stays at 2.
  expect([await turnOff(), await turnOff()]).toEqual([true, false]);
  queue.editItem(item, { isAiArtwork: true, aiLabelDetected: false });
  expect([await turnOff(), vi.mocked(layers.open).mock.calls.length]).toEqual([false, 2]);
});

// The outcome lists whether the original is kept, the error text and whether membership is
// offered. The third row shows that `enabled: false` outweighs `vip_only`: membership is not
// offered for something that is closed to members too.
test.each<[string, TestAnswer, unknown]>([
  ['who may', json({ allowed: true }), [true, '', false]],
  ['members only', json({ vip_only: true, message: '会员可用' }), [false, '会员可用', true]],
  ['not now', json({ vip_only: true, enabled: false }), [false, '上传无损原图暂未开放。', false]],
  ['no network', { fault: 'socket' }, [false, '网络连接失败，请检查网络后重试。', false]],
])('an untouched original is kept for those whom the service allows it: %s', async (_, reply, outcome) => {
  const { actions, item } = await openItem({ '/api/upload/original-archive/eligibility': reply });
  const { originalArchive: archive } = actions;
  await archive.toggleOriginalArchive(item, true);
  expect([item.now.originalArchive, archive.errorText.value, archive.offersMembership.value]).toEqual(
    outcome,
  );
  // Turning the choice off also clears the error text left by a refusal.
  await archive.toggleOriginalArchive(item, false);
  expect([item.now.originalArchive, archive.errorText.value]).toEqual([false, '']);
});

/**
 * One category of each kind: a settled tag, a guess, and a plain list of tags.
 */
const categories = {
  1: { state: 'auto', tag_id: 12 },
  2: { state: 'guess', tag_id: 21 },
  3: { tag_ids: [31] },
};
const recognised = { tag_ids: [12], local_model_review: { run_id: 'r1', categories } };

test('tags that are recognised anew replace those chosen by hand', async () => {
  // This first reply has neither a run id nor any tag ids at the top. It is turned down as
  // invalid, and the picture keeps 21 and 11.
  const replies = { '/api/ai-local-tag': json({ tag_ids: [], local_model_review: { categories } }) };
  const { actions, item, queue } = await openItem(replies, [true, true]);
  queue.tags.toggleItemTag(item, 11);
  await actions.retagging.runLocalRetag(item);
  expect(actions.retagging.statusText.value).toBe('本地模型返回的结果无效，请稍后重试。');
  expect([...item.tags.ids.value]).toEqual([21, 11]);
  replies['/api/ai-local-tag'] = json(recognised);
  await actions.retagging.runLocalRetag(item);
  // Of the earlier tags, 11 gives way to the recognised 12, while 21 is there as the guess for
  // category 2 and 31 is added.
  expect([...item.tags.ids.value].sort()).toEqual([12, 21, 31]);
  expect([actions.retagging.statusText.value, [...item.now.tagSuggestion.guesses]]).toEqual(['', [[2, 21]]]);
});

test('what is chosen while tags are being recognised anew stays', async () => {
  const answer = deferred<TestAnswer>();
  const { actions, item, queue, service } = await openItem({ '/api/ai-local-tag': answer.promise }, [true]);
  const retagging = actions.retagging.runLocalRetag(item);
  // Waits until the request is out, so that the tag below is chosen between the request and its
  // answer.
  await vi.waitFor(() => expect(service.requests.at(-1)).toContain('ai-local-tag'));
  queue.tags.toggleItemTag(item, 11);
  answer.resolve(json(recognised));
  await retagging;
  // The 11 chosen meanwhile holds its ground against the recognised 12. The 31 of another category
  // is still added.
  expect([...item.tags.ids.value].sort()).toEqual([11, 21, 31]);
});

test('a picture that is on its way to the public gets no other tags any more', async () => {
  const answer = deferred<TestAnswer>();
  const { actions, item, queue, service } = await openItem({ '/api/ai-local-tag': answer.promise }, [true]);
  queue.tags.toggleItemTag(item, 11);
  const retagging = actions.retagging.runLocalRetag(item);
  await vi.waitFor(() => expect(service.requests.at(-1)).toContain('ai-local-tag'));
  // Submitting while the answer is pending closes the picture to the result: the tags stay 21 and
  // 11, without 12 or 31.
  queue.requestSubmit(item);
  answer.resolve(json(recognised));
  await retagging;
  expect([...item.tags.ids.value]).toEqual([21, 11]);
});

test('without its black border a picture is stored anew; where that can not be, it stays', async () => {
  const { actions, item } = await openItem();
  const before = item.now.source;
  const trim = async (rest: object | undefined, part?: Blob) => {
    // Sets both values on each call, so an omitted `part` wipes the one from the call before.
    Object.assign(cutting, { rest, part });
    await actions.trimItemBlackBorder(item);
    return said.pop();
  };
  expect(await trim(undefined)).toBe('没有检测到可去除的黑边。');
  expect(await trim({})).toMatch('图片太大');
  expect(item.now.source).toBe(before);
  // Deliberately not awaited: the check that follows needs the mark to be set before the action
  // first waits.
  const cut = trim({}, new Blob(['new']));
  // Until it is cut it must not be published.
  expect(actions.isBeingCut(item)).toBe(true);
  expect([await cut, actions.isBeingCut(item)]).toEqual(['黑边已去除。', false]);
  // The replaced picture has the cutter's file name and goes through storing again, hence
  // 'staging'.
  expect([item.now.source.name, item.now.stage, actions.busy.value]).toEqual(['a.png', 'staging', false]);
});
