/*
 * Checks cards over HTTP as their owners, other users and guests meet them, from the reply with
 * its pages to statistics, calendar files, fonts and drawn pictures. One service with its sample
 * cards serves all tests, and what a test changes stays for those after it. `demo` is the owner of
 * the card linxia. `other` owns studio99, which is paused, and serves elsewhere as the signed-in
 * stranger.
 */
import { decodeQR } from 'qr/decode.js';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { dayStates } from '../../src/bookings/availability/day-states.ts';
import { dayStateOf } from '../../src/card/model/open-days.ts';
import type { Json } from '../core/area.ts';
import { startService } from '../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
let demo: string;
let other: string;
beforeAll(async () => {
  service = await startService();
  demo = (await service.signIn()).access_token;
  other = (await service.signIn('13800138008')).access_token;
});
afterAll(() => service.close());

const get = (path: string, token?: string) => service.call('GET', path, { token });
/**
 * `name` goes into the path as it is, so a user id or `code/` with a short code works as well.
 */
const cardOf = async (name: string, token?: string) =>
  (await get(`/api/app/v1/creator/${name}/card`, token)).json.card as Json & {
    blocks: (Json & { id: number; type: string; config: Json })[];
    socials: { id: number; config: Json }[];
    follow: Json;
    /**
     * A block that is split over pages has one item on each, and `from` and `to` say which part
     * stands there.
     */
    pagination?: { pages: { items: { id: string; from?: number; to?: number }[]; role?: string }[] };
  };

test('name, user id and short link lead to one card', async () => {
  const card = await cardOf('linxia');
  // Ten characters, one for each byte that `codeOf` takes, and none of i, l, o, 0 and 1, which are
  // left out of its letters.
  expect(card.short_url).toMatch(/^https:\/\/www\.tavlo\.test\/c\/[abcdefghjkmnpqrstuvwxyz23456789]{10}$/);
  const code = String(card.short_url).split('/').pop();
  expect([await cardOf('1001'), await cardOf(`code/${code}`)]).toEqual([card, card]);
  expect((await get('/api/app/v1/creator/nobody-here/card')).json.code).toBe('not_found');
});

test('a hidden contact stands in no reply before somebody asks for it', async () => {
  const hidden = ['linxia_photo', '138 0013 8000'];
  // Searches the reply as text, so a contact is found in whatever field it stands.
  const seen = (text: string) => hidden.map((contact) => text.includes(contact));
  for (const token of [undefined, other]) {
    expect(seen(JSON.stringify(await cardOf('linxia', token)))).toEqual([false, false]);
  }
  // The owner does get both. This also shows that they are spelled here as on the card, without
  // which the checks above would prove nothing.
  expect(seen(JSON.stringify(await cardOf('linxia', demo)))).toEqual([true, true]);
  const { items } = (await get('/u/linxia/contacts')).json as { items: { block_id: number }[] };
  expect(seen(JSON.stringify(items))).toEqual([true, true]);
  const card = await cardOf('linxia');
  const locked = [...card.socials, ...card.blocks].filter(({ config }) => config.contact_locked);
  // The contacts that can be asked for must be just those that the card marks as locked. Both
  // lists are sorted because their order doesn't matter.
  expect(items.map(({ block_id }) => block_id).sort()).toEqual(locked.map(({ id }) => id).sort());
});

test('a paused card is closed to all but its owner, in all its parts', async () => {
  const paths = [
    '/api/app/v1/creator/studio99/card',
    '/u/studio99/contacts',
    '/u/studio99/schedule.ics?block=1',
  ];
  // `demo` is signed in but doesn't own this card. The path stands in the pair so that a failure
  // tells which one it was.
  for (const path of paths) expect([path, (await get(path, demo)).json.code]).toEqual([path, 'card_paused']);
  expect((await cardOf('studio99', other)).is_owner).toBe(true);
});

test('following on the card and elsewhere is the same', async () => {
  // Read first, so that the test holds whether or not the sample data begin with a follow.
  const before = (await cardOf('yunqi', other)).follow.is_following;
  // Changed by user id, away from the card, which must then show the new state.
  await service.call(before ? 'DELETE' : 'POST', '/api/user/1101/follow', { token: other });
  expect((await cardOf('yunqi', other)).follow).toEqual({ visible: true, own: false, is_following: !before });
});

test.each(['shanlan', 'nightbus', 'qingtuan', 'haifeng'])(
  'every block of %s stands whole on the pages',
  async (name) => {
    const card = await cardOf(name);
    const pages = card.pagination?.pages ?? [];
    // Only the cover may be without items.
    expect([pages[0]?.role, pages.every((page, index) => index === 0 || page.items.length > 0)]).toEqual([
      'cover',
      true,
    ]);
    const items = pages.flatMap((page) => page.items);
    // No block is left out, and no page names one that the card doesn't have. The set drops the
    // repeats of blocks that are split over pages. Ids are numbers in blocks but texts in pages.
    expect([...new Set(items.map(({ id }) => id))].sort()).toEqual(
      card.blocks.map(({ id }) => String(id)).sort(),
    );
    for (const { id } of card.blocks) {
      const parts = items.filter((item) => item.id === String(id));
      // Each part begins where the one before has ended; without a beginning a page shows the whole block.
      const first = parts.length > 1 ? 0 : undefined;
      // Parts from 0 to 4, from 4 to 9 and from 9 on have the beginnings 0, 4 and 9, which must
      // equal 0 followed by the ends 4 and 9. A gap or an overlap between two parts breaks this.
      expect(parts.map(({ from }) => from)).toEqual([first, ...parts.slice(0, -1).map(({ to }) => to)]);
      // The last part has no end, so it runs to the end of the block.
      expect(parts.at(-1)?.to).toBeUndefined();
    }
  },
);

test('a long text goes on over several pages', async () => {
  const { blocks, pagination } = await cardOf('qingtuan');
  // Should the card have no text block, this becomes the text `undefined`, which is on no page,
  // and the test fails.
  const id = String(blocks.find(({ type }) => type === 'text')?.id);
  const pages = pagination?.pages.filter(({ items }) => items.some((item) => item.id === id));
  expect(pages?.length).toBeGreaterThan(1);
});

test('a picture is sent again only when it has changed, a film in pieces', async () => {
  const { blocks } = await cardOf('linxia');
  const slider = blocks.find(({ type }) => type === 'image_slider')?.config.images as { image_url: string }[];
  const path = slider[0]!.image_url;
  const first = await get(path);
  // Sends the tag of the first reply back. As the picture is still the same, the answer is 304,
  // and the browser keeps its copy.
  const headers = { 'if-none-match': first.headers.get('etag') ?? '' };
  expect([first.status, (await service.call('GET', path, { headers })).status]).toEqual([200, 304]);

  const film = String(((await cardOf('xingye24')).theme as { motion: Json }).motion.video_url);
  // Both ends of a range are included, so this asks for ten bytes.
  const piece = await service.call('GET', film, { headers: { range: 'bytes=10-19' } });
  expect([piece.status, piece.headers.get('content-length') ?? piece.text.length]).toEqual([
    206,
    expect.anything(),
  ]);
  // The number after the slash is the length of the whole film, here at least five digits.
  expect(piece.headers.get('content-range')).toMatch(/^bytes 10-19\/\d{5,}$/);
  // A range that begins behind the end of the film can't be met, which HTTP answers with 416.
  const beyond = await service.call('GET', film, { headers: { range: 'bytes=99999999-' } });
  expect(beyond.status).toBe(416);
});

test('visits and taps of others are counted, those of guests and the own ones are not', async () => {
  const owner = (await service.signIn('13800138009')).access_token;
  const { blocks } = await cardOf('xingye24');
  const { id, config } = blocks.find(({ type }) => type === 'link')!;
  const hit = (token: string | undefined, e: string, b = 0) =>
    service.call('POST', '/api/app/v1/card-stats/hit', { token, body: { u: 'xingye24', e, b, s: 'qr' } });
  // Neither of these two visits may appear in the totals below.
  for (const token of [owner, undefined]) await hit(token, 'view');
  // One user looks twice and taps once, which makes two views, one visitor and one click.
  for (const e of ['view', 'view', 'click']) await hit(other, e, e === 'click' ? id : 0);
  const stats = (await get('/api/creator/stats?days=90', owner)).json;
  expect(stats).toMatchObject({
    options: [7, 30, 90].map((days) => ({ days, allowed: true })),
    totals: { views: 2, visitors: 1, clicks: 1 },
    sources: { direct: 0, qr: 2, site: 0 },
    buttons: [{ label: config.label, clicks: 1 }],
  });
  // The statistics of one's own card need a membership, which this user lacks.
  expect((await get('/api/creator/stats?days=90', other)).json.code).toBe('membership_required');
});

test('the ledger and the card tell the same', async () => {
  const states = [...dayStates.keys()];
  for (const state of states) {
    // The state is the last digit of the day: state 3 is stored for 2026-11-23. Each state so gets
    // a day of its own, as long as the states are single digits.
    const days = [`2026-11-2${state}`];
    await service.call('PUT', '/api/availability/days', { token: demo, body: { days, state } });
  }
  const { blocks } = await cardOf('linxia');
  const configOf = (type: string) => blocks.find((block) => block.type === type)?.config as Json;
  const [month] = configOf('availability').cal as { label: string; lead: number; cells: Json[] }[];
  // November 2026 begins on a Sunday, and the lead of 0 says that no empty place comes before it.
  // Cells count from 0, so cell 22 is the 23rd, the day that got state 3.
  expect([month?.label, month?.lead, month?.cells[22]]).toEqual([
    '2026年11月',
    0,
    { key: 'full', d: 23, past: false },
  ]);
  // Day 20 + state stands in cell 19 + state. `dayStateOf` is the function of the card's own code,
  // so the state is followed from the ledger to what the page makes of it.
  const names = states.map((state) => dayStateOf(month!.cells[19 + state]!)?.name);
  expect(names).toEqual([...dayStates.values()].map(({ label }) => label));

  const calendar = (await get('/api/bookings/calendar?start=2026-11-14&end=2026-12-31', demo)).json;
  // A card can have several schedule blocks, while the calendar has all appearances in one list.
  // The items are joined in the order of the blocks, which the calendar must keep.
  const shown = blocks
    .filter(({ type }) => type === 'schedule')
    .flatMap(({ config }) => config.items as Json[]);
  const schedule = calendar.schedule as Json[];
  expect(schedule.map(({ id, title }) => [id, title])).toEqual(
    shown.map(({ ics_id, event }) => [ics_id, event]),
  );
  expect(schedule.map(({ live }) => live)).toEqual([false, false, true]);

  const imported = (await service.call('POST', '/api/bookings/presets/import-card', { token: demo })).json;
  expect([imported.added, imported.skipped]).toEqual([2, 2]);
  // The owner of a paused card is told so beside the ledger.
  expect((await get('/api/availability', other)).json.card).toEqual({ visibility: 'paused' });
});

test('an appearance goes into the calendar of a phone, alone or with the others', async () => {
  const { blocks } = await cardOf('linxia');
  const id = blocks.find(({ type }) => type === 'schedule')?.id;
  // A file without events gives `undefined` and not 0, as `match` then returns null.
  const count = async (query: string) =>
    (await get(`/u/linxia/schedule.ics?${query}`)).text.match(/BEGIN:VEVENT/g)?.length;
  // An appearance is named by its block's id and its place in the block, counted from 0, so `-1`
  // is the second.
  expect([await count(`block=${id}`), await count(`item=${id}-1`)]).toEqual([2, 1]);
  // Only an appearance of a single day has a time.
  const starts = async (item: string) =>
    /DTSTART.*/.exec((await get(`/u/linxia/schedule.ics?item=${item}`)).text)?.[0].trim();
  // The Z stands for UTC: 06:00 there is 14:00 in China. The second appearance lasts more than a
  // day and has only a date.
  expect([await starts(`${id}-0`), await starts(`${id}-1`)]).toEqual([
    'DTSTART:20261115T060000Z',
    'DTSTART;VALUE=DATE:20261205',
  ]);
});

test('fonts name their files as they are', async () => {
  const { fonts } = (await get('/api/app/v1/creator/fonts')).json as {
    fonts: { code: string; license_text: string; slices: { url: string; bytes: number; sha256: string }[] }[];
  };
  expect(fonts.map(({ code }) => code).sort()).toEqual([
    'klee_one',
    'lxgw_wenkai',
    'noto_serif_sc',
    'playfair',
  ]);
  const { url, bytes, sha256 } = fonts[0]!.slices[0]!;
  // Fetched directly, because length and digest need the exact bytes.
  const file = await (await fetch(service.base + url)).arrayBuffer();
  const digest = Buffer.from(await crypto.subtle.digest('SHA-256', file)).toString('hex');
  // Both values come from the list of fonts. A slice that is exchanged without renewing its entry
  // there fails here.
  expect([file.byteLength, digest]).toEqual([bytes, sha256]);
});

test.each(['card-qr?username=linxia', 'card-poster', 'card-longimage?blocks=text,price_list'])(
  'from the picture %s a camera reads where the card is',
  async (path) => {
    const [image] = (await get(`/api/app/v1/render/${path}`, demo)).json.images as { url: string }[];
    const reply = await fetch(service.base + image!.url, { headers: { authorization: `Bearer ${demo}` } });
    expect(reply.headers.get('content-type')).toBe('image/png');
    // The decoder needs bare pixels with their width and height, not a PNG file. `ensureAlpha`
    // gives each pixel four bytes.
    const picture = sharp(await reply.arrayBuffer())
      .ensureAlpha()
      .raw();
    const { data, info } = await picture.toBuffer({ resolveWithObject: true });
    // The code must hold the same short link that the card itself reports, with the addition made
    // in `card-pictures.ts`.
    expect(decodeQR({ ...info, data })).toBe(`${(await cardOf('linxia')).short_url}?f=qr`);
  },
);

test('the long picture is the whole card as others see it, also while it is closed to them', async () => {
  const post = (path: string, body: Json | FormData) =>
    service.call('POST', `/api/creator/${path}`, { token: other, body });
  // Does what an owner does: asks for the types on offer, takes those that are on by default and
  // has them drawn. The result can be compared as a whole with that of a later call.
  const draw = async () => {
    const { blocks } = (await get('/api/app/v1/creator/longimage/options', other)).json;
    const types = (blocks as Json[]).filter(({ default_on }) => default_on).map(({ type }) => type);
    // A list in a template is joined with commas, which is the form that `blocks` has in the
    // query.
    const path = `/api/app/v1/render/card-longimage?blocks=${types}`;
    const { images } = (await get(path, other)).json as { images: { url: string; height: number }[] };
    const drawn = images.map(async ({ url, height }) => {
      const reply = await fetch(service.base + url, { headers: { authorization: `Bearer ${other}` } });
      const bytes = Buffer.from(await reply.arrayBuffer());
      const picture = await sharp(bytes).metadata();
      // The height given beside the address must be that of the file itself.
      expect(picture.height).toBe(height);
      // As text, two pictures can be compared byte by byte.
      return { height, bytes: bytes.toString('base64') };
    });
    // The pictures load side by side, but `Promise.all` keeps their order, on which the last check
    // relies.
    return { types, pictures: await Promise.all(drawn) };
  };
  await post('blocks', { block_type: 'faq', config: { items: [{ title: '可以改期吗？', body: '可以' }] } });
  const contact = { platform: 'wechat', account: 'studio_99', label: '微信' };
  const { block_id } = (await post('blocks', { block_type: 'link', config: contact })).json;
  const before = await draw();
  expect(before.types).toEqual(['price_list', 'faq', 'link']);

  // It contains neither hidden contacts nor photos under review.
  await post(`blocks/${block_id}`, { config: { account: 'another_one' } });
  const photo = new FormData();
  // Forty times as high as it is wide, so that it becomes far higher than the other blocks once it
  // is drawn across the picture.
  const create = { width: 60, height: 2400, channels: 3, background: '#a1b2c3' } as const;
  photo.append('image', new File([new Uint8Array(await sharp({ create }).png().toBuffer())], 'a.png'));
  await post('blocks/image', photo);
  // The new account name and the waiting photo leave types and pictures as they were, to the last
  // byte. This also needs the drawing to give the same bytes each time.
  expect(await draw()).toEqual(before);
  service.pass(5);
  const { types, pictures } = await draw();
  // Once the review is over, the type of the photo is on offer too, behind the others.
  expect(types).toEqual([...before.types, 'image']);
  // The photo fills a picture of its own.
  expect(pictures.map(({ height }) => height > 14_000)).toEqual([false, true, false]);
});
