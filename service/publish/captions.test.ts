/*
 * Asks the publishing assistant's routes for texts and tag checks and compares the answers, the
 * credits and the history. Every test starts with openAssistant, which opens a service and has it
 * closed when the test ends. Requests for texts are built by order, a valid caption order in which
 * a test replaces the fields it is about.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { idsOf, openWorks } from '../works/test-works.ts';

async function openAssistant() {
  const tavlo = await openWorks();
  onTestFinished(() => tavlo.service.close());
  const ids = idsOf(await tavlo.works('demo', '/api/profile/works?limit=60'));
  // The change is spread last and replaces whole fields, so a changed credits object is not merged
  // with this one. The two empty names must not appear in the credits line.
  const order = (change: Json = {}): Json => ({
    kind: 'caption',
    image_ids: ids.slice(0, 1),
    platform: 'xiaohongshu',
    style: 'casual',
    title_style: 'casual',
    body_style: 'casual',
    note: '第一次出这个角色',
    credits: { 出镜: '阿月', 摄影: '', 后期: '' },
    publish_count: 1,
    lang: 'zh',
    ...change,
  });
  const post = (path: string, body: Json, headers?: Record<string, string>) =>
    tavlo.call('demo', 'POST', path, body, headers);
  const available = async () =>
    (await tavlo.get('demo', '/api/billing/ai/estimate?task=publish_caption')).available as number;
  return { ...tavlo, ids, order, post, available };
}

test('a text says what the tags, the note and the credits say, and every setting changes it', async () => {
  const { ids, order, post } = await openAssistant();
  const write = async (path: string, change?: Json) => (await post(path, order(change))).json;
  const [free, ai] = ['/api/publish-assist', '/api/publish-caption'];
  const plain = await write(free);
  const [image] = (await post('/api/publish-assist/tags', { image_ids: ids.slice(0, 1) })).json.images as [
    { tags: { root: string; leaf: string }[] },
  ];
  const role = image.tags.find(({ root }) => root === '角色')!.leaf;
  expect((plain.titles as string[])[0]).toContain(role);
  // Hashtags lose their spaces and middle dots, so a name such as "A · B" is expected as "AB".
  expect(plain.hashtags).toContain(role.replace(' · ', ''));
  expect(plain.body).toContain('第一次出这个角色');
  expect(plain).toMatchObject({ credits_line: '出镜：阿月', engine: 'template', ai_generated: false });

  const texts = [
    plain,
    await write(free, { platform: 'douyin' }),
    await write(free, { title_style: 'lively' }),
    await write(free, { body_style: 'literary' }),
    await write(free, { image_ids: ids.slice(1, 2) }),
    await write(ai, { focus: { role: 2, scene: 1, pose: 1, look: 0 } }),
    await write(ai, { focus: { role: 1, scene: 2, pose: 0, look: 2 } }),
    await write(free, { kind: 'video' }),
    await write(free, { kind: 'video', platform: 'bilibili' }),
  ].map(({ titles, body, text }) => JSON.stringify([titles, body, text]));
  // A set drops equal strings, so the sizes match only if no two of the nine texts are alike. A
  // setting without effect on titles, body or text would make the set smaller.
  expect(new Set(texts).size).toBe(texts.length);
  expect(await write(free, { note: '加我 13800138000' })).toMatchObject({ filtered: true });
});

// The first note has six characters before its exclamation mark, which fits within the 16 of a
// title. The second runs to 20 without a break, so the title falls back to 这一组.
test.each([
  ['第一次拍夜景！等了很久才等到车灯', '今天拍的是第一次拍夜景'],
  ['傍晚在海边等了两个小时终于等到的那一束光', '今天拍的是这一组'],
])('without tags a title takes a whole sentence of the note "%s", or none', async (note, title) => {
  const { order, post } = await openAssistant();
  const { titles } = (await post('/api/publish-assist', order({ image_ids: [], note }))).json;
  expect((titles as string[])[0]).toBe(title);
});

test('an AI text is paid once, however often it is asked for; the records say the same', async () => {
  const { get, order, post, available, service } = await openAssistant();
  const before = await available();
  const key = { 'x-tavlo-idempotency-key': 'one' };
  const first = await post('/api/publish-caption', order(), key);
  expect((await post('/api/publish-caption', order(), key)).json).toEqual(first.json);
  await post('/api/publish-assist', order());
  // Three requests went before: the paid one, its repeat with the same key and a free one. The
  // balance falls by 4 once, so neither the repeat nor the free text costs anything.
  expect(await available()).toBe(before - 4);
  const [task] = (await get('demo', '/api/billing/records/tasks')).items as Json[];
  expect(task).toMatchObject({ task: 'publish_caption', state: 'SUCCEEDED', actual: 4 });
  const { items } = await get('demo', '/api/publish-caption/history');
  // The later text stands first, and the repeated request has left no entry of its own.
  expect((items as Json[]).map(({ engine_label }) => engine_label)).toEqual(['免费拼装', 'AI 生成']);

  // A new key in every round makes a new order. The loop ends below 12 credits, and the next
  // request is then refused, although the first text was charged 4.
  for (let more = 0; (await available()) >= 12; more++) {
    await post('/api/publish-caption', order(), { 'x-tavlo-idempotency-key': `more ${more}` });
  }
  const left = await available();
  const refused = await post('/api/publish-caption', order(), { 'x-tavlo-idempotency-key': 'last' });
  expect([refused.status, refused.json.code]).toEqual([402, 'insufficient_credits']);
  expect(await available()).toBe(left);
  expect(((await get('demo', '/api/publish-caption/history')).items as Json[]).length).toBe(20);
  expect(service.messages).toEqual([]);
});

test('tags that were changed count in the next check', async () => {
  const { ids, get, post, call } = await openAssistant();
  const two = { image_ids: ids.slice(0, 2) };
  const tagsOf = async (id: string) =>
    ((await get('demo', `/api/image/${id}/detail`)).image as { tags: { tag_id: number }[] }).tags.map(
      ({ tag_id }) => tag_id,
    );
  const differ = (await post('/api/publish-assist/tags', two)).json;
  expect(differ.consistent).toBe(false);
  // With two works that differ, neither choice is held by more than half, as 1 * 2 > 2 is false.
  // So both are flagged, not just the second.
  expect((differ.flagged as Json[]).map(({ image_id }) => image_id)).toEqual(two.image_ids);
  const saved = await call('demo', 'PUT', `/api/image/${ids[1]}`, { tags: await tagsOf(ids[0]!) });
  expect(saved.status).toBe(200);
  expect((await post('/api/publish-assist/tags', two)).json).toMatchObject({ consistent: true, flagged: [] });
});

test('only own works make a text, and nothing comes of nothing', async () => {
  const { works, order, post } = await openAssistant();
  const [foreign] = idsOf(await works('demo', '/api/app/v1/profile/1101/works'));
  // A lookup that counts inherited names would accept toString as a platform.
  const refused: Json[] = [
    { image_ids: [foreign] },
    { image_ids: [], note: ' ' },
    { image_ids: [], kind: 'video' },
    { platform: 'toString' },
    { note: '长'.repeat(101) },
  ];
  for (const change of refused) {
    expect((await post('/api/publish-assist', order(change))).status, JSON.stringify(change)).toBe(400);
  }
  // The note from order is enough for a caption without pictures, while a video without pictures
  // was refused above despite the same note.
  expect((await post('/api/publish-assist', order({ image_ids: [] }))).status).toBe(200);
});
