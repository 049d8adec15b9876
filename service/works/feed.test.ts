/*
 * Tests the search at `/api/images` against a service opened anew for each test: orders, cursors,
 * filters, regions, guest limits and the large gallery. `walk` gathers a whole result along with
 * its total, while `works` and `get` ask for a single reply. Expected ids are largely worked out
 * from another listing instead of being written down, so both sides come from the same sample
 * data.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { idsOf, type ListedWork, openWorks } from './test-works.ts';

let tavlo: Awaited<ReturnType<typeof openWorks>>;
beforeEach(async () => {
  tavlo = await openWorks();
});
afterEach(() => tavlo.service.close());

// The first value carries its seed along, since each one is pasted in after `sort=`.
test.each(['random&seed=7', 'time', 'likes', 'favorites'])(
  'a search by %s has every work once, whatever people like meanwhile',
  async (sort) => {
    const path = `/api/images?limit=20&sort=${sort}`;
    const first = await tavlo.walk('demo', path);
    // Runs during the second walk and likes works from the far end: page 1 picks the last work,
    // page 2 the last but one. If the order followed these new likes, a work could climb past the
    // cursor and be missed, or push another one onto two pages.
    const likeLast = async (page: number) => {
      tavlo.service.pass(1);
      const late = first.all.at(-page)!.image_id;
      for (const deed of ['like', 'favorite'])
        await tavlo.call('other', 'POST', `/api/image/${late}/${deed}`);
    };
    const again = await tavlo.walk('demo', path, likeLast);
    expect(idsOf(again.all)).toEqual(idsOf(first.all));
    expect(new Set(idsOf(first.all)).size).toBe(first.total);
    // With 20 works to a page, more than 150 works take at least eight pages, so the cursor is
    // truly put to use.
    expect(first.total).toBeGreaterThan(150);
  },
);

test('orders are what they say, and another seed gives another one', async () => {
  const likes = (await tavlo.works('demo', '/api/images?sort=likes&limit=60')).map((work) => work.like_count);
  // `toSorted` makes a copy. Sorting in place would compare the array with itself and pass for any
  // order.
  expect(likes).toEqual(likes.toSorted((a, b) => b - a));
  expect(likes[0]).toBeGreaterThan(50);
  const [one, other] = [
    await tavlo.works('demo', '/api/images?seed=1'),
    await tavlo.works('demo', '/api/images?seed=2'),
  ];
  expect(idsOf(one)).not.toEqual(idsOf(other));
});

test('a cursor belongs to its search', async () => {
  const { next_cursor } = await tavlo.get('demo', '/api/images?sort=random&seed=1');
  // The cursor was issued for seed 1 but is sent with seed 2, so it must be refused rather than
  // continue in a different order.
  const other = await tavlo.call('demo', 'GET', `/api/images?sort=random&seed=2&cursor=${next_cursor}`);
  expect(other.json.code).toBe('cursor_invalid');
});

test('filters keep what they name, and the total counts the same works', async () => {
  const { tags } = (await tavlo.get('demo', '/api/catalog/tags')) as {
    tags: { tag_id: number; name: string; parent_tag_id: number }[];
  };
  // An unknown name throws here, so a misspelt tag can't quietly turn into a filter that matches
  // nothing.
  const tag = (name: string) => tags.find((one) => one.name === name)!.tag_id;
  const { all } = await tavlo.walk('demo', '/api/images?sort=time&limit=60');
  const has =
    (...names: string[]) =>
    (work: ListedWork) =>
      names.some((name) => work.tags.some((one) => one.tag_id === tag(name)));

  // Each search stands beside a predicate that says the same thing in code. Tags joined by a comma
  // must all be present on a work.
  const searches: [string, (work: ListedWork) => boolean][] = [
    [`tags=${tag('海边')}`, has('海边')],
    // A search for the tag "自然" also finds works with the tags below it.
    [`tags=${tag('自然')}`, has('自然', '森林', '海边', '花田', '雪地', '湖边', '沙漠', '露营地')],
    [`tags=${tag('海边')},${tag('胶片')}`, (work) => has('海边')(work) && has('胶片')(work)],
    // Several characters: any of them will do.
    [`character_tags=${tag('精卫')},${tag('白素贞')}`, has('精卫', '白素贞')],
    ['lighting=1', (work) => work.has_lighting === true],
    [`lighting=1&tags=${tag('花田')}`, (work) => work.has_lighting === true && has('花田')(work)],
    ['tags=99999', () => false],
  ];
  for (const [query, isWanted] of searches) {
    // Seven to a page makes longer results span several pages. Both lists are sorted by time, so
    // the comparison below checks the order as well as the ids.
    const found = await tavlo.walk('demo', `/api/images?sort=time&limit=7&${query}`);
    const wanted = idsOf(all.filter(isWanted));
    // The query is put on both sides so that a failure shows which search went wrong.
    expect([query, idsOf(found.all), found.total]).toEqual([query, wanted, wanted.length]);
    // Without this, a filter could pass by comparing one empty list with another.
    expect(wanted.length > 0).toBe(query !== 'tags=99999');
  }
});

test('a region is that of the place, or else of the maker', async () => {
  // Gives the city of the work's place, or else the maker's regions as one text. That is why a
  // maker with two cities shows up below as '杭州、上海'.
  const regionOf = async ({ image_id, uploader_id }: ListedWork) => {
    const { place } = (await tavlo.get('demo', `/api/image/${image_id}/place`)) as {
      place: { city_name: string } | null;
    };
    const { active_regions } = await tavlo.get('demo', `/api/app/v1/profile/${uploader_id}`);
    return place?.city_name ?? String(active_regions);
  };
  const regions = async (query: string) => {
    const { all } = await tavlo.walk('demo', `/api/images?limit=60&${query}`);
    return new Set(await Promise.all(all.map(regionOf)));
  };
  expect(await regions('region=custom&region_code=350200')).toEqual(new Set(['厦门']));
  // The demo account is at home in 杭州 and 上海.
  expect(await regions('region=city')).toEqual(new Set(['杭州', '上海', '杭州、上海']));
  expect(await regions('region=province')).toEqual(new Set(['杭州', '上海', '宁波', '杭州、上海']));
  expect((await tavlo.get('other', '/api/images?region=city')).total).toBe(0);

  // A creator who hides their cities is still found by them.
  const inShanghai = async () =>
    (await tavlo.get('other', '/api/images?region=custom&region_code=310100')).total;
  // Counted before the cities are hidden, and checked to be above zero, so the final comparison
  // can't be 0 against 0.
  const before = await inShanghai();
  await tavlo.call('demo', 'PUT', '/api/settings/active-regions', { codes: ['310100'], public: false });
  expect(before).toBeGreaterThan(0);
  expect(await inShanghai()).toBe(before);
});

test('guests see the first works and no more, in no order of their own', async () => {
  const reply = await tavlo.get('guest', '/api/images?sort=likes&seed=3');
  const works = reply.items as ListedWork[];
  expect(reply).toMatchObject({
    has_more: false,
    next_cursor: '',
    guest_search_limits: { detail: true, more: true, sort: true },
  });
  expect(reply.total).toBeGreaterThan(works.length);
  // For guests, `likes` gives the same page as the random order with that seed, whereas `time` is
  // honoured, as the comparison with the demo account shows.
  expect(works).toEqual(await tavlo.works('guest', '/api/images?sort=random&seed=3'));
  expect(Object.values(works[0]!.capabilities as object)).not.toContain(true);
  expect(idsOf(await tavlo.works('guest', '/api/images?sort=time'))).toEqual(
    idsOf(await tavlo.works('demo', '/api/images?sort=time')),
  );
  // The cursor is a genuine one from a signed-in user, so the refusal comes from being a guest and
  // not from a bad cursor.
  const { next_cursor } = await tavlo.get('demo', '/api/images?sort=time');
  for (const query of [`sort=time&cursor=${next_cursor}`, 'feed=following']) {
    expect((await tavlo.call('guest', 'GET', `/api/images?${query}`)).json.code).toBe('login_required');
  }
});

test('a large gallery has a thousand works', async () => {
  // The switch is set when a service opens, so this test needs its own, which `afterEach` doesn't
  // close.
  const large = await openWorks({ switches: { large_gallery: true } });
  const { all, total } = await large.walk('demo', '/api/images?sort=random&seed=1&limit=60');
  expect([new Set(idsOf(all)).size, total]).toEqual([1001, 1001]);
  await large.service.close();
});
