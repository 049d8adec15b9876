/*
 * Changes works over the service's addresses and checks what the maker, another member and a guest
 * see afterwards: turned and marked pictures, originals, tags, shooting parameters, places,
 * lighting diagrams and deletion. Each test gets its own service in `tavlo`, and the small helpers
 * below read that variable whenever they are called. Pictures are fetched and then measured or
 * compared byte by byte, so that the files are tested and not just the replies about them.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { newAccount } from '../accounts/account.ts';
import type { Json } from '../core/area.ts';
import { markFor, withPresentMark } from './picture.ts';
import { idsOf, type ListedWork, openWorks } from './test-works.ts';

/**
 * Whoever restarts the service within a test must store the new one here, since the helpers and
 * the closing step use whatever this holds.
 */
let tavlo: Awaited<ReturnType<typeof openWorks>>;
beforeEach(async () => {
  tavlo = await openWorks();
});
afterEach(() => tavlo.service.close());

/** Works of the demo account: one with a large original, and one with an AI label. */
const sword = '202609180009';
const dunes = '202609180020';

const path = (id: string, action = '') => `/api/image/${id}${action}`;
const detail = async (id: string) => (await tavlo.get('demo', path(id, '/detail'))).image as ListedWork;
const tagsOf = (work: ListedWork) => work.tags.map(({ tag_id }) => tag_id);

/**
 * Reads the size from the bytes themselves, independent of the width and height that the service
 * reports.
 */
async function measure(address: unknown) {
  const reply = await fetch(tavlo.service.base + address);
  const { width, height } = await sharp(Buffer.from(await reply.arrayBuffer())).metadata();
  return { width, height };
}

test('a turned or newly marked picture has another address everywhere, and the old one is gone', async () => {
  const lists = ['/api/images?sort=time&limit=60', '/api/app/v1/profile/1001/works'];
  // Gathers the thumb address from two lists and the viewer. They must agree, so the set may hold
  // just one.
  const addresses = async () => {
    const shown = await Promise.all(lists.map((list) => tavlo.works('other', list)));
    const found = shown.map((works) => works.find((work) => work.image_id === sword)!);
    const viewer = (await tavlo.get('other', `/api/app/v1/images/${sword}/viewer`)).image as Json;
    const all = new Set([...found, viewer].map((one) => one.thumb_url));
    expect(all.size).toBe(1);
    return String([...all][0]);
  };
  const first = await addresses();
  // The work is 6000 by 8000 and a thumb's longer side is 720, which leaves 540 for the shorter
  // one.
  expect(await measure(first)).toEqual({ width: 540, height: 720 });

  const turn = await tavlo.call('demo', 'POST', path(sword, '/rotate'), { degrees: 90 });
  // The reported sides change places with the turn; the work keeps its id.
  expect(turn.json.image).toMatchObject({ image_id: sword, media_width: 8000, media_height: 6000 });
  const second = await addresses();
  expect(await measure(second)).toEqual({ width: 720, height: 540 });
  expect((await fetch(tavlo.service.base + first)).status).toBe(404);

  // Saving replaces a work's tags, so the present ones are sent along when only the watermark
  // should change.
  const tags = tagsOf(await detail(sword));
  // Fetched while the picture has no mark yet, to have something to compare the marked one with.
  const unmarked = Buffer.from(await (await fetch(tavlo.service.base + second)).arrayBuffer());
  await tavlo.call('demo', 'PUT', path(sword), { tags, watermark: true });
  const third = await addresses();
  expect(third).not.toBe(second);
  const marked = Buffer.from(await (await fetch(tavlo.service.base + third)).arrayBuffer());
  expect(marked.equals(unmarked)).toBe(false);
  await tavlo.call('demo', 'PUT', path(sword), { tags, watermark: true });
  // Saving the same setting again must not give the picture another address.
  expect(await addresses()).toBe(third);
});

test('an original is as large as its work says', async () => {
  const { original_url, media_width, media_height } = await detail(sword);
  expect(await measure(original_url)).toEqual({ width: media_width, height: media_height });
  // A work without an original says so twice, with an empty address and a flag.
  expect(await detail(dunes)).toMatchObject({ original_url: '', original_viewable: false });
});

test('of a picture with a watermark only its owner gets the original', async () => {
  const { call, get } = tavlo;
  const originals = async (who: 'demo' | 'other' | 'guest') => {
    const image = (await get(who, path(sword, '/detail'))).image as Json;
    const viewer = (await get(who, `/api/app/v1/images/${sword}/viewer`)).image as Json;
    // The original's address can be guessed from those of the other sizes.
    const guessed = String(image.image_url).replace('standard', 'original');
    const { status } = await call(who, 'GET', guessed);
    return [image.original_viewable, image.original_url, viewer.original_url, status, guessed] as const;
  };
  // The fifth value is the guessed address. Comparing the reply with it shows that the guess
  // really is the original's address, so the 404 further down means a refusal and not a wrong
  // guess.
  const open = await originals('demo');
  expect(open).toEqual([true, open[4], open[4], 200, open[4]]);
  for (const who of ['other', 'guest'] as const) expect(await originals(who)).toEqual(open);

  await call('demo', 'PUT', path(sword), { tags: tagsOf(await detail(sword)), watermark: true });
  const own = await originals('demo');
  expect(own).toEqual([true, own[4], own[4], 200, own[4]]);
  for (const who of ['other', 'guest'] as const) {
    // Hiding the address is not enough: the request for it must fail as well, at the very address
    // that works for the owner.
    expect(await originals(who)).toEqual([false, '', '', 404, own[4]]);
  }
});

test('a watermark of an older version with a nickname that ends like an id goes on showing the nickname', () => {
  const maker = newAccount(1, 0, { handle: 'linxia', displayName: '林夏 @studio99' });
  const { mark } = markFor(maker, 'nickname');
  // Carries the mark as bare text, without a note of whether it was made from the nickname or the
  // id.
  const picture = { id: 'a', width: 1, height: 1, mark };
  expect(withPresentMark(picture, { ...maker, displayName: '林夏' }).mark).toBe('Tavlo · 林夏');
});

test.each([
  // A nickname may look like an id.
  ['nickname', 'PATCH', '/api/app/v1/settings/profile', 'display_name', ['@studio99', '夏影']],
  ['id', 'PUT', '/api/user/handle', 'handle', ['linxia2026', 'linxia2027']],
])('a watermark follows each change of its maker’s %s', async (watermark, method, address, field, names) => {
  const { service } = tavlo;
  let token = (await service.signIn()).access_token;
  // Fails at once when a step is refused, so that a later comparison cannot succeed on a change
  // that never happened.
  const save = async (verb: string, url: string, body: Json) => {
    const { status, json } = await service.call(verb, url, { token, body });
    expect(status).toBe(200);
    return json;
  };
  const tags = tagsOf(await detail(dunes));
  // Returns the picture's address as it stands after saving.
  const setMark = async (isOn: boolean) =>
    ((await save('PUT', path(dunes), { tags, watermark: isOn })).image as Json).image_url;
  const shown = async (url: unknown) => Buffer.from(await (await fetch(service.base + url)).arrayBuffer());
  await save('POST', '/api/account/upload-settings', { watermark });
  const former = await setMark(true);
  const before = await shown(former);
  // Two changes in a row show that the mark is renewed from an already renewed one too, not just
  // from the first.
  for (const name of names) {
    // An id may change once a month.
    service.pass(32 * 24 * 60);
    // The clock has just moved on by 32 days, given in minutes, so the save signs in anew.
    token = (await service.signIn()).access_token;
    await save(method, address, { [field]: name });
  }
  const { image_url } = (await tavlo.get('guest', path(dunes, '/detail'))).image as Json;
  const now = await shown(image_url);
  // Both have to differ: a new picture under the old address could be hidden by a client's cache.
  expect([image_url === former, now.equals(before)]).toEqual([false, false]);
  // Lists that were loaded before the first change find it too.
  expect(await shown(former)).toEqual(now);
  await setMark(false);
  // A mark that is taken off and set afresh must give the same bytes as the one that followed the
  // changes of name.
  expect((await shown(await setMark(true))).equals(now)).toBe(true);
});

test('a list that was loaded before an older version renewed a watermark keeps its picture', async () => {
  const { call, service } = tavlo;
  // Goes through `tavlo` and not through the `call` taken out above, because it is used again
  // after the restart, when that one belongs to the closed service.
  const rename = (name: string) =>
    tavlo.call('demo', 'PATCH', '/api/app/v1/settings/profile', { display_name: name });
  await call('demo', 'POST', '/api/account/upload-settings', { watermark: 'nickname' });
  const { json } = await call('demo', 'PUT', path(dunes), {
    tags: tagsOf(await detail(dunes)),
    watermark: true,
  });
  // This change gives the picture a former address, which the stored file must contain for the
  // rewriting below.
  await rename('林夏摄影');
  await service.close({ keepData: true });
  const file = join(service.dataFolder, 'service.json');
  const stored = readFileSync(file, 'utf8');
  // Writes the data in the older form: a list with exactly one former id becomes a single text
  // under `formerId`. Longer lists do not match and stay as they are.
  const older = stored.replaceAll(/"formerIds":\[("[^"]+")\]/g, '"formerId":$1');
  // If the pattern met nothing, the service would start with data in the present form and the test
  // would prove nothing.
  expect(older).not.toBe(stored);
  writeFileSync(file, older);
  tavlo = await openWorks({ dataFolder: service.dataFolder });
  await rename('林夏影像');
  // The address comes from before both changes of name, so it is found only if the old field was
  // read and then carried through the second change.
  const reply = await fetch(tavlo.service.base + (json.image as Json).image_url);
  expect(reply.status).toBe(200);
});

test('an edited tag finds the work, and what a work must have is asked for', async () => {
  const { tags } = (await tavlo.get('demo', '/api/catalog/tags')) as { tags: Json[] };
  const id = (name: string) => Number(tags.find((tag) => tag.name === name)!.tag_id);
  const held = tagsOf(await detail(sword));
  // Besides the reply it checks that a refused edit has left the work's tags untouched.
  const refused = async (wanted: unknown) => {
    const reply = await tavlo.call('demo', 'PUT', path(sword), { tags: wanted as number[] });
    expect(tagsOf(await detail(sword))).toEqual(held);
    return [reply.status, reply.json.message];
  };
  expect(await refused([id('赵云')])).toEqual([400, '场景尚未选择。']);
  expect(await refused([id('影棚'), id('海边')])).toEqual([400, '“场景”只能选一个。']);
  // A valid scene stands beside the unknown id, so the missing tag is the only possible reason for
  // the refusal.
  expect(await refused([id('影棚'), 99_999])).toEqual([400, '有的 Tag 已经不存在，请重新选择。']);
  // A text in place of a list is treated like no tags at all and ends in the same message as a
  // missing scene.
  expect(await refused('影棚')).toEqual([400, '场景尚未选择。']);

  const wanted = [id('海边'), id('赵云'), id('貂蝉')];
  const saved = await tavlo.call('demo', 'PUT', path(sword), { tags: wanted, lang: 'zh' });
  // The comparison includes the order: tags come back as they were sent.
  expect(tagsOf(saved.json.image as ListedWork)).toEqual(wanted);
  const found = await tavlo.works('other', `/api/images?sort=time&limit=60&tags=${id('海边')},${id('貂蝉')}`);
  expect(idsOf(found)).toContain(sword);
});

test('only its maker changes a work', async () => {
  const before = await detail(sword);
  // The detail reply has no place in it, so the place is read separately here and compared again
  // at the end.
  const { place } = await tavlo.get('demo', path(sword, '/place'));
  const attempts: [string, string, Json?][] = [
    ['PUT', '', { tags: tagsOf(before) }],
    ['DELETE', ''],
    ['POST', '/rotate', { degrees: 90 }],
    ['PUT', '/shooting-params', { public: false }],
    ['PUT', '/place', { place_id: 501 }],
    ['DELETE', '/place'],
    ['DELETE', '/lighting'],
    ['DELETE', '/pose'],
  ];
  for (const [method, action, body] of attempts) {
    // Looks at the code and not just at a failure, since a wrong address or body would be refused
    // too.
    expect((await tavlo.call('other', method, path(sword, action), body)).json.code).toBe('not_owner');
  }
  expect(await detail(sword)).toEqual(before);
  expect(await tavlo.get('demo', path(sword, '/place'))).toEqual({ ok: true, place });
});

test('what somebody keeps to himself is not sent to others', async () => {
  // Gives two answers: whether the parameters were sent, and whether they are marked as public.
  const params = async (who: 'demo' | 'other') => {
    const { image } = (await tavlo.get(who, path(sword, '/detail'))) as { image: Json };
    return [image.shooting_params !== null, image.shooting_params_public];
  };
  expect(await params('other')).toEqual([true, true]);
  const hidden = await tavlo.call('demo', 'PUT', path(sword, '/shooting-params'), { public: false });
  expect(hidden.json.public).toBe(false);
  // The maker still gets his parameters after hiding them; others get null but can see that they
  // are not public.
  expect([await params('demo'), await params('other')]).toEqual([
    [true, false],
    [false, false],
  ]);
  // The work's place waits for review.
  expect(await tavlo.get('demo', path(sword, '/place'))).toMatchObject({ place: { pending: true } });
  // Until then only the maker sees it; others are told that there is none.
  expect(await tavlo.get('other', path(sword, '/place'))).toMatchObject({ place: null });
});

test('a lighting diagram has a new address each time, and the former file is gone', async () => {
  const bytes = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#fff' } })
    .png()
    .toBuffer();
  // Sends a form with one file and returns the reply, whether it was accepted or refused.
  const send = async (content: Uint8Array) => {
    const body = new FormData();
    body.append('file', new Blob([new Uint8Array(content)]), '灯位.png');
    return (await tavlo.call('demo', 'POST', path(dunes, '/lighting'), body)).json;
  };
  const status = async (address: unknown) => (await fetch(tavlo.service.base + address)).status;
  const { lighting_url: first } = await send(bytes);
  expect(await detail(dunes)).toMatchObject({ has_lighting: true, lighting_url: first });
  // The very same bytes again: the address must change with each upload, not with the content.
  const { lighting_url: second } = await send(bytes);
  expect([await status(first), await status(second)]).toEqual([404, 200]);

  expect((await send(Buffer.from('no picture'))).code).toBe('bad_request');
  // A refused upload must not cost the work the diagram that it already has.
  expect(await detail(dunes)).toMatchObject({ lighting_url: second });
  await tavlo.call('demo', 'DELETE', path(dunes, '/lighting'));
  expect(await detail(dunes)).toMatchObject({ has_lighting: false, lighting_url: '' });
  expect(await status(second)).toBe(404);
});

test('a deleted work is gone everywhere', async () => {
  // The favorite and the visit put the work into the lists checked below and give its maker
  // something to be notified of. Without them those checks would pass even if deleting cleaned up
  // nothing.
  await tavlo.call('other', 'POST', path(sword, '/favorite'));
  await tavlo.get('other', path(sword, '/detail'));
  expect((await tavlo.call('demo', 'DELETE', path(sword))).json.ok).toBe(true);
  const lists = ['/api/images?sort=likes', '/api/ranking?mode=likes_month'];
  for (const tab of ['works', 'favorites', 'history']) lists.push(`/api/app/v1/profile/1009/${tab}`);
  for (const list of lists) expect(idsOf(await tavlo.works('other', list))).not.toContain(sword);
  expect((await tavlo.call('demo', 'GET', path(sword, '/detail'))).status).toBe(404);
  const { items } = await tavlo.get('demo', '/api/notifications/events/engagement');
  // The maker's notifications may speak of other works, so only those about the deleted one are
  // counted.
  expect((items as Json[]).filter((one) => one.image_id === sword)).toEqual([]);
});

test('guests may only look, members react, and makers edit', async () => {
  const allowed = async (who: 'demo' | 'other' | 'guest') => {
    const { image } = (await tavlo.get(who, path(sword, '/detail'))) as { image: Json };
    // Keeps the names of capabilities that are exactly true; sorting makes the comparison
    // independent of their order in the reply.
    const can = Object.entries(image.capabilities as Json).filter(([, value]) => value === true);
    return [can.map(([key]) => key).sort(), image.has_pose_analysis];
  };
  const all = ['can_add_to_queue', 'can_favorite', 'can_like', 'can_pose_view'];
  const own = ['can_delete', 'can_edit_tags', 'can_manage_lighting', 'can_retrieve_original', 'is_own'];
  // The work does have a pose, as the next two checks show, but a guest is told that there is
  // none.
  expect(await allowed('guest')).toEqual([[], false]);
  expect(await allowed('other')).toEqual([[...all, 'can_report'].sort(), true]);
  // The owner may do all that members may except report the work.
  expect(await allowed('demo')).toEqual([[...all, ...own, 'can_pose_regenerate'].sort(), true]);
  await tavlo.call('demo', 'DELETE', path(sword, '/pose'));
  // With the pose gone, making one takes the place of making it again; the two are never offered
  // together.
  expect(await allowed('demo')).toEqual([[...all, ...own, 'can_pose_generate'].sort(), false]);
});
