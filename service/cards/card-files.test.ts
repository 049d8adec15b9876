/*
 * Checks what the service reads from uploaded pictures and films, and what the card makes of it:
 * light or dark texts, the strength of the veil, and the addresses that visitors get to see. The
 * tests share one running service and one signed-in owner, so they change the same card one after
 * the other. The last one closes the service and starts it again on the same data folder.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { startService } from '../test-service.ts';
import { readTraits } from './card-files.ts';

let service: Awaited<ReturnType<typeof startService>>;
let token: string;
/**
 * The last test calls this again with the folder of the closed service. Both variables are
 * replaced, so the helpers below and `afterAll` work with the new service.
 */
const start = async (dataFolder?: string) => {
  service = await startService({ dataFolder });
  token = (await service.signIn('13800138009')).access_token;
};
beforeAll(() => start());
afterAll(() => service.close());

const post = async (path: string, body: Json | FormData) =>
  (await service.call('POST', `/api/creator/${path}`, { token, body })).json;
/**
 * Without `reader` no token is passed, and the card comes as a visitor sees it.
 */
const card = async (reader?: string) => {
  const path = '/api/app/v1/creator/xingye24/card';
  return (await service.call('GET', path, { token: reader })).json.card as {
    theme: Json & { motion: { video_url: string; poster_url: string } };
    blocks: { id: number; config: Json }[];
  };
};
const look = async (reader?: string) => {
  const { dark, text_color } = (await card(reader)).theme;
  return [dark, text_color];
};
/**
 * One even colour, so that the brightness read from it is the same whichever part is cropped.
 */
const draw = async (background: string, width = 60, height = 40) =>
  new File(
    [
      new Uint8Array(
        await sharp({ create: { width, height, channels: 3, background } })
          .png()
          .toBuffer(),
      ),
    ],
    'a.png',
  );
const form = (fields: Readonly<Record<string, string | File>>) => {
  const made = new FormData();
  for (const [name, value] of Object.entries(fields)) made.append(name, value);
  return made;
};

/**
 * The owner's text colour counts only while the plain theme lies behind the texts. Over an
 * animation, a picture or a film it comes back empty, as in the two pairs below.
 */
const chosen = [false, '#112233'];
const light = [false, ''];
const dark = [true, ''];

test('texts are as light as what is seen behind them asks for', async () => {
  await post('page', { background_theme: 'paper', motion_bg: '', text_color: '#112233' });
  expect(await look()).toEqual(chosen);
  for (const motion_bg of ['flow', 'stars']) {
    await post('page', { motion_bg });
    expect(await look()).toEqual(dark);
  }
  await post('page', { motion_bg: '' });
  await post('background', form({ background: await draw('#101820') }));
  // Until the picture has been reviewed, others see the theme.
  expect([await look(token), await look()]).toEqual([dark, chosen]);
  service.pass(5);
  expect(await look()).toEqual(dark);
  await post('background', form({ background: await draw('#f0e0d0') }));
  service.pass(5);
  expect(await look()).toEqual(light);

  const video = new File([Buffer.from('1a45dfa3000102030405060708', 'hex')], 'a.webm');
  await post('looks/video', form({ video, slot: 'background' }));
  // Without a frame the film counts as dark, although the picture chosen before it was light.
  expect(await look()).toEqual(dark);
  await post('looks/video', form({ video, slot: 'background', frame: await draw('#f0e0d0') }));
  expect(await look()).toEqual(light);
  // The frame was uploaded as PNG, but its poster is sent as WebP.
  const { poster_url } = (await card()).theme.motion;
  expect((await service.call('GET', poster_url)).headers.get('content-type')).toBe('image/webp');
});

test('visitors are not told where a film lies that was taken off, which its owner can choose again', async () => {
  const video = new File([Buffer.from('1a45dfa3000102030405060708', 'hex')], 'a.webm');
  await post('looks/video', form({ video, slot: 'background', frame: await draw('#f0e0d0') }));
  const { motion } = (await card()).theme;
  await post('page', { motion_bg: 'stars' });
  // The whole reply is searched as text, so an address in any field would be found.
  const text = JSON.stringify(await card());
  expect([motion.video_url, motion.poster_url].map((address) => text.includes(address))).toEqual([
    false,
    false,
  ]);
  // No film is uploaded here: the stored one must have outlasted the change to 'stars' and come
  // back under the same addresses.
  await post('page', { motion_bg: 'video' });
  expect((await card()).theme.motion).toEqual(motion);
});

test('the tag of a picture leads nobody to its stored file', async () => {
  const { block_id } = await post('blocks/image', form({ image: await draw('#808080') }));
  const { headers } = await service.call('GET', `/u/xingye24/media/${block_id}`, { token });
  const tag = headers.get('etag')?.replaceAll('"', '');
  // Without a tag the next request would ask for a file called `undefined`, and its 404 would
  // prove nothing.
  expect(tag).toBeTruthy();
  expect((await service.call('GET', `/images/files/${tag}`)).status).toBe(404);
});

// Where one band of three differs, the other two decide between dark and light, and the odd one
// makes a veil necessary.
test.each([
  ['dark', ['#101820'], true, 0],
  ['light', ['#f0e0d0'], false, 0],
  ['dark with bright lights', ['#101820', '#101820', '#ffffff'], true, 0.55],
  ['light with dark water', ['#f0e0d0', '#f0e0d0', '#605040'], false, 0.4],
])('a picture that is %s is covered as much as texts on it need', async (_, colours, isDark, veil) => {
  // Three bands make a picture of 60 by 120, exactly the shape to which `readTraits` crops, so no
  // band is cut off.
  const bands = colours.map(
    (colour, index) => `<rect y="${index * 40}" width="60" height="40" fill="${colour}"/>`,
  );
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="60" height="${colours.length * 40}">${bands.join('')}</svg>`;
  const ground = await readTraits(await sharp(Buffer.from(picture)).png().toBuffer());
  // Rounded to steps of 0.05, so small shifts in the reading don't matter.
  expect([ground.isDark, Math.round(ground.veil * 20) / 20]).toEqual([isDark, veil]);
});

test('a picture tells its shape, and cards of before learn it at the start, as they do what lies behind them', async () => {
  // 20 divided by 50 gives the ratio 0.4 that is expected below.
  const { block_id } = await post('blocks/image', form({ image: await draw('#808080', 20, 50) }));
  await post('page', { motion_bg: '' });
  await post('background', form({ background: await draw('#181010') }));
  const seen = async () => {
    const { theme, blocks } = await card(token);
    return [theme.dark, blocks.find(({ id }) => id === block_id)?.config.own_ratio];
  };
  expect(await seen()).toEqual([true, 0.4]);

  // Closed before the file is edited, so that the running service can't write over the change.
  await service.close({ keepData: true });
  const file = join(service.dataFolder, 'service.json');
  // Takes out the section in which `CardFiles` keeps what it has read. The next start has to read
  // the stored pictures again to reach the same result.
  const { 'card-pictures': _read, ...stored } = JSON.parse(readFileSync(file, 'utf8'));
  writeFileSync(file, JSON.stringify(stored));
  await start(service.dataFolder);
  expect(await seen()).toEqual([true, 0.4]);
});
