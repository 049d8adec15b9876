/*
 * Builds small MP4 and WebM films byte by byte, has their metadata blanked in place and checks
 * what changed. Helpers make boxes, elements, tracks and fragments, and a table of cases joins
 * them into whole films. Three marker texts decide each case: the place must vanish, "keep" must
 * survive where it was present, and the pictures must stay at their offset. Damaged input must
 * come back unchanged.
 */
import { expect, test } from 'vitest';
import { blankFilmTraces } from './film-traces.ts';

/**
 * The size at the front counts the eight bytes of the head too: the 25 bytes of `pictures` make a
 * box of size 33.
 */
const box = (type: string, ...parts: (string | Buffer)[]): Buffer => {
  const content = Buffer.concat(parts.map((part) => (typeof part === 'string' ? Buffer.from(part) : part)));
  const head = Buffer.alloc(8);
  head.writeUInt32BE(content.length + 8);
  head.write(type, 4, 'latin1');
  return Buffer.concat([head, content]);
};

/**
 * The size is one byte with its top bit set, so real content must stay below 127 bytes: 14 bytes
 * give 0x8e, while 0x7f gives 0xff, an unknown size.
 */
const element = (id: string, content: Buffer, size = content.length): Buffer =>
  Buffer.concat([Buffer.from(id, 'hex'), Buffer.from([0x80 | size]), content]);

const place = '+30.25+120.16/';
/**
 * Begins with the name of a metadata box: blanking by a search for names, not by structure, would
 * destroy the pictures.
 */
const pictures = `udta ${'P'.repeat(20)}`;
const media = box('mdat', pictures);
const numbers = (...values: readonly number[]) =>
  Buffer.concat(values.map((value) => Buffer.from([0, value >> 16, (value >> 8) & 255, value & 255])));
/** A track whose data begin at these offsets. */
const trackOf = (id: number, kind: string, ...places: readonly number[]) => {
  const samples = box('stbl', box('stco', numbers(0, places.length, ...places)));
  const handler = box('hdlr', numbers(0, 0), kind);
  return box('trak', box('tkhd', numbers(0, 0, 0, id)), box('mdia', handler, box('minf', samples)));
};
const track = box('trak', box('udta', place), box('mdia', box('hdlr', numbers(0, 0), 'vide', 'keep')));
/** The data of a film: its pictures, with the location before and after them. */
const mixed = box('mdat', place, pictures, place);
const fragmentOf = (id: number, ...places: readonly number[]) =>
  box('traf', box('tfhd', numbers(0x20000, id)), ...places.map((at) => box('trun', numbers(1, 1, at))));
/** The head of a part of a recording. The offsets of the data count from its beginning. */
const fragments = (start: number) =>
  box(
    'moof',
    fragmentOf(1, start + place.length),
    fragmentOf(2, start, start + place.length + pictures.length),
  );
/** Only the first run has an offset; the data of the others follow, in the order of their fragments. */
const followingFragments = (start: number) =>
  box(
    'moof',
    box('traf', box('tfhd', numbers(0, 2)), box('trun', numbers(0x201, 1, start, place.length))),
    box('traf', box('tfhd', numbers(0x10, 1, pictures.length)), box('trun', numbers(0, 1))),
    box('traf', box('tfhd', numbers(0, 2)), box('trun', numbers(0, 1))),
  );
const tags = element('1254c367', Buffer.from(place));
const webTrack = (id: number, type: number) => element('ae', Buffer.from([0xd7, 0x81, id, 0x83, 0x81, type]));
const dataOf = (id: number, content: string) =>
  Buffer.concat([Buffer.from([0x80 | id]), Buffer.from(content)]);
const unclosed = element('18538067', Buffer.alloc(0), 0x7f);
const cluster = element('1f43b675', Buffer.alloc(0), 0x7f);

// In `mixed` the first place begins at 8, the pictures at 22 and the second place at 47, so only
// the tracks' offsets tell them apart. A fragment's offsets depend on its own length:
// `fragments(0)` has 116 bytes whatever the start, as numbers have a fixed width, so the data
// begin at 116 + 8 = 124.
test.each([
  ['a film', 'mp4', [box('ftyp', 'isom'), box('moov', track, box('meta', place)), media, box('uuid', place)]],
  ['one that begins with its pictures', 'mp4', [media, box('moov', box('mvhd', 'keep'), box('udta', place))]],
  [
    'one with a track of places',
    'mp4',
    [mixed, box('moov', trackOf(1, 'vide', 22), trackOf(2, 'meta', 8, 22 + pictures.length))],
  ],
  [
    'a recording with such a track',
    'mp4',
    [box('moov', trackOf(1, 'vide'), trackOf(2, 'text')), fragments(fragments(0).length + 8), mixed],
  ],
  [
    'an older recording, whose data follow one another',
    'mp4',
    [
      box('moov', trackOf(1, 'vide'), trackOf(2, 'text')),
      followingFragments(followingFragments(0).length + 8),
      mixed,
    ],
  ],
  [
    'a film for the web',
    'webm',
    [element('1a45dfa3', Buffer.from('keep')), unclosed, tags, Buffer.from(pictures)],
  ],
  [
    'a recording that ends with its tags',
    'webm',
    [unclosed, cluster, element('a3', Buffer.from(pictures)), tags],
  ],
  [
    'one for the web with a track of places',
    'webm',
    [
      unclosed,
      element('1654ae6b', Buffer.concat([webTrack(1, 1), webTrack(2, 0x21)])),
      cluster,
      element('a3', dataOf(2, place)),
      element('a3', dataOf(1, pictures)),
      element('a0', element('a1', dataOf(2, place))),
    ],
  ],
] as const)('%s loses its place and nothing else', (_, ending, parts) => {
  const film = Buffer.concat(parts);
  // A copy, as the film itself is overwritten.
  const before = Buffer.from(film);
  blankFilmTraces(film, ending);
  expect([film.length, film.includes(place), film.includes('keep')]).toEqual([
    before.length,
    false,
    before.includes('keep'),
  ]);
  expect(film.indexOf(pictures)).toBe(before.indexOf(pictures));
});

test('a damaged film is left as it is', () => {
  // Besides the empty film: a name without a size, a size of 1, a size of 4 that is less than the
  // head itself, and an id with nothing after it.
  for (const text of ['', 'moov', '\0\0\0\x01moov', '\0\0\0\x04udtaudta', '\x1a\x45\xdf\xa3']) {
    for (const ending of ['mp4', 'webm'] as const) {
      const film = Buffer.from(text, 'latin1');
      blankFilmTraces(film, ending);
      expect(film.toString('latin1')).toBe(text);
    }
  }
});
