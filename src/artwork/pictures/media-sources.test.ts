/*
 * Checks how the links for a picture's sizes are derived from a work, which of them is chosen for
 * a given room, and how many pixels are asked for.
 */
import { expect, test } from 'vitest';
import { chooseMediaSource, mediaSourcesOf, type PictureRoom, targetImagePixels } from './media-sources.ts';

// A storage folder counts only with exactly 12 digits or 16 characters of the second kind. The
// third case has 11 digits, so its links are used as they are. In the fourth, `media_sources` wins
// over the other links, and its gaps stay empty.
test.each([
  [
    { thumb_url: '/images/storage/202609180012/a.webp' },
    ['thumb', 'standard', 'low-card', 'low-view'].map((size) => `/images/storage/202609180012/${size}`),
  ],
  [
    { image_url: '/images/storage/AZaz09_-AZaz09_-/x' },
    ['thumb', 'standard', 'low-card', 'low-view'].map((size) => `/images/storage/AZaz09_-AZaz09_-/${size}`),
  ],
  [{ thumb_url: '/images/storage/20260918001/a', image_url: '/b' }, ['/images/storage/20260918001/a', '/b']],
  [{ media_sources: { thumb: 't', standard: null }, thumb_url: '/a', image_url: '/b' }, ['t', '', '', '']],
])('the sizes of %j', (work, links) => {
  const { thumb, standard, lowCard, lowView } = mediaSourcesOf(work);
  // Two links stand for thumb and standard, which then serve for the low sizes too.
  const expected = links.length === 2 ? [...links, ...links] : links;
  expect([thumb, standard, lowCard, lowView]).toEqual(expected);
});

const sizes = { media_sources: { thumb: 'thumb', standard: 'standard', low_card: 'card', low_view: 'view' } };
const room: PictureRoom = {
  purpose: 'card',
  width: 180,
  height: 0,
  pixelRatio: 3,
  isGuest: false,
  lowData: false,
};

test.each<[Partial<PictureRoom>, string]>([
  [{}, 'standard'],
  [{ isGuest: true, purpose: 'detail' }, 'thumb'],
  [{ isGuest: true, lowData: true }, 'card'],
  [{ purpose: 'detail', width: 360 }, 'standard'],
  [{ purpose: 'detail', width: 200, height: 200, pixelRatio: 2 }, 'thumb'],
  [{ purpose: 'detail', lowData: true }, 'view'],
  [{ lowData: true, width: 400, height: 400 }, 'card'],
  [{ lowData: true, width: 401, height: 400 }, 'view'],
])('in a room of %j the picture is the %s', (change, link) => {
  expect(chooseMediaSource(sizes, { ...room, ...change })).toBe(link);
});

test('a picture is never asked for larger than it is', () => {
  // The room asks for 360 × 2 = 720, but the longer side has 400, given here as a string. With one
  // side missing, as below, there is no such limit.
  expect(targetImagePixels({ media_width: '400', media_height: 300 }, 2, 0, 360)).toBe(400);
  expect(targetImagePixels({ media_width: 400 }, 2, 0, 360)).toBe(720);
});
