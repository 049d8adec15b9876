/*
 * Drives the creator endpoints of a running service and compares what the editor, the card's owner
 * and visitors get back. All tests share one service and two signed-in accounts, and their changes
 * stay in place, so later tests build on earlier ones and the order in the file counts. Time is
 * moved by hand: service.pass lets uploads get through their review, and the last test sets the
 * clock years ahead. Most tests write through send, then read through open for the editor's view
 * or cardOf for the card as shown.
 */
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Json } from '../../core/area.ts';
import { startService } from '../../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
/**
 * This account owns the card linxia and has no membership; the other one owns xingye24 and is a
 * member. Tests write with the token and read the public card by its name.
 */
let free: string;
let member: string;
beforeAll(async () => {
  service = await startService();
  free = (await service.signIn()).access_token;
  member = (await service.signIn('13800138009')).access_token;
});
afterAll(() => service.close());

interface Editor extends Json {
  readonly page: Json;
  readonly blocks: { block_id: number; block_type: string; config: Json; content: Json; social: boolean }[];
  readonly app_blocks: (Json & { id: number; config: Json })[];
}

/**
 * The parsed answer comes back whatever the status, so a refusal doesn't throw; tests must look at
 * ok or code themselves.
 */
const send = async (method: string, path: string, token: string, body?: Json | FormData) =>
  (await service.call(method, `/api/creator/${path}`, { token, body })).json;
const open = async (token = free) => (await send('GET', 'page', token)) as unknown as Editor;
/**
 * Without a token this is the view of a visitor. The card is undefined when the visitor may not
 * see it, which the cast hides from the type checker.
 */
const cardOf = async (name: string, token?: string) =>
  (await service.call('GET', `/api/app/v1/creator/${name}/card`, { token })).json.card as Json & {
    blocks: { id: number; type: string; config: Json; text: Json }[];
  };
/**
 * A refused block carries no id and gives NaN here, so tests that expect a refusal call send
 * directly.
 */
const add = async (block_type: string, config: Json = {}, token = free) =>
  Number((await send('POST', 'blocks', token, { block_type, config })).block_id);
const form = (field: string, bytes: Uint8Array, name: string, fields: Record<string, string> = {}) => {
  const made = new FormData();
  for (const [key, value] of Object.entries(fields)) made.append(key, value);
  made.append(field, new File([new Uint8Array(bytes)], name));
  return made;
};
/**
 * The picture is encoded afresh as a real JPEG, because uploads are decoded and a made-up byte
 * string would be refused.
 */
const picture = async (field: string) => {
  const bytes = await sharp({ create: { width: 60, height: 40, channels: 3, background: '#a1b2c3' } })
    .jpeg()
    .toBuffer();
  return form(field, bytes, 'photo.jpg');
};

test('a change of the header leaves alone what it does not name', async () => {
  await send('POST', 'page', free, { header: { avatar: { shape: 'square' } } });
  // The second change names the avatar's size but not its shape, so the square from the first one
  // must survive a merge two levels deep. The headline also loses the spaces around it.
  await send('POST', 'page', free, {
    headline: ' 新的身份 ',
    header: { avatar: { size: 'l' }, tags: ['原神'] },
  });
  expect((await open()).page).toMatchObject({
    headline: '新的身份',
    header: { align: 'center', tags: ['原神'], avatar: { shape: 'square', size: 'l' } },
  });
  expect((await cardOf('linxia')).header).toMatchObject({ avatar: { shape: 'square', size: 104 } });
});

test('limits count characters as people see them', async () => {
  const save = async (headline: string) => (await send('POST', 'page', free, { headline })).ok;
  // Each headline is 29 characters plus one more, thus 30 as seen. The heart consists of two code
  // points and the family of five, so counting code points would give 31 and 34 and refuse them.
  expect(await Promise.all(['❤️', '👩‍👩‍👧', '好'].map((last) => save('一'.repeat(29) + last)))).toEqual([
    true,
    true,
    true,
  ]);
  // Here 29, the heart and one more make 31 visible characters, one too many.
  expect(await save(`${'一'.repeat(29)}❤️好`)).toBe(false);
});

test('a font of null goes back to the usual one', async () => {
  const fonts = async (change: Json) => {
    await send('POST', 'page', free, { page_style: { fonts: change } });
    return ((await open()).page.page_style as Json).fonts;
  };
  expect(await fonts({ body: 'serif', name: 'song' })).toEqual({ body: 'serif', name: 'song' });
  // The null removes the key instead of being stored, and the font for names, which isn't
  // mentioned, stays.
  expect(await fonts({ body: null })).toEqual({ name: 'song' });
});

test('what only members may have is refused whole, and what a membership has left behind may stay', async () => {
  // The headline alone would be allowed. It is sent along with member-only looks to show that a
  // refusal saves none of the change, not even the permitted part.
  const change = { headline: '不该留下', layout: 'ticket', background_follow: true };
  expect((await send('POST', 'page', free, change)).code).toBe('membership_required');
  expect((await open()).page).not.toMatchObject({ headline: '不该留下' });
  expect((await send('POST', 'blocks', free, { block_type: 'product' })).code).toBe('membership_required');

  // This account's membership has run out. Its saved setting still hides the brand, and ordinary
  // edits go through, yet the public card shows the brand again.
  const former = (await service.signIn('13800138010')).access_token;
  expect((await send('POST', 'page', former, { headline: '照常编辑' })).ok).toBe(true);
  expect((await open(former)).looks).toMatchObject({ show_brand: false, member_expired: true });
  expect((await cardOf('jiuyue09')).brand).toMatchObject({ show: true });
});

test('a layout brings its own background, and the former one can be taken back', async () => {
  const { background_followed } = await send('POST', 'page', member, {
    layout: 'journal',
    background_follow: true,
  });
  // The answer names the theme that was replaced, which gives the editor what it needs to offer
  // the way back.
  expect(background_followed).toEqual({ from: 'night' });
  expect((await open(member)).page.background_state).toMatchObject({
    kind: 'follow',
    effective_theme: 'kraft',
  });
  const back = { background_type: 'gradient', background_theme: 'night', text_color: '#F8FAFC' };
  // An animated background would cover the former one.
  await send('POST', 'page', member, { motion_bg: '' });
  // Going back means sending the former theme as a chosen background, which ends the following of
  // the layout. The dark flag on the public card shows that night is in effect again.
  await send('POST', 'page', member, back);
  expect((await cardOf('xingye24')).theme).toMatchObject({ dark: true, text_color: '#F8FAFC' });
});

test('a block is what visitors see of it, under one id', async () => {
  const items = [{ title: '问', body: '答' }, { title: '' }];
  const id = await add('faq', { items });
  // Only open_first is sent, so the items must come through the merge untouched.
  await send('POST', `blocks/${id}`, free, { config: { open_first: true } });
  const [{ blocks, app_blocks }, seen] = [await open(), await cardOf('linxia')];
  expect(blocks.find(({ block_id }) => block_id === id)?.config).toMatchObject({
    items,
    open_first: true,
  });
  // Only the editor shows the empty row.
  const shown = { items: [{ q: '问', a: '答' }], open_first: true };
  // Saved rows have title and body, shown rows q and a. The editor's preview and the public card
  // are held to the same object, so the two can't drift apart.
  expect(app_blocks.find((block) => block.id === id)?.config).toEqual(shown);
  expect(seen.blocks.find((block) => block.id === id)?.config).toEqual(shown);

  await send('POST', `blocks/${id}`, free, { enabled: false });
  expect((await cardOf('linxia')).blocks.some((block) => block.id === id)).toBe(false);
  // The second round deletes a block that is gone already and must still succeed, as its id was
  // once given out.
  for (const _ of [1, 2]) expect((await send('DELETE', `blocks/${id}`, free)).ok).toBe(true);
});

test('a text shows its newest words, whichever way they were sent', async () => {
  // A line break in the plain text starts a new paragraph, so two entries are expected in the
  // shown document.
  const id = await add('text', { text: '一\n二' });
  const lines = async () => {
    const { text } = (await cardOf('linxia')).blocks.find((block) => block.id === id)!;
    return (text.doc as { runs: { text: string }[] }[]).map(({ runs }) => runs[0]?.text);
  };
  expect(await lines()).toEqual(['一', '二']);
  const content = { body: { blocks: [{ type: 'p', runs: [{ text: '三' }] }] } };
  // Plain and formatted words arrive together here, and the formatted ones are kept.
  await send('POST', `blocks/${id}`, free, { config: { text: '三' }, content });
  expect(await lines()).toEqual(['三']);
  // Now only the plain text comes. If the saved formatting weren't dropped, the card would go on
  // showing 三.
  await send('POST', `blocks/${id}`, free, { config: { text: '四' } });
  expect(await lines()).toEqual(['四']);
});

test('a new order leaves blocks in their place that it does not know', async () => {
  const ids = async () => (await open()).blocks.map(({ block_id }) => block_id);
  const before = await ids();
  const late = await add('divider');
  // The unknown id must be skipped without shifting the others, and the late block, which isn't
  // named, must stay last. toReversed copies, so the list read before remains usable for the
  // comparison.
  await send('POST', 'blocks/reorder', free, { ids: [99_999, ...before.toReversed()] });
  expect(await ids()).toEqual([...before.toReversed(), late]);
});

test('an uploaded picture is for its owner alone until it has been looked at', async () => {
  const { block_id, review_pending } = await send('POST', 'blocks/image', free, await picture('image'));
  expect(review_pending).toBe(true);
  // Both ways to the picture are tried, the block on the card and the direct address of the file.
  // Hiding only the block would leave the file open to whoever knows its address.
  const seenBy = async (token?: string) => [
    (await cardOf('linxia', token)).blocks.some(({ id }) => id === block_id),
    (await service.call('GET', `/u/linxia/media/${block_id}`, { token })).status,
  ];
  expect([await seenBy(free), await seenBy()]).toEqual([
    [true, 200],
    [false, 404],
  ]);
  const status = (await open()).app_blocks.find(({ id }) => id === block_id);
  expect(status).toMatchObject({ review_status: 'pending', unavailable: false });
  // Once the review time has passed, visitors get the same answers that the owner had from the
  // start.
  service.pass(5);
  expect(await seenBy()).toEqual([true, 200]);
});

test('one damaged picture leaves the others alone, and a long one stays readable', async () => {
  const id = await add('image_grid');
  const long = sharp({ create: { width: 1080, height: 12_000, channels: 3, background: '#a1b2c3' } });
  const selection = form('images', await long.jpeg().toBuffer(), '长图.jpg');
  const whole = await sharp({ create: { width: 900, height: 900, channels: 3, background: '#123' } })
    .jpeg()
    .toBuffer();
  // The file is cut in the middle, so it still begins like a JPEG and the damage shows only when
  // the image data is decoded.
  const half = new Uint8Array(whole.subarray(0, whole.length / 2));
  selection.append('images', new File([half], '半张.jpg'));
  const reason = '半张.jpg：这张图片不完整或已损坏，请重新选择。';
  // The batch counts as a success because one picture was kept; the damaged one is reported by its
  // file name.
  expect(await send('POST', `blocks/${id}/images/batch`, free, selection)).toMatchObject({
    ok: true,
    refusals: [reason],
  });
  // A plain fetch is used because the image's bytes are needed, and the owner's token because the
  // picture is still under review.
  const kept = await fetch(`${service.base}/u/linxia/media/${id}/0`, {
    headers: { authorization: `Bearer ${free}` },
  });
  const { width, height } = await sharp(await kept.arrayBuffer()).metadata();
  // The width is brought down to 768 and the height follows it: 12,000 × 768 / 1080 is 8533. A
  // limit on the longer side would have made the text in such a picture tiny.
  expect([width, height]).toEqual([768, 8533]);
  // With nothing left to keep, the same reason becomes the message of a failed request.
  const alone = await send('POST', `blocks/${id}/images/batch`, free, form('images', half, '半张.jpg'));
  expect(alone).toMatchObject({ ok: false, message: reason });
});

test('words stay with their pictures when one of them goes', async () => {
  const { items } = await send('GET', 'picker/works?offset=0', free);
  const works = (items as { image_id: string }[]).slice(0, 3).map(({ image_id }) => image_id);
  const id = await add('image_grid');
  await send('POST', `blocks/${id}/refs`, free, { image_ids: works.slice(0, 2) });
  // The block now holds two works and one upload. Captions are sent as a list and belong to the
  // pictures by position.
  await send('POST', `blocks/${id}/images/batch`, free, await picture('images'));
  const images = [{ caption: '甲' }, { caption: '乙' }, { caption: '丙' }];
  await send('POST', `blocks/${id}`, free, { config: { images } });
  const picturesOf = ({ blocks }: Editor) =>
    blocks.find(({ block_id }) => block_id === id)?.config.images as Json[];
  const ids = picturesOf(await open()).map((one) => one.id);
  await send('DELETE', `blocks/${id}/images/1`, free);
  const left = await open();
  // Three distinct ids come first, then the check that the third picture keeps both its caption
  // and its id after the second is gone. Renumbering would change the address under which it is
  // served.
  expect([new Set(ids).size, picturesOf(left)]).toEqual([
    3,
    [
      { ...images[0], id: ids[0] },
      { ...images[2], id: ids[2] },
    ],
  ]);
  expect(left.app_blocks.find((block) => block.id === id)?.config.images).toMatchObject([
    { caption: '甲', image_url: `/u/linxia/media/${id}/${ids[0]}` },
    { caption: '丙', image_url: `/u/linxia/media/${id}/${ids[2]}` },
  ]);
  const many = Array.from({ length: 11 }, () => works[0]);
  // The same work eleven times still asks for eleven slots, on top of the two pictures already
  // there.
  expect((await send('POST', `blocks/${id}/refs`, free, { image_ids: many })).code).toBe('slots_full');
  const foreign = { image_ids: ['202609180001'] };
  expect((await send('POST', `blocks/${id}/refs`, free, foreign)).code).toBe('bad_request');
});

test('a work that was deleted leaves no hole for visitors, and its owner is told', async () => {
  const { items } = await send('GET', 'picker/works?offset=0', free);
  const [gone, stays] = (items as { image_id: string }[]).slice(-2).map(({ image_id }) => image_id);
  const single = Number(
    (await send('POST', 'blocks/ref', free, { block_type: 'image', image_id: gone })).block_id,
  );
  // The deleted work is used twice, alone in one block and beside another work in a row, because
  // the two cases end differently.
  const row = await add('image_row3');
  await send('POST', `blocks/${row}/refs`, free, { image_ids: [gone, stays] });
  await service.call('DELETE', `/api/image/${gone}`, { token: free });
  const seenBy = async (token?: string) => {
    const { blocks } = await cardOf('linxia', token);
    const configOf = (wanted: number) => blocks.find(({ id }) => id === wanted)?.config;
    return { single: configOf(single), images: configOf(row)!.images as Json[] };
  };
  const own = await seenBy(free);
  expect(own).toMatchObject({ single: { unavailable: true }, images: [{ unavailable: true }, {}] });
  // Visitors lose the single block altogether, while the row closes up around the remaining
  // picture. The owner sees both places marked as unavailable.
  expect(await seenBy()).toEqual({ single: undefined, images: [own.images[1]] });
});

// The id ends before the query in the first address. The short link is accepted but yields an
// empty id, since it doesn't say which film it leads to.
test.each([
  ['video', 'https://www.bilibili.com/video/BV1xx411c7mD?p=1', { video_id: 'BV1xx411c7mD' }],
  ['video', 'https://b23.tv/abc', { video_id: '' }],
  ['music', 'https://music.163.com/#/song?id=1234', { music_id: '1234' }],
])('%s %s is recognised as %o', async (type, url, found) => {
  const id = await add(type, { url });
  expect((await open()).blocks.find(({ block_id }) => block_id === id)?.config).toMatchObject(found);
});

test('a button that leads to a blocked address is on no public card', async () => {
  const id = await add('link', { platform: 'site', url: 'phishing.example/login' });
  expect((await open()).app_blocks.find((block) => block.id === id)).toMatchObject({ url_blocked: true });
  // The card is read with the owner's token, so a blocked button is missing even from the owner's
  // view of the card; only the editor explains why.
  const isShown = async () => (await cardOf('linxia', free)).blocks.some((block) => block.id === id);
  expect(await isShown()).toBe(false);
  await send('POST', `blocks/${id}`, free, { config: { url: 'linxia.example' } });
  expect(await isShown()).toBe(true);
});

test('a block that is sent again after its answer was lost is there once', async () => {
  const body = { block_type: 'spacer', config: { height: 56 } };
  // Both requests carry the same key, so the second gets the first one's block id back and the
  // list grows by one.
  const headers = { 'x-tavlo-idempotency-key': 'card-1' };
  const addOnce = async () =>
    (await service.call('POST', '/api/creator/blocks', { token: free, body, headers })).json.block_id;
  const before = (await open()).blocks.map(({ block_id }) => block_id);
  const id = await addOnce();
  expect(await addOnce()).toBe(id);
  expect((await open()).blocks.map(({ block_id }) => block_id)).toEqual([...before, id]);
});

test('an own picture lies behind the card once it has been looked at, whatever the layout', async () => {
  const { review_pending } = await send('POST', 'background', member, await picture('background'));
  expect(review_pending).toBe(true);
  // Following a layout normally replaces the background, as the journal test shows. An own picture
  // must outlast that.
  await send('POST', 'page', member, { layout: 'portfolio', background_follow: true });
  const ground = async (token?: string) => {
    const { background } = (await cardOf('xingye24', token)).theme as { background: { layers: Json[] } };
    return background.layers.find(({ type }) => type === 'image')?.url;
  };
  const url = String(await ground(member));
  expect((await service.call('GET', url)).headers.get('content-type')).toBe('image/webp');
  expect(await ground()).toBeUndefined();
  service.pass(5);
  // Before the review visitors get no image layer; afterwards they get the very address that the
  // owner had.
  expect(await ground()).toBe(url);
  expect((await send('POST', 'background', free, await picture('background'))).code).toBe(
    'membership_required',
  );
});

test('an uploaded film opens the card and plays in pieces', async () => {
  const film = Buffer.from('1a45dfa3000102030405060708', 'hex');
  const sent = await send('POST', 'looks/video', member, form('video', film, 'a.webm', { slot: 'intro' }));
  expect(sent.ok).toBe(true);
  const { src } = (await cardOf('xingye24')).intro as { src: string };
  // A range includes both ends, so 5-7 asks for three bytes, which are 01, 02 and 03 of the
  // thirteen sent.
  const piece = await service.call('GET', src, { headers: { range: 'bytes=5-7' } });
  expect([piece.status, piece.headers.get('content-type')]).toEqual([206, 'video/webm']);
  expect([piece.text, piece.headers.get('content-range')]).toEqual(['\x01\x02\x03', 'bytes 5-7/13']);
  // The name promises a film but the content is text, so the refusal must rest on the bytes.
  const text = form('video', Buffer.from('no film at all'), 'a.mp4', { slot: 'intro' });
  expect((await send('POST', 'looks/video', member, text)).code).toBe('bad_request');
});

test('whoever has published no works has pictures of the card on its cover, once others may see them', async () => {
  const token = (await service.signIn('13800138013')).access_token;
  await send('POST', 'blocks/image', token, await picture('image'));
  const cover = async () => ((await cardOf('muyun')).header as Json).cover_images as string[];
  // The uploaded picture is still under review, so the cover stays empty for visitors.
  expect(await cover()).toEqual([]);
  service.pass(5);
  const [address] = await cover();
  const statusOf = async () => (await service.call('GET', address!)).status;
  expect(await statusOf()).toBe(200);
  // The same address shows nothing once the block is hidden.
  const id = /\d+(?=\/[^/]+$)/.exec(address!)?.[0];
  await send('POST', `blocks/${id}`, token, { enabled: false });
  expect(await statusOf()).toBe(404);
});

test('a link to the card is sent with the words that its owner has chosen', async () => {
  const head = async () => (await service.call('GET', '/u/xingye24')).text.split('</head>')[0];
  expect(await head()).toContain('<title>星野 · Tavlo</title>');
  await send('POST', 'page', member, { share: { title: '星野的夜空', description: '只拍晚上' } });
  // The s flag lets the dot cross line breaks, as the description may stand on a later line than
  // the title.
  expect(await head()).toMatch(/<title>星野的夜空 · Tavlo<\/title>.*content="只拍晚上"/s);
  expect((await send('POST', 'page', free, { share: { title: '我' } })).code).toBe('membership_required');
});

test('page, home and public card agree on who may see the card', async () => {
  await send('POST', 'page', member, { visibility: 'paused' });
  const home = (await service.call('GET', '/api/app/v1/creator/home', { token: member })).json.home as Json;
  // The portfolio layout was set by the background test above, so this one depends on having run
  // after it.
  expect(home).toMatchObject({ username: 'xingye24', visibility: 'paused', layout: { key: 'portfolio' } });
  expect([await cardOf('xingye24'), (await cardOf('xingye24', member)).short_url]).toEqual([
    undefined,
    home.url,
  ]);
});

test('what has left a card with the membership is for its owner alone, also by its address', async () => {
  // The test before has paused the card, which would hide the picture for a different reason.
  await send('POST', 'page', member, { visibility: 'public' });
  const sent = await picture('image');
  sent.append('block_type', 'image_split');
  const { block_id } = await send('POST', 'blocks/image', member, sent);
  const seenBy = async (token?: string) =>
    (await service.call('GET', `/u/xingye24/media/${block_id}`, { token })).status;
  service.pass(5);
  expect(await seenBy()).toBe(200);
  // All sessions end with this jump in time, so this test is the last.
  service.clock.now = new Date('2030-01-01T10:00:00+08:00');
  const owner = (await service.signIn('13800138009')).access_token;
  // The picture passed its review and was public a moment ago, so the 404 can only come from the
  // membership's end. The owner needs a new session to ask.
  expect([await seenBy(), await seenBy(owner)]).toEqual([404, 200]);
});
