/*
 * Checks over HTTP what becomes of the text that creators type into blocks: links, contact names,
 * prices and dates. The tests add a block as its owner and then read it back as visitors get it,
 * from the public card, the contacts or the calendar file. One service and one token are shared by
 * the whole file, so blocks pile up and the tests find theirs by id. The later tests move the
 * clock and restart the service, and have to leave both usable for what follows.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { startService } from '../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
let token: string;
beforeAll(async () => {
  service = await startService();
  token = (await service.signIn()).access_token;
});
afterAll(() => service.close());

interface Block extends Json {
  readonly id: number;
  readonly config: Json & { readonly items: Json[]; readonly images: Json[] };
}

/**
 * An empty path adds a block, the path of an id changes that block, and the path of its refs sets
 * its pictures.
 */
const send = async (path: string, body: Json) =>
  (await service.call('POST', `/api/creator/blocks${path}`, { token, body })).json;
const add = async (block_type: string, config: Json) =>
  Number((await send('', { block_type, config })).block_id);
/** As visitors get it. */
const shown = async (id: number) => {
  const { card } = (await service.call('GET', '/api/app/v1/creator/linxia/card')).json;
  const { blocks, socials } = card as { blocks: Block[]; socials: Block[] };
  return [...blocks, ...socials].find((block) => block.id === id);
};
/**
 * Asks the creator's own page, which still lists a block that visitors do not get.
 */
const isBlocked = async (id: number) => {
  const { app_blocks } = (await service.call('GET', '/api/creator/page', { token })).json;
  return (app_blocks as Block[]).find((block) => block.id === id)?.url_blocked;
};
/**
 * Gives the text to copy, or undefined when the contacts have no entry for the block.
 */
const contactOf = async (id: number) => {
  const { items } = (await service.call('GET', '/u/linxia/contacts')).json;
  return (items as Json[]).find(({ block_id }) => block_id === id)?.copy;
};

const film = 'https://www.bilibili.com/video/BV1xx411c7mD';

// An address may come in either field, with or without a scheme, and with words around it. The
// last case has no address at all, so its name is offered for copying instead of a link.
test.each<[string, Json, Json]>([
  ['mail', { url: 'me@example.com' }, { href: 'mailto:me@example.com' }],
  ['mail', { account: 'me@example.com' }, { href: 'mailto:me@example.com' }],
  ['mail', { url: 'mailto:me@example.com' }, { href: 'mailto:me@example.com' }],
  ['site', { url: 'example.com:8080/a' }, { href: 'https://example.com:8080/a' }],
  ['site', { url: 'https://example.com/a 打开看看' }, { href: 'https://example.com/a' }],
  [
    'site',
    { url: '【作品集】 https://example.com/a?b=1，复制打开。' },
    { href: 'https://example.com/a?b=1' },
  ],
  ['site', { url: '我的网站www.example.com' }, { href: 'https://www.example.com' }],
  ['site', { url: 'https://example.com/a,点我😊' }, { href: 'https://example.com/a' }],
  ['site', { account: 'www.example.com' }, { href: 'https://www.example.com' }],
  ['video', { account: '林夏_photo' }, { link_kind: 'copy', copy_value: '林夏_photo' }],
])('a link of the kind %s with %j leads there', async (platform, config, leads) => {
  const id = await add('link', { platform, ...config });
  expect((await shown(id))?.config).toMatchObject(leads);
  expect(await isBlocked(id)).toBe(false);
});

test.each([
  ['link', '@林夏_photo'],
  ['link', 'linxia'],
  ['link', 'https://linxia/album'],
  ['link', 'javascript:alert(1)'],
  ['video', '还没上传'],
])('a %s to "%s" is kept, marked, and on no public card', async (type, url) => {
  const id = await add(type, { url });
  // Both answers are compared at once, so a failure shows whether the mark or the card is wrong.
  expect([await isBlocked(id), await shown(id)]).toEqual([true, undefined]);
});

// A blank account gives way to the url, a label before the name is cut off, and full-width letters
// become plain ones. The name wx_99 stays whole, though it starts like a label.
test.each([
  [{ account: 'linxia_99' }, 'linxia_99'],
  [{ url: 'linxia_99' }, 'linxia_99'],
  [{ account: ' ', url: '微信号：ｌｉｎｘｉａ_99 ' }, 'linxia_99'],
  [{ account: '微信 linxia_99' }, 'linxia_99'],
  [{ account: 'wx_99' }, 'wx_99'],
])('of the contact %j visitors get the name alone', async (config, name) => {
  const id = await add('link', { platform: 'wechat', ...config });
  expect([await isBlocked(id), await contactOf(id)]).toEqual([false, name]);
});

test('blanks leave no gap and are not copied', async () => {
  const text = await add('copy_text', { text: ' linxia_99 ' });
  expect((await shown(text))?.config.text).toBe('linxia_99');
  // A note of blanks is kept as an empty string, so the item still has all its fields.
  const prices = await add('price_list', { items: [{ name: '外景 ', price: '¥300', note: '  ' }] });
  expect((await shown(prices))?.config.items).toEqual([{ name: '外景', price: '¥300', note: '' }]);
});

test('films and pictures lead where the words around an address say', async () => {
  const id = await add('video', { url: `【花絮】 ${film}` });
  expect((await shown(id))?.config).toMatchObject({ watch_url: film, provider_label: 'B站' });

  const works = (await service.call('GET', '/api/creator/picker/works?offset=0', { token })).json
    .items as Json[];
  // The pictures are attached first. The config sent afterwards describes them by position, the
  // first entry for the first picture.
  const image_ids = works.slice(0, 2).map(({ image_id }) => image_id);
  const row = await add('image_row3', {});
  await send(`/${row}/refs`, { image_ids });
  const images = [{ link_url: 'www.example.com/album' }, { caption: '二', link_url: '@林夏_photo' }];
  await send(`/${row}`, { config: { images } });
  // A link that is no address is emptied, but its picture and caption stay on the card.
  expect((await shown(row))?.config.images).toMatchObject([
    { link_url: 'https://www.example.com/album' },
    { caption: '二', link_url: '' },
  ]);
});

// One body serves all these kinds: a platform without an account, a text of blanks and an item
// without a name.
test.each(['link', 'copy_text', 'text', 'section', 'faq', 'price_list', 'schedule', 'video', 'music'])(
  'a %s without content is on no public card',
  async (type) => {
    const id = await add(type, { platform: 'wechat', text: ' ', items: [{ name: '' }] });
    expect([await shown(id), await contactOf(id)]).toEqual([undefined, undefined]);
  },
);

/**
 * A calendar without a start gives undefined here, not an empty list, which is what the
 * expectation below compares with.
 */
const calendarOf = async (query: string) =>
  (await service.call('GET', `/u/linxia/schedule.ics?${query}`)).text
    .match(/DTSTART.*/g)
    ?.map((one) => one.trim());

// Starts are in UTC, eight hours behind China: 9:30 becomes 01:30, and 晚7点 is 19:00 and becomes
// 11:00. 晚12点 is the midnight that ends the day, so it is 16:00 UTC on that same date. A missing
// or unclear time gives an entry for the whole day, and a date without a year means the next such
// day.
test.each([
  ['2027年3月7日', '9:30', '2027-03-07', 'DTSTART:20270307T013000Z'],
  ['3月7日', '9：30', '2027-03-07', 'DTSTART:20270307T013000Z'],
  ['2027/3/7', '晚7点', '2027-03-07', 'DTSTART:20270307T110000Z'],
  ['2027.3.7', '', '2027-03-07', 'DTSTART;VALUE=DATE:20270307'],
  ['2027。3。7', '1400', '2027-03-07', 'DTSTART:20270307T060000Z'],
  ['20270307', '9.30', '2027-03-07', 'DTSTART:20270307T013000Z'],
  ['3-7', '待定', '2027-03-07', 'DTSTART;VALUE=DATE:20270307'],
  ['明天', '晚12点', '2026-11-15', 'DTSTART:20261115T160000Z'],
  ['三月中旬', '14：00', '三月中旬', undefined],
])('an appearance on "%s" at "%s"', async (date, time, day, start) => {
  const id = await add('schedule', { items: [{ date, time, event: '漫展' }] });
  const [item] = (await shown(id))!.config.items;
  expect(item).toMatchObject({ date: day, time });
  // The id joins the block and the position of the item. An appearance whose day can not be read
  // has neither an id nor a calendar entry, but its words stay on the card.
  expect(item?.ics_id).toBe(start && `${id}-0`);
  expect(await calendarOf(`block=${id}`)).toEqual(start && [start]);
});

// 30 January 2027 is a Saturday, so the weekday says nothing new and is dropped. Other words go in
// brackets behind the event, or become the event when that is empty.
test.each([
  ['1月30日（取消）', '漫展', '漫展（取消）'],
  ['1月30日 周六，下午场', '漫展', '漫展（下午场）'],
  ['（待定）2027.1.30', '', '待定'],
  ['1月30日（周六）', '漫展', '漫展'],
  ['20270130', '漫展', '漫展'],
])('what "%s" says beside the day stands with the event', async (date, event, said) => {
  const id = await add('schedule', { items: [{ date, event, venue: '一号馆' }] });
  expect((await shown(id))!.config.items).toMatchObject([{ date: '2027-01-30', event: said }]);
  const { text } = await service.call('GET', `/u/linxia/schedule.ics?block=${id}`);
  // The line end is part of the check, so nothing may follow the title.
  expect(text).toContain(`SUMMARY:${said}\r\n`);
});

test('the ledger has appearances as they were meant, and no title breaks a line of a calendar file', async () => {
  // The carriage return in the title would start a new line in the calendar file if it were
  // written as it is.
  const id = await add('schedule', { items: [{ date: '3月7日', time: '9：30', event: '春展\r第一天' }] });
  const path = '/api/bookings/calendar?start=2027-03-01&end=2027-03-31';
  const { schedule } = (await service.call('GET', path, { token })).json;
  // The ledger has the time in a fixed form, 09:30, while the card shows it as typed.
  expect((schedule as Json[]).find((entry) => entry.id === `${id}-0`)).toMatchObject({
    date: '2027-03-07',
    end_date: '2027-03-07',
    time: '09:30',
  });
  const { text } = await service.call('GET', `/u/linxia/schedule.ics?block=${id}`);
  expect(text).toContain('SUMMARY:春展 第一天\r\n');

  // It is there on each of its days, also when the last one changes.
  const listed = async (start: string) => {
    const path = `/api/bookings/calendar?start=${start}&end=2027-03-31`;
    const entries = (await service.call('GET', path, { token })).json.schedule as Json[];
    return entries.find((entry) => entry.id === `${id}-0`)?.end_date;
  };
  // An end without a month takes the month of the start, so 8日 after 3月7日 is 8 March.
  for (const [end_date, last] of [
    ['8日', '2027-03-08'],
    ['9日', '2027-03-09'],
  ]) {
    await send(`/${id}`, { config: { items: [{ date: '3月7日', end_date, event: '春展' }] } });
    // The range asked for begins after the first day, so the entry is found only if its whole span
    // counts.
    expect(await listed('2027-03-08')).toBe(last);
  }
});

// Amounts are in hundredths of a yuan: 12,800.5 becomes 1280050. In 2小时300元 the 2 is a duration
// and does not count as an amount. Ranges, two prices and short forms such as 1.2k are left out.
test('prices of the card that name one amount become presets, all others are counted', async () => {
  const prices = {
    '¥1，200': 120_000,
    '2小时300元': 30_000,
    '¥120 起': 12_000,
    '¥12,800.5': 1_280_050,
    '1.2k': undefined,
    '300-500': undefined,
    '单人300/双人500': undefined,
  };
  // Another user owns these prices, so the price lists added by the tests above do not change the
  // counts.
  const owner = (await service.signIn('13800138008')).access_token;
  // The typed price is also the name, by which its preset is found again below.
  const items = Object.keys(prices).map((price) => ({ name: price, price }));
  const body = { block_type: 'price_list', config: { items } };
  await service.call('POST', '/api/creator/blocks', { token: owner, body });
  const { presets, ...counts } = (
    await service.call('POST', '/api/bookings/presets/import-card', { token: owner })
  ).json;
  // The studio's card already had one price.
  expect(counts).toMatchObject({ added: 5, skipped: 3 });
  const priceOf = (name: string) => (presets as Json[]).find((preset) => preset.name === name)?.price;
  expect(Object.fromEntries(Object.keys(prices).map((name) => [name, priceOf(name)]))).toEqual(prices);
});

test('an appearance stays on the day that its words meant when they were typed', async () => {
  const row = (event: string) => ({ date: '3月7日', end_date: '8日', event });
  const id = await add('schedule', { items: [row('春展')] });
  const { now } = service.clock;
  // On this day 7 March 2027 is past, so the same words typed now mean 2028.
  service.clock.now = new Date('2027-11-20T10:00:00+08:00');
  token = (await service.signIn()).access_token;
  // The stored row moves from the first place to the third and keeps 2027, so its day can not hang
  // on its position. The row with the same dates but another event counts as newly typed.
  await send(`/${id}`, { config: { items: [{ date: '', event: '待定' }, row('春季漫展'), row('春展')] } });
  const { items } = (await shown(id))!.config;
  expect(items.map(({ date }) => date)).toEqual(['', '2028-03-07', '2027-03-07']);
  // The clock is shared with the tests that follow, so it is set back.
  service.clock.now = now;
});

test('cards that were stored without the days of their schedules get them at the start', async () => {
  const id = await add('schedule', { items: [{ date: '3月7日', event: '春展' }] });
  // The service is closed before its file is edited, and the data has to outlive it for the next
  // start.
  await service.close({ keepData: true });
  const file = join(service.dataFolder, 'service.json');
  const stored = readFileSync(file, 'utf8');
  // The pattern takes the list of days with the comma before it, which leaves valid JSON.
  const older = stored.replaceAll(/,"days":\[\[.*?\]\]/g, '');
  // Without this check the test would also pass if the pattern matched nothing.
  expect(older.length).toBeLessThan(stored.length);
  writeFileSync(file, older);
  service = await startService({ dataFolder: service.dataFolder });
  // The clock moves only after the start. Days worked out as late as the reading of the card would
  // fall in 2029, so 2027 shows that they were set at the start.
  service.clock.now = new Date('2028-05-01T10:00:00+08:00');
  expect((await shown(id))?.config.items).toMatchObject([{ date: '2027-03-07' }]);
});
