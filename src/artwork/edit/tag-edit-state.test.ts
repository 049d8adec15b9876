/*
 * Runs `TagEditState` against a small imitation of the service that keeps one work and a tag
 * catalogue and really applies the changes it receives. Tests alter `service.work` to play another
 * phone, and set `refuse` or `loseAnswer` to make the next change fail or go unanswered. Most
 * checks then compare the bodies in `sent()`, since what is left out of a request matters as much
 * as what is in it. Dialogs and snack messages are replaced by queues and lists shared by the
 * whole file.
 */
import { expect, test, vi } from 'vitest';
import type { AppScope } from '../../app-scope.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { loadTags } from '../../state/tag-catalogue.ts';
import { testApp } from '../../test-app.ts';
import { asJsonMap, type JsonObject } from '../../values/json.ts';
import { testTags } from '../tags/test-tags.ts';
import { worksOf } from '../work-store.ts';
import { TagEditState } from './tag-edit-state.ts';

/**
 * `vi.mock` factories are moved above the imports, so what they use must be hoisted too. `dialogs`
 * holds the coming answers in order, and an empty queue gives `undefined`, which counts as a
 * refusal. `shown` is not emptied between tests.
 */
const answers = vi.hoisted(() => ({ dialogs: [] as unknown[], shown: [] as string[] }));
vi.mock('../../ui/layers/dialogs.tsx', () => ({
  showConfirmDialog: async ({ testId }: { testId: string }) => {
    answers.shown.push(testId);
    return answers.dialogs.shift();
  },
}));
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));
vi.mock('../tags/similar-tags-dialog.tsx', () => ({
  showSimilarTagsDialog: async () => answers.dialogs.shift(),
}));

/** A service with one work and a growing catalogue, and the work's editor over it. */
async function openEditor(fields: JsonObject = {}, { newerTags = [] as JsonObject[] } = {}) {
  // What belongs to the viewer is kept out of `service.work`: replies to GET carry it, replies to
  // changes do not. That is how the tests notice an edit that overwrites the viewer's rights.
  const mine = { is_liked: true, capabilities: { is_own: true } };
  const service = {
    tags: [...testTags],
    work: {
      image_id: 'a',
      tags: [{ tag_id: 111 }, { tag_id: 211 }],
      thumb_url: '/0',
      ...fields,
    } as JsonObject,
    /** Takes the place of the next answer to a change. */
    refuse: undefined as TestAnswer | Promise<TestAnswer> | undefined,
    /** The next change is made, and not answered. */
    loseAnswer: false,
  };
  const { app, phone, recovered } = await testApp(async ({ method, url, json }) => {
    const path = url.pathname;
    if (path.endsWith('/catalog/tags')) return { json: service.tags };
    if (path.endsWith('/upload/config')) {
      return { json: { ok: true, tag_add: { enabled: true, roots: ['角色'], permission_level: 1 } } };
    }
    if (method === 'GET') return { json: { image: { ...service.work, ...mine } } };
    const body = asJsonMap(json);
    // Taken and cleared before it is used, so it hits one change only and a retry gets through. A
    // refused change leaves `service.work` as it was.
    const { refuse } = service;
    service.refuse = undefined;
    if (refuse) return refuse;
    if (path === '/api/tags') {
      const tag = { tag_id: 900, parent_tag_id: body.parent_tag_id, name: body.name };
      service.tags.push(tag);
      return { json: { ok: true, tag } };
    }
    // Each turn lengthens the address, from `/0` to `/0+` to `/0++`, because the editor recognises
    // a finished turn by a changed address.
    if (path.endsWith('/rotate')) service.work = { ...service.work, thumb_url: `${service.work.thumb_url}+` };
    else {
      const { tags, ...marks } = body;
      service.work = { ...service.work, ...marks, tags: (tags as number[]).map((tag_id) => ({ tag_id })) };
    }
    // Read after the change has been applied: unlike a `refuse` with a socket fault, the work is
    // already different when the reply gets lost.
    const { loseAnswer } = service;
    service.loseAnswer = false;
    return loseAnswer
      ? { fault: 'socket' }
      : { json: { ok: true, image: { ...service.work, capabilities: {} } } };
  });
  await loadTags(app.api);
  // Added after `loadTags`, so that the app's catalogue is older than the service's.
  service.tags.push(...newerTags);
  const works = worksOf(app.api);
  const work = works.put({ ...service.work, ...mine }, works.asking);
  const editor = new TagEditState(app, work);
  await editor.load();
  const sent = () =>
    phone.requests.filter(({ method }) => method !== 'GET').map(({ url, json }) => [url.pathname, json]);
  return { app, service, editor, work, sent, recovered, phone };
}

test('changing only the watermark keeps all tags, also those newer than the list of the app', async () => {
  const newest = { tag_id: 213, parent_tag_id: 21, name: '红孩儿' };
  // Tag 213 is known only to the newer catalogue, which makes the editor load it again. Tag 404 is
  // in neither, so it can't be chosen and is not sent.
  const { editor, work, sent } = await openEditor(
    { tags: [{ tag_id: 111 }, { tag_id: 213 }, { tag_id: 404 }] },
    { newerTags: [newest] },
  );
  editor.setWatermark(false);
  expect(await editor.save()).toBe(true);
  expect(sent()).toEqual([['/api/image/a', { tags: [111, 213], lang: 'zh', watermark: false }]]);
  // The reply to an edit must not change the viewer's rights and like.
  expect([work.tags.value.length, work.can('is_own'), work.liked.value]).toEqual([2, true, true]);
});

test('marks that stand as they stood are not sent; what was tagged elsewhere meanwhile stays', async () => {
  const { editor, service, sent } = await openEditor();
  editor.setWatermark(false);
  editor.setWatermark(true);
  editor.toggleTag(221);
  // Elsewhere 111 has given way to 12, and 212 has come. The user only added 221, so that one
  // addition is applied to the current tags: 111 stays away although it is still selected here.
  service.work = { ...service.work, tags: [{ tag_id: 12 }, { tag_id: 211 }, { tag_id: 212 }] };
  await editor.save();
  expect(sent()).toEqual([['/api/image/a', { tags: [12, 211, 212, 221], lang: 'zh' }]]);
});

test('a family that must be chosen from holds the saving up; a failure keeps every choice', async () => {
  const { editor, service, sent, recovered } = await openEditor();
  // Takes away the only tag of the scene family. The save then stops before any request, and
  // choosing 12 clears the message.
  editor.toggleTag(111);
  expect([await editor.save(), editor.errorText.value, sent()]).toEqual([false, '场景尚未选择。', []]);
  editor.toggleTag(12);
  await editor.setAiArtwork(true);
  expect(editor.errorText.value).toBe('');
  service.refuse = { status: 403, json: { ok: false, message: '不能修改。' } };
  const saving = editor.save();
  // The tags can't be changed while they are being saved.
  editor.toggleTag(221);
  expect([await saving, editor.errorText.value, recovered.length]).toEqual([false, '不能修改。', 1]);
  expect(await editor.save()).toBe(true);
  const body = { tags: [12, 211], lang: 'zh', is_ai_artwork: true };
  // Both attempts send the same body, without 221: the toggle during the first save was ignored.
  expect(sent()).toEqual([
    ['/api/image/a', body],
    ['/api/image/a', body],
  ]);
});

test('who has left the page hears that a change was refused; who has signed in since does not', async () => {
  const leaveWhileSaving = async (meanwhile: (app: AppScope) => unknown) => {
    // Emptied in place, because the mocked function holds on to this very array.
    said.length = 0;
    const { editor, service, app, sent } = await openEditor();
    const answer = deferred<TestAnswer>();
    service.refuse = answer.promise;
    const saving = editor.save();
    // The page must close only after the change has gone out, since the save first fetches the
    // work.
    await vi.waitFor(() => expect(sent()).toHaveLength(1));
    editor.close();
    await meanwhile(app);
    answer.resolve({ status: 403, json: { ok: false, message: '不能修改。' } });
    expect(await saving).toBe(false);
    return said;
  };
  expect(await leaveWhileSaving(() => {})).toEqual(['不能修改。']);
  expect(await leaveWhileSaving(({ api }) => api.tokens.clear())).toEqual([]);
});

test('after a save whose answer was lost, what is changed back is changed back', async () => {
  const { editor, service, sent } = await openEditor();
  editor.toggleTag(211);
  editor.setWatermark(false);
  service.refuse = { fault: 'socket' };
  expect(await editor.save()).toBe(false);
  // The lost save arrives only now, after the editor had looked for it in vain and reported a
  // failure.
  service.work = { ...service.work, tags: [{ tag_id: 111 }], watermark: false };
  editor.toggleTag(211);
  editor.setWatermark(true);
  expect(await editor.save()).toBe(true);
  // `watermark: true` equals what the page first showed, and measured against that it would be
  // left out and stay false. It is sent because the changes now count from the save that arrived.
  expect(sent().at(-1)).toEqual(['/api/image/a', { tags: [111, 211], lang: 'zh', watermark: true }]);
});

test('a save that has arrived without an answer is one; marks changed elsewhere meanwhile stand in no way', async () => {
  const { editor, service, sent, work } = await openEditor();
  editor.toggleTag(211);
  // The change is made and only the reply is missing. The editor fetches the work, finds exactly
  // what it sent and counts the save as done.
  service.loseAnswer = true;
  expect([await editor.save(), editor.errorText.value, work.tags.value.length]).toEqual([true, '', 1]);

  const other = await openEditor();
  other.editor.toggleTag(211);
  other.service.refuse = { fault: 'socket' };
  await other.editor.save();
  // The tags arrived, and the AI mark was set elsewhere. The mark differs from the value sent, so
  // its old base stays; the user's choice still equals that base, and the request leaves the mark
  // out.
  other.service.work = { ...other.service.work, tags: [{ tag_id: 111 }], is_ai_artwork: true };
  other.editor.toggleTag(211);
  await other.editor.save();
  expect([sent().length, other.sent().at(-1)]).toEqual([
    1,
    ['/api/image/a', { tags: [111, 211], lang: 'zh' }],
  ]);
});

test('what was tagged elsewhere stays also when the first attempt to save fails', async () => {
  const { editor, service, sent } = await openEditor();
  editor.setWatermark(false);
  service.work = { ...service.work, tags: [{ tag_id: 111 }, { tag_id: 211 }, { tag_id: 212 }] };
  // The refused save had sent 111, 211 and 212, which is also what the work holds, so it looks as
  // if it had arrived. The base then becomes the tags the user had chosen, 111 and 211. With 212
  // in the base, its absence from the selection would read as a removal.
  service.refuse = { status: 429, json: { ok: false, message: '太快了。' } };
  expect([await editor.save(), await editor.save()]).toEqual([false, true]);
  expect(sent().at(-1)).toEqual(['/api/image/a', { tags: [111, 211, 212], lang: 'zh', watermark: false }]);
});

test('nothing is saved without a tag that is still being made', async () => {
  const { editor, service, sent } = await openEditor();
  const answer = deferred<TestAnswer>();
  service.refuse = answer.promise;
  const creation = editor.createTag(21, '红孩儿');
  expect([await editor.save(), editor.errorText.value]).toEqual([false, '新 Tag 还在创建，请稍后再保存。']);
  const tag = { tag_id: 900, parent_tag_id: 21, name: '红孩儿' };
  // Added by hand, because an answer given through `refuse` skips the part of the service that
  // stores new tags.
  service.tags.push(tag);
  answer.resolve({ json: { ok: true, tag } });
  await creation;
  expect([editor.errorText.value, await editor.save()]).toEqual(['', true]);
  expect(sent().at(-1)).toEqual(['/api/image/a', { tags: [111, 211, 900], lang: 'zh' }]);
});

test('only a picture with an AI label asks before the mark goes', async () => {
  const marked = { is_ai_artwork: true, has_ai_label: true };
  const { editor } = await openEditor(marked);
  // The first dialog is declined and the mark stays; the second is accepted and it goes.
  answers.dialogs = [false, true];
  await editor.setAiArtwork(false);
  expect(editor.aiArtwork.value).toBe(true);
  await editor.setAiArtwork(false);
  expect([editor.aiArtwork.value, answers.shown]).toEqual([false, ['ai-label-warning', 'ai-label-warning']]);
  const plain = await openEditor({ is_ai_artwork: true });
  await plain.editor.setAiArtwork(false);
  // Still 2 from the first editor: without a label no dialog opened.
  expect([plain.editor.aiArtwork.value, answers.shown.length]).toEqual([false, 2]);
});

test('a turn shows everywhere; two taps turn once, and saving waits for it', async () => {
  const { editor, service, work, sent } = await openEditor();
  const answer = deferred<TestAnswer>();
  service.refuse = answer.promise;
  // All three start without waiting. The second turn returns because the first is busy, and the
  // save holds its own requests back until the turn has ended.
  const taps = [editor.rotation.rotate(90), editor.rotation.rotate(90), editor.save()];
  await vi.waitFor(() => expect(sent()).toHaveLength(1));
  // This reply lists no tags. If it were merged after the reply to the save, the work would lose
  // its two.
  answer.resolve({ json: { ok: true, image: { image_id: 'a', thumb_url: '/turned', tags: [] } } });
  service.work = { ...service.work, thumb_url: '/turned' };
  await Promise.all(taps);
  expect(sent().map(([path]) => path)).toEqual(['/api/image/a/rotate', '/api/image/a']);
  expect([work.thumbUrl.value, work.tags.value.length]).toEqual(['/turned', 2]);
  expect(editor.rotation.statusText.value).toBe('图片已旋转并保存');
});

// The columns are the title, the address found at the second tap, and the turns sent in all. A
// changed address shows that the first turn was made, so the second tap sends nothing; with `/0`
// still there it is sent again.
test.each([
  ['has arrived', '/turned', 1],
  ['has not arrived', '/0', 2],
])('a turn whose answer was lost and that %s is made once', async (_, thumb_url, requests) => {
  const { editor, service, sent } = await openEditor();
  service.refuse = { fault: 'socket' };
  await editor.rotation.rotate(90);
  expect(editor.rotation.statusText.value).toContain('网络');
  service.work = { ...service.work, thumb_url };
  await editor.rotation.rotate(90);
  expect([sent().length, editor.rotation.statusText.value]).toEqual([requests, '图片已旋转并保存']);
});

test('a turn whose answer was lost shows once it is known, and the next tap turns further', async () => {
  const { editor, service, sent, work } = await openEditor();
  service.loseAnswer = true;
  await editor.rotation.rotate(90);
  // The fetch right after the lost reply already finds the new address, so nothing is left pending
  // and the next tap counts as a turn of its own.
  await vi.waitFor(() => expect(work.thumbUrl.value).toBe('/0+'));
  await editor.rotation.rotate(90);
  expect([sent().length, work.thumbUrl.value]).toEqual([2, '/0++']);
});

test('a new tag is chosen at once', async () => {
  const { editor, sent } = await openEditor();
  expect(await editor.createTag(21, '红孩儿')).toEqual({
    ok: true,
    message: 'Tag 创建完成，国际化名称已生成。',
  });
  // Only the tag itself has been sent; the work keeps its old tags until the page is saved.
  expect(sent()).toEqual([['/api/tags', { name: '红孩儿', parent_tag_id: 21, lang: 'zh' }]]);
  expect([...editor.selection.ids.value]).toEqual([111, 211, 900]);
  expect(editor.tree.value?.tagById(900)?.displayName).toBe('红孩儿');
});
