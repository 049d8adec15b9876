/*
 * Checks what a card makes of its JSON: the defaults for missing or odd values, the colour behind
 * it, its theme, and the contacts it reveals. The first tables feed small pieces of JSON through
 * `CardView` into the readers, so a changed fallback shows up as a failing row. The later tests
 * cover state kept in one card, and the text colours chosen for white links and boxes.
 */
import { expect, test } from 'vitest';
import { cardBaseColor } from './card-background.ts';
import { CardBlock } from './card-block.ts';
import { themeOnLinks, themeOnSurface } from './card-theme.ts';
import { CardView } from './card-view.ts';
import {
  cardBackgroundLayers,
  cardCanvasHeight,
  cardCanvasWidth,
  cardHasIntroMedia,
  cardLayoutKey,
  cardPages,
  cardStatsEnabled,
  isCardOwner,
  isPagedCardLayout,
  layoutHasCoverPage,
} from './read-card.ts';

/**
 * Each row holds a name, the JSON, a reader and the expected answer. Flags count only as the real
 * boolean: `is_owner: 'true'` is false, while `show: 0` still shows the brand because only `false`
 * hides it. Numbers may come as text, so '390' is read, but 'tall', 0 and -5 fall back to the
 * usual size.
 */
const cases: readonly (readonly [string, object, (card: CardView) => unknown, unknown])[] = [
  [
    'nothing: the look',
    {},
    (card) => [cardLayoutKey(card), card.theme.key, card.cardOpacity],
    ['classic', 'classic', 0.86],
  ],
  [
    'nothing: no pages',
    {},
    (card) => [isPagedCardLayout(card), layoutHasCoverPage(card), cardPages(card)],
    [false, false, []],
  ],
  [
    'nothing: the rest',
    {},
    (card) => [cardCanvasWidth(card), cardCanvasHeight(card), cardStatsEnabled(card), card.showBrand],
    [402, 874, false, true],
  ],
  [
    'a canvas in texts',
    { canvas: { w: '390', h: 'tall' } },
    (card) => [cardCanvasWidth(card), cardCanvasHeight(card)],
    [390, 874],
  ],
  [
    'a canvas without room',
    { canvas: { w: 0, h: -5 } },
    (card) => [cardCanvasWidth(card), cardCanvasHeight(card)],
    [402, 874],
  ],
  ['a look that is a number', { layout: { key: 7 } }, cardLayoutKey, '7'],
  ['a flag as text', { is_owner: 'true' }, isCardOwner, false],
  ['pages as a list', { pagination: [{ index: 1 }] }, cardPages, []],
  [
    'turning without pages',
    { layout: { mode: 'paged' }, pagination: { pages: [] } },
    isPagedCardLayout,
    false,
  ],
  ['a film without address', { intro: { type: 'video', src: '' } }, cardHasIntroMedia, false],
  ['a photo', { intro: { type: 'photo', src: '/a.jpg' } }, cardHasIntroMedia, true],
  ['a brand that is 0', { brand: { show: 0 } }, (card) => card.showBrand, true],
  ['an opacity in text', { theme: { card_opacity: '0.5' } }, (card) => card.cardOpacity, 0.5],
];

test.each(cases)('a card with %s', (_name, json, read, expected) => {
  expect(read(new CardView({ ...json }))).toEqual(expected);
});

// The expected colour comes first, then the layers. A name like 'red' or a `url(...)` is no usable
// colour, so '#EEF2FF' stands in; a gradient without stops, or a stop that can't be read, is
// passed over for the next colour.
test.each([
  ['#EEF2FF', []],
  ['#EEF2FF', [{ type: 'solid', color: 'red' }]],
  ['#EEF2FF', [{ type: 'solid', color: 'url(https://elsewhere.test/a.png)' }]],
  [
    '#112233',
    [
      { type: 'linear', stops: [] },
      { type: 'solid', color: '#112233' },
    ],
  ],
  ['#445566', [{ type: 'linear', stops: [{ color: 'x' }, { color: '#445566', pos: '20' }] }]],
])('%s lies behind the card', (colour, layers) => {
  expect(cardBaseColor(cardBackgroundLayers(new CardView({ theme: { background: { layers } } })))).toBe(
    colour,
  );
});

test("the card's own text colour counts in the looks that let it", () => {
  // Journal has colours of its own, so `text_color` is ignored there. Classic and portfolio have
  // none and take it, but only classic, with its hard shadow, uses it for the outline too.
  const themeOf = (key: string) => new CardView({ layout: { key }, theme: { text_color: '#ff0000' } }).theme;
  expect([themeOf('journal').textColour, themeOf('journal').isHandwritten]).toEqual(['#4A3B28', true]);
  expect(themeOf('classic')).toMatchObject({
    textColour: '#ff0000',
    outlineColour: '#ff0000',
    hasHardShadow: true,
  });
  expect(themeOf('portfolio')).toMatchObject({
    textColour: '#ff0000',
    cornerRadius: 14,
    hasHardShadow: false,
  });
});

test('contacts are asked for once at a time, and each card has its own', async () => {
  const [card, other] = [new CardView({}), new CardView({})];
  // The id is text here and the map's key is the number 12: they meet only because the block reads
  // its id as a number.
  const block = new CardBlock({ id: '12' });
  let asked = 0;
  const ask = async () => {
    asked++;
    return new Map([[12, { copy: 'linxia' }]]);
  };
  expect(card.unlockedContactFor(block)).toBeUndefined();
  // The calls must overlap. The second `reveal` finds the first one's promise still pending and
  // shares it; once that has settled, another call would ask again.
  await Promise.all([card.reveal(ask), card.reveal(ask), other.reveal(async () => undefined)]);
  expect(asked).toBe(1);
  expect(card.unlockedContactFor(block)).toEqual({ copy: 'linxia' });
  // After an answer, a block missing from it gets an empty contact, whereas `undefined` means that
  // no contacts have arrived.
  expect(card.unlockedContactFor(new CardBlock({ id: 13 }))).toEqual({});
  expect(other.unlockedContactFor(block)).toBeUndefined();
});

// Links need a contrast of 4.5 with white, boxes only 3, so '#E0559A' is replaced on links and
// kept on boxes. At an opacity of 0.2 a box doesn't count as white and keeps the light text.
test.each([
  ['a dark card', { dark: true }, '#172033', '#172033'],
  ['a colour that can be made out', { text_color: '#E0559A' }, '#172033', '#E0559A'],
  ['a colour that is hardly there', { text_color: '#24212A4D' }, '#172033', '#172033'],
  ['dark text', { text_color: '#24212A' }, '#24212A', '#24212A'],
  ['a surface that lets the night through', { dark: true, card_opacity: 0.2 }, '#172033', '#F8FAFC'],
])('texts on white links and boxes can be read: %s', (_name, theme, onLinks, onSurface) => {
  const card = new CardView({ theme });
  expect([themeOnLinks(card.theme), themeOnSurface(card.theme)].map(({ textColour }) => textColour)).toEqual([
    onLinks,
    onSurface,
  ]);
});
