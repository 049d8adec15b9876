import { expect, test } from 'vitest';
import { blankFilmTraces } from './film-traces.ts';

const box = (type: string, ...parts: (string | Buffer)[]): Buffer => {
  const content = Buffer.concat(parts.map((part) => (typeof part === 'string' ? Buffer.from(part) : part)));
  const head = Buffer.alloc(8);
  head.writeUInt32BE(content.length + 8);
  head.write(type, 4, 'latin1');
  return Buffer.concat([head, content]);
};

const element = (id: string, content: Buffer, size = content.length): Buffer =>
  Buffer.concat([Buffer.from(id, 'hex'), Buffer.from([0x80 | size]), content]);

const place = '+30.25+120.16/';
const pictures = `udta ${'P'.repeat(20)}`;
const media = box('mdat', pictures);
const track = box('trak', box('tkhd', 'keep'), box('udta', place));
const tags = element('1254c367', Buffer.from(place));
const unclosed = element('18538067', Buffer.alloc(0), 0x7f);
const cluster = element('1f43b675', Buffer.alloc(0), 0x7f);

test.each([
  ['a film', 'mp4', [box('ftyp', 'isom'), box('moov', track, box('meta', place)), media, box('uuid', place)]],
  ['one that begins with its pictures', 'mp4', [media, box('moov', box('mvhd', 'keep'), box('udta', place))]],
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
] as const)('%s loses its place and nothing else', (_, ending, parts) => {
  const film = Buffer.concat(parts);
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
  for (const text of ['', 'moov', '\0\0\0\x01moov', '\0\0\0\x04udtaudta', '\x1a\x45\xdf\xa3']) {
    for (const ending of ['mp4', 'webm'] as const) {
      const film = Buffer.from(text, 'latin1');
      blankFilmTraces(film, ending);
      expect(film.toString('latin1')).toBe(text);
    }
  }
});
