/*
 * Checks how people come upon works: by tags, typed searches, ranking boards, articles and the
 * start page, and that likes and follows outlast a restart. Most tests talk to a running service
 * through its addresses. The one for the boards builds a desk on an empty store instead, because
 * it needs a clock of its own and works whose likes it knows exactly.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { Store } from '../core/store.ts';
import { WorkDesk } from './desk.ts';
import { rank } from './ranking.ts';
import { type ListedWork, openWorks } from './test-works.ts';

test('tags that the service offers stand in its catalogue and lead to works', async () => {
  const { service, get, works } = await openWorks();
  const { tags } = (await get('guest', '/api/catalog/tags')) as {
    tags: { tag_id: number; parent_tag_id: number | null }[];
  };
  // Tags without a parent are left out, so an offered tag that has none fails the check below.
  const known = tags.filter((tag) => tag.parent_tag_id !== null).map((tag) => tag.tag_id);

  const trending = await works('guest', '/api/tags/trending?limit=8');
  expect(trending).toHaveLength(8);
  const { best_tag_id, matched } = await get(
    'guest',
    `/api/app/v1/search/keywords?q=${encodeURIComponent('素贞')}`,
  );
  expect(matched).toEqual([{ tag_id: best_tag_id, name: '白素贞' }]);
  const related = await works('guest', `/api/tags/related?tags=${best_tag_id}&limit=6`);
  expect(related.map((tag) => tag.tag_id)).not.toContain(best_tag_id);
  // Named again and again, a tag weighs no more.
  const [one, other] = [related[0]?.tag_id, trending[0]?.tag_id];
  // An array in a template string is joined by commas: the ids 3 and 5 give tags=3,5.
  const relatedTo = (...ids: unknown[]) => works('guest', `/api/tags/related?tags=${ids}&limit=100`);
  // With 500 copies of one tag the reply must equal that for a single copy, order included.
  expect(await relatedTo(...Array(500).fill(one), other)).toEqual(await relatedTo(one, other));
  // Whatever was offered above, trending, related or best match, has to stand in the catalogue and
  // lead to at least one work.
  for (const { tag_id } of [...trending, ...related, { tag_id: best_tag_id }]) {
    expect(known).toContain(tag_id);
    expect((await get('guest', `/api/images?tags=${tag_id}`)).total).toBeGreaterThan(0);
  }

  const topics = (await get('guest', '/api/home/featured-tags')).items as {
    tag_ids: number[];
    cover: ListedWork;
  }[];
  expect(topics.length).toBeGreaterThan(4);
  for (const { tag_ids, cover } of topics) {
    // The cover must carry all tags of its topic, but may have others too.
    expect(cover.tags.map((tag) => tag.tag_id)).toEqual(expect.arrayContaining(tag_ids));
  }
  await service.close();
});

test('a typed text finds tags by its words; signs and pictures do not count', async () => {
  const { service, get } = await openWorks();
  const find = async (text: string) => {
    const query = new URLSearchParams({ q: text });
    const { matched, best_tag_id } = await get('guest', `/api/app/v1/search/keywords?${query}`);
    const tags = matched as { tag_id: number; name: string }[];
    // Holds for each text tried below: the best tag is the first match, and null when nothing
    // matches.
    expect(best_tag_id).toBe(tags[0]?.tag_id ?? null);
    return tags.map(({ name }) => name);
  };
  for (const text of ['嫦娥', '#嫦娥', '嫦娥🌙']) expect(await find(text)).toEqual(['嫦娥']);
  expect(await find('拍 嫦娥，海边')).toEqual(['嫦娥', '海边']);
  // The catalogue's name has spaces around the dot and the typed text has none; they must still
  // meet.
  expect(await find('原创·古风')).toEqual(['原创 · 古风']);
  // Blank, picture-only and unknown texts match nothing, rather than everything.
  for (const text of [' ', '🌙', '天王盖地虎']) expect(await find(text)).toEqual([]);
  await service.close();
});

test('each board counts the likes of its time, and a newcomer has one of his own', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-works-'));
  const log = () => {};
  const day = 24 * 60 * 60_000;
  const clock = { now: Date.parse('2026-11-14T10:00:00+08:00') };
  // The desk reads the time through this function at each call, so moving `clock.now` ages works,
  // likes and accounts without waiting.
  const desk = new WorkDesk({
    store: new Store(folder, log),
    now: () => new Date(clock.now),
    log,
    switches: {},
    faults: [],
  });
  expect(rank(desk, 'likes_newcomer')).toEqual([]);

  // Empties the list in place, so no sample work can score, and keeps the first one as a pattern
  // for those added below.
  const [sample] = desk.works.all.splice(0);
  const addWork = (id: string, ownerId: number, fans: number[]) => {
    // The spread copies only the top level, so each work needs new arrays; otherwise likes for one
    // would count for the others.
    const work = { ...sample!, id, ownerId, createdAt: clock.now, likes: [], favorites: [], views: [] };
    desk.works.all.push(work);
    for (const userId of fans) desk.works.do(work, 'likes', userId);
    return work;
  };
  addWork('old hand', 1101, [1001]);
  // The owner's account is made at the clock's present moment, which is what sets this work apart
  // from that of account 1101.
  const fresh = addWork('newcomer', desk.accounts.add({}).id, [1001, 1101, 1102]);

  const boards = ['likes_new_work', 'likes_day', 'likes_week', 'likes_month', 'likes_newcomer'];
  const scores = () =>
    boards.map((mode) =>
      rank(desk, mode)
        .map(({ work, score }) => `${work.id} ${score}`)
        .join(),
    );
  const both = 'newcomer 3,old hand 1';
  expect(scores()).toEqual([both, both, both, both, 'newcomer 3']);
  clock.now += 2 * day;
  // After two days the likes are too old for the day's board only.
  expect(scores()).toEqual([both, '', both, both, 'newcomer 3']);
  clock.now += 8 * day;
  desk.works.do(fresh, 'likes', 1103);
  // On the tenth day the first likes have left the week but not the month, so the new one counts
  // alone there and as the fourth in the month. The work itself is now too old for the board of
  // new works, although it was just liked.
  expect(scores()).toEqual(['', 'newcomer 1', 'newcomer 1', 'newcomer 4,old hand 1', 'newcomer 4']);
  clock.now += 25 * day;
  // Day 35: the like from day ten is 25 days old and still in the month, while the first ones are
  // 35 days old and gone.
  expect(scores()).toEqual(['', '', '', 'newcomer 1', '']);
  rmSync(folder, { recursive: true });
});

test('articles come by pages, one has every kind of block, and the start page begins with the newest', async () => {
  const { service, get } = await openWorks();
  const ids: number[] = [];
  for (let page = 1, hasMore = true; hasMore; page++) {
    const reply = await get('guest', `/api/app/v1/articles?page=${page}`);
    ids.push(...(reply.items as { id: number }[]).map(({ id }) => id));
    hasMore = reply.has_more === true;
  }
  expect(new Set(ids).size).toBe(12);
  const { articles } = (await get('guest', '/api/app/v1/home')) as { articles: { id: number }[] };
  // Compares as many ids as the start page shows, so its number of articles may change without
  // breaking this test.
  expect(articles.map(({ id }) => id)).toEqual(ids.slice(0, articles.length));
  const { article } = (await get('guest', `/api/app/v1/articles/${ids[0]}`)) as {
    article: { blocks: Json[] };
  };
  const types = new Set(article.blocks.map(({ type }) => type));
  // Sets are compared whole: a missing kind fails, and so does a kind that is not listed here.
  expect(types).toEqual(new Set(['h', 'p', 'list', 'quote', 'code', 'hr', 'img']));
  expect((await service.call('GET', '/api/app/v1/articles/99')).status).toBe(404);
  await service.close();
});

test('likes and follows survive a restart', async () => {
  const first = await openWorks();
  await first.call('other', 'POST', '/api/image/202609180009/like');
  await first.call('other', 'POST', '/api/user/1101/follow');
  // The second service opens the same folder, so the first has to leave its data there.
  await first.service.close({ keepData: true });
  const second = await openWorks({ dataFolder: first.service.dataFolder });
  const { image } = await second.get('other', '/api/image/202609180009/detail');
  expect(image).toMatchObject({ is_liked: true });
  expect((await second.get('other', '/api/app/v1/following')).following_count).toBe(1);
  await second.service.close();
});
