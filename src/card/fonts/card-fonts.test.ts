/*
 * Runs `CardFonts` against a service that has one font, cut into slices of a single character
 * each. `openFonts` supplies that service, a phone with a file cache, and an `addParts` that
 * records what it is given in place of loading it into a browser. The tests follow a slice from
 * catalogue to download to adding, and check that failures at any of these steps can be tried
 * again, also when cards open and close at the same time. The last test covers the ranges of the
 * catalogue alone.
 */
import { createHash } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import type { addFontParts } from '../../platform/font-faces.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { CardFonts } from './card-fonts.ts';
import { parseCardFontCatalog, sliceCoversAny } from './font-catalogue.ts';

/**
 * Content and hash both follow from the character, so a test can name a cached file by `digest`
 * without having seen it.
 */
const file = (text: string) => `file of ${text}`;
const digest = (text: string) => createHash('sha256').update(file(text)).digest('hex');
const codeOf = (text: string) => text.codePointAt(0)!;

/** A service with one font, a slice for each of these characters. */
async function openFonts(characters = '花雪月') {
  // The upper-case hash and the range end given as a string are on purpose: the catalogue has to
  // be read correctly in these forms too. `length` counts 花 as one, but it takes three bytes in
  // UTF-8, so the size is 9 + 2 = 11.
  const slices = [...characters].map((one) => ({
    url: `/fonts/${codeOf(one)}`,
    sha256: digest(one).toUpperCase(),
    bytes: file(one).length + 2,
    ranges: [[codeOf(one), String(codeOf(one))]],
  }));
  const faults = new Map<string, TestAnswer>();
  const { app, phone } = await testApp(({ url }) => {
    const name = url.pathname.split('/').at(-1)!;
    const fault = faults.get(name);
    if (fault) return fault;
    if (name === 'fonts') return { json: { ok: true, fonts: [{ code: 'playfair', slices }] } };
    return { text: file(String.fromCodePoint(Number(name))) };
  });
  const added: string[][] = [];
  const damaged = new Set<string>();
  // Like the real function, it returns the parts that failed. `added` gets one array for each
  // call, so it also shows how slices were grouped.
  const addParts: typeof addFontParts = async (parts) => {
    const texts = parts.map(({ ranges }) => String.fromCodePoint(ranges[0]![0]));
    added.push(texts.filter((text) => !damaged.has(text)));
    return parts.filter((_, index) => damaged.has(texts[index]!));
  };
  // A new object knows no catalogue and no slices, as after a restart, while the phone and its
  // cache stay.
  const newRun = () => new CardFonts(addParts);
  const need = (text: string) => ({ fonts: ['playfair'], characters: new Set(text) });
  const open = new AbortController();
  /** Which files the service was asked for. */
  const fetched = () =>
    phone.requests
      .map(({ url }) => url.pathname.split('/').at(-1)!)
      .splice(0)
      .map((name) => (name === 'fonts' ? name : String.fromCodePoint(Number(name))))
      .join(' ');
  return { app, phone, faults, added, damaged, newRun, need, open, fetched };
}

test('a card loads the slices of its own characters, once in a run and once on a phone', async () => {
  const { app, phone, added, newRun, need, open, fetched } = await openFonts();
  const fonts = newRun();
  // Both cards want 花 at the same time. The second waits for the first one's download, so the file
  // is requested once.
  await Promise.all([
    fonts.ensureFonts(app, need('花'), open.signal),
    fonts.ensureFonts(app, need('月花?'), open.signal),
  ]);
  await fonts.ensureFonts(app, need('花月'), open.signal);
  expect(fetched()).toBe('fonts 花 月');
  expect(added.flat().sort()).toEqual(['月', '花']);

  // `ensureFonts` doesn't wait for the files to be saved, so the test has to.
  await vi.waitUntil(() => phone.cache.files.size === 2);
  // Otherwise the requests of the first run would be counted again below.
  phone.requests.length = 0;
  // With one byte changed, the cached file no longer matches its hash and is fetched again; 花
  // still comes from the cache.
  phone.cache.files.get(`${digest('月')}.woff`)!.bytes[0] = 0;
  await newRun().ensureFonts(app, need('花月'), open.signal);
  expect(fetched()).toBe('fonts 月');
});

// Three slices fail in three ways: 花 has the wrong content, 雪 never arrives, and 月 arrives but is
// refused when it is added. Each must be forgotten, or the second call would take it for loaded.
test('what is not the file that was announced is not used, and the next card tries again', async () => {
  const { app, faults, added, damaged, newRun, need, open } = await openFonts();
  const fonts = newRun();
  faults.set(String(codeOf('花')), { text: file('草') });
  faults.set(String(codeOf('雪')), { fault: 'socket' });
  damaged.add('月');
  await fonts.ensureFonts(app, need('花雪月'), open.signal);
  expect(added.flat()).toEqual([]);
  faults.clear();
  damaged.clear();
  await fonts.ensureFonts(app, need('花雪月'), open.signal);
  expect(added.flat().sort()).toEqual(['月', '花', '雪'].sort());
});

test('without a catalogue a card opens, and the next one asks for it again', async () => {
  const { app, faults, added, newRun, need, open } = await openFonts();
  const fonts = newRun();
  faults.set('fonts', { fault: 'timeout' });
  // Resolves although the catalogue failed: a card must open without its fonts.
  await fonts.ensureFonts(app, need('花'), open.signal);
  expect(added).toEqual([]);
  faults.clear();
  await fonts.ensureFonts(app, need('花'), open.signal);
  expect(added).toEqual([['花']]);
});

test('five files come at a time, and none once the card has closed', async () => {
  const text = '甲乙丙丁戊己庚辛壬癸';
  const { app, phone, newRun, need, open } = await openFonts(text);
  const { service } = phone;
  phone.service = async (request) => {
    if (request.url.pathname.endsWith('/fonts')) return service(request);
    // By then all files that load at the same time have been requested.
    await new Promise((done) => setTimeout(done));
    // Five downloads are under way by now. After the abort, no loader takes another of the five
    // slices that are left.
    open.abort();
    return service(request);
  };
  await newRun().ensureFonts(app, need(text), open.signal);
  // One request for the catalogue and five for files.
  expect(phone.requests).toHaveLength(1 + 5);
});

test('a card that closes takes no font away from another one that waits for it', async () => {
  const { app, phone, added, newRun, need, open } = await openFonts();
  const { service } = phone;
  const closing = new AbortController();
  phone.service = async (request) => {
    if (request.url.pathname.endsWith('/fonts') || closing.signal.aborted) return service(request);
    closing.abort();
    // Never settles, so only the abort can end this download. The other card, which was waiting
    // for it, then finds the slice gone and loads it itself.
    return new Promise(() => {});
  };
  const fonts = newRun();
  await Promise.all([
    fonts.ensureFonts(app, need('花'), closing.signal),
    fonts.ensureFonts(app, need('花'), open.signal),
  ]);
  expect(added).toEqual([['花']]);
});

// 65 to 90 is A to Z, and `@` and `[` are 64 and 91, just outside. In `?a花` one covered character
// is enough, and an empty text needs no slice.
test('ranges hold both their ends; what is none is passed over', () => {
  const ranges = [[65, '90'], [97], ['x', 99], 'no', [0x4e00, 0x9fff]];
  const [slice] = parseCardFontCatalog({ fonts: [{ slices: [{ ranges }] }] })[0]!.slices;
  const isCovered = (text: string) =>
    sliceCoversAny(
      slice!,
      Array.from(text, codeOf).sort((a, b) => a - b),
    );
  expect(['A', 'Z', '花', '?a花', '@[', 'b', ''].map(isCovered)).toEqual([
    true,
    true,
    true,
    true,
    false,
    false,
    false,
  ]);
});
