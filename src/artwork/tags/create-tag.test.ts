/*
 * Tests how a tag is created when the service accepts it, refuses it or finds similar ones, and
 * how the form around it submits. The dialog for similar tags is replaced by a queue of choices,
 * and the service by a queue of replies to POST requests, while GET requests receive the
 * catalogue. The helper `create` runs one whole attempt and gathers what was sent, shown and
 * chosen.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { createTagWithSimilarCheck } from './create-tag.ts';
import type { SimilarTags } from './similar-tags.ts';
import { TagAddFormState } from './tag-add-form-state.ts';
import { TagAddPolicy } from './tag-add-policy.ts';
import { testTags, testTree } from './test-tags.ts';

/**
 * `vi.mock` is moved above the imports, so its factory can only use values that are hoisted as
 * well.
 */
const dialog = vi.hoisted(() => ({ answers: [] as unknown[], shown: [] as SimilarTags[] }));
vi.mock('./similar-tags-dialog.tsx', () => ({
  showSimilarTagsDialog: async (similar: SimilarTags) => {
    dialog.shown.push(similar);
    return dialog.answers.shift();
  },
}));
// Empties the array in place, since the mocked dialog keeps pushing to this same one.
beforeEach(() => void dialog.shown.splice(0));

/**
 * The reply that makes the code ask the user. Its empty message lets a test see the default text.
 */
const isSimilar = (...candidates: JsonObject[]): TestAnswer => ({
  status: 409,
  json: { ok: false, code: 'similar_tags', message: '', candidates },
});
/**
 * The id is `unknown` so that a reply with an unusable one can be tried too.
 */
const created = (tag_id: unknown): TestAnswer => ({ json: { ok: true, tag: { tag_id } } });
const newest = { tag_id: 900, parent_tag_id: 21, name: '红孩儿' };

/** Creates "红孩儿" with these answers of the service and these choices in the dialog. */
async function create(answers: TestAnswer[], choices: unknown[] = [], catalogue: readonly JsonObject[] = []) {
  dialog.answers = choices;
  // Reading the catalogue uses up no reply. The queue needs one for each POST that a test expects.
  const { app, phone, recovered } = await testApp(({ method }) =>
    method === 'GET' ? { json: [...testTags, ...catalogue] } : answers.shift()!,
  );
  const chosen: number[] = [];
  const result = await createTagWithSimilarCheck({
    app,
    policy: new TagAddPolicy({}),
    tree: testTree(),
    parentId: 21,
    name: '红孩儿',
    returnTo: '/upload',
    closed: new AbortController().signal,
    // Looks the tag up in the tree that was handed over, so the test fails if that tree lacks it.
    onCreated: (tree, tagId) => void chosen.push(tree.tagById(tagId)!.tagId),
  });
  const bodies = phone.requests.filter(({ method }) => method === 'POST').map(({ json }) => json);
  return { result, chosen, bodies, recovered, reads: phone.requests.length - bodies.length };
}

const done = { ok: true, message: 'Tag 创建完成，国际化名称已生成。' };
/**
 * Not created, and no message: the form stays open without an error.
 */
const quiet = { ok: false, message: '' };
const failed = { ok: false, message: 'Tag 创建失败' };

// Each row gives the service's replies, the choices in the dialog, what the catalogue has beyond
// the test tags, then the expected result and chosen ids. Tag 900 exists only where `newest` is
// listed, which separates a tag that can be found from one that can't.
test.each([
  ['the new tag is taken from a fresh catalogue', [created(900)], [], [newest], done, [900]],
  ['a tag that the catalogue lacks is none', [created(900)], [], [], failed, []],
  ['nor is an answer without a tag', [created('x')], [], [], failed, []],
  ['a similar one is taken instead', [isSimilar()], [211], [], { ok: true, message: '' }, [211]],
  ['also one newer than the list', [isSimilar()], [900], [newest], { ok: true, message: '' }, [900]],
  ['but none that is no more', [isSimilar()], [900], [], quiet, []],
  ['the user lets it be', [isSimilar()], [undefined], [], quiet, []],
])('%s', async (_, answers, choices, catalogue, result, chosen) => {
  // The arrays are copied because `create` takes entries off them.
  expect(await create([...answers], [...choices], catalogue)).toMatchObject({ result, chosen });
});

test('another one is wanted all the same; when the service still hesitates it asks again', async () => {
  const { result, bodies } = await create([isSimilar(), isSimilar(), created(900)], ['new', 'new'], [newest]);
  const body = { name: '红孩儿', parent_tag_id: 21, lang: 'zh' };
  // Only the first request goes without `confirm_new`. After the user has insisted, each further
  // one carries it, even when the service finds similar tags again.
  expect(bodies).toEqual([body, { ...body, confirm_new: 1 }, { ...body, confirm_new: 1 }]);
  expect([result, dialog.shown.length]).toEqual([done, 2]);
});

test('similar tags that can be taken are named by their whole path', async () => {
  // One candidate for each way to a label: a given path, names joined with "›", and the bare id
  // when there is no name. The text '13' is read as a number, and 'x' is dropped as it is no id.
  const candidates = [
    { tag_id: 12, path: '角色 › 哪吒', name: '哪吒' },
    { tag_id: '13', names: ['西游记', '哪吒'] },
    { tag_id: 14 },
    { tag_id: 'x', name: '哪吒' },
  ];
  // No choice is queued, so the dialog answers `undefined` and nothing more is sent.
  await create([isSimilar(...candidates)]);
  expect(dialog.shown).toEqual([
    {
      message: '已存在相似 Tag',
      candidates: [
        { tagId: 12, label: '角色 › 哪吒' },
        { tagId: 13, label: '西游记 › 哪吒' },
        { tagId: 14, label: '14' },
      ],
    },
  ]);
});

test('a refusal is told, and looked after', async () => {
  const { result, recovered } = await create([{ status: 403, json: { ok: false, message: '不能新增。' } }]);
  // The service's own message goes to the form, and the error is handed to recovery exactly once.
  expect([result, recovered.length]).toEqual([{ ok: false, message: '不能新增。' }, 1]);
});

test('the form sends a trimmed name once, and is free again after any failure', async () => {
  const names: string[] = [];
  const form = new TagAddFormState('  ', async (name) => {
    names.push(name);
    throw new TypeError('unexpected');
  });
  // The name is still blank, so this submit must not reach the callback.
  await form.submit();
  form.name.value = ' 红孩儿 ';
  // The second call comes while the first is running, and only one name may arrive.
  const tries = [form.submit(), form.submit()];
  expect(form.statusText.value).toContain('请稍候');
  // `allSettled` lets the test go on whether or not a submit rejects with the unexpected error.
  await Promise.allSettled(tries);
  expect([names, form.busy.value, form.statusText.value]).toEqual([
    ['红孩儿'],
    false,
    '操作失败，请稍后重试',
  ]);
});
