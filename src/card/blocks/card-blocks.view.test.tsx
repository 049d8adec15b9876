/*
 * Draws whole blocks in a real browser and checks the text, the places and the sizes that come
 * out. Each test builds a card from raw JSON through showBlocks, so reading the settings is tested
 * along with the drawing. Together they cover hidden contacts, blocks cut into ranges, picture
 * layouts, malformed settings and the slider's movement. Measured boxes are compared with small
 * tolerances, since widths come out as fractions of pixels.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { dragFinger, showView } from '../../ui/test-view.ts';
import type { JsonObject } from '../../values/json.ts';
import { CardView } from '../model/card-view.ts';
import type { CardBlockProps } from './block-parts.tsx';
import { CardBlockView } from './card-block-view.tsx';
import { CardSocialRow } from './card-header-parts.tsx';

type Range = Pick<CardBlockProps, 'from' | 'to'>;

/**
 * The row of icons is drawn before the blocks, so its elements come first in document order. The
 * same range goes to every block, and `more` is spread last, so it can add socials or replace the
 * default card fields.
 */
async function showBlocks(blocks: readonly JsonObject[], range: Range = {}, more: JsonObject = {}) {
  const { app } = await testApp();
  const card = new CardView({ ics: true, owner: { username: 'lin' }, blocks, ...more });
  const place = showView(
    <AppScopeContext.Provider value={app}>
      <CardSocialRow card={card} size={36} align="start" />
      {card.blocks.map((block, index) => (
        <CardBlockView key={index} card={card} block={block} {...range} />
      ))}
    </AppScopeContext.Provider>,
  );
  return { card, place };
}

test('a contact that the service keeps back disappears everywhere, the others are shown', async () => {
  const link = (id: number, type = 'link') => ({
    id,
    type,
    config: { contact_locked: true, label: `Contact ${id}` },
  });
  const { card } = await showBlocks(
    [link(1), link(2), link(3, 'copy_text'), link(4, 'copy_text')],
    {},
    {
      socials: [link(1), link(2)],
    },
  );
  // The digit right after the prefix keeps this to icons, links and copy texts; the buttons
  // `card-copy-3` and `card-reveal-3` don't match. Before the reveal that makes six: two of each.
  const ids = () =>
    [...document.querySelectorAll<HTMLElement>('[data-testid]')]
      .map(({ dataset }) => dataset.testid!)
      .filter((id) => /^card-(link|social|copy-text)-\d/.test(id));
  expect(ids()).toHaveLength(6);
  await expect.element(page.getByTestId('card-copy-text-3')).toHaveTextContent('显示联系方式');
  // The answer leaves out 2 and 4, which marks them as kept back. Contact 1 serves both the icon
  // and the link block, because they have the same id.
  await card.reveal(
    async () =>
      new Map([
        [1, { sub: '@lin' }],
        [3, { copy: '138' }],
      ]),
  );
  // These waiting checks come first because ids() reads the page at once and would otherwise see
  // it before it is redrawn.
  await expect.element(page.getByTestId('card-copy-text-3')).toHaveTextContent('138');
  await expect.element(page.getByTestId('card-link-1')).toHaveTextContent('@lin');
  expect(ids()).toEqual(['card-social-1', 'card-link-1', 'card-copy-text-3']);
});

const paragraphs = ['a', 'b', 'c'].map((text) => ({ type: 'p', runs: [{ text }] }));
const text = { type: 'text', text: { title: 'Title', doc: paragraphs } };
const schedule = {
  id: 5,
  type: 'schedule',
  config: {
    items: [
      { date: '2026-03-07', event: 'a', ics_id: '1 2' },
      { date: '三月中旬', event: 'b' },
      { event: 'c' },
    ],
  },
};
const cells = [
  { key: 'full', d: 1 },
  { key: 'open', d: 2 },
];
/**
 * The two cells are days 1 and 2, so the expected text ends in "12" after the weekday names. The
 * lead of 2 shifts the days to their weekday and adds no text.
 */
const month = { type: 'availability', config: { cal: [{ label: '2026年12月', lead: 2, cells }] } };
// The title goes with the first part alone: from 1 on, only "bc" is left. In the schedule the
// button for the whole calendar stands with the part that ends the list, while the button of a
// single entry stays beside its entry. A start beyond the end shows nothing.
test.each<[JsonObject, Range, string]>([
  [text, {}, 'Titleabc'],
  [text, { from: 0, to: 1 }, 'Titlea'],
  [text, { from: 1 }, 'bc'],
  [text, { from: 5 }, ''],
  [month, {}, '可约已满2026年12月日一二三四五六12'],
  [schedule, { from: 0, to: 2 }, '3月7a加入日历三月中旬b'],
  [schedule, { from: 2, to: 3 }, 'c全部加入日历'],
])('a page shows its part of a block: %#', async (block, range, shown) => {
  const { place } = await showBlocks([block], range);
  expect(place.textContent).toBe(shown);
});

// Here the range counts rows, not pictures: seven pictures in three columns, without the first
// row, leave 3 + 1 = 4. The gap of 6.8 is drawn as 6, so two gaps take the 12 pixels that are
// subtracted before dividing by three.
test('a grid is cut by rows, and its last cells stay as wide as the others', async () => {
  const images = Array.from({ length: 7 }, () => ({}));
  const { place } = await showBlocks([{ type: 'image_grid', config: { images, gap: 6.8 } }], { from: 1 });
  const cells = [...place.querySelectorAll('button')].map((cell) => cell.getBoundingClientRect());
  expect(cells).toHaveLength(4);
  expect(cells[3]!.width).toBeCloseTo((place.clientWidth - 12) / 3, 1);
  expect(cells[1]!.left - cells[0]!.right).toBeCloseTo(6, 1);
});

// The picture's own ratio counts when `ratio` is missing or "original". Without it, or with a
// ratio that isn't supported such as "9:16", the shape is 4:3.
test.each([
  [{ own_ratio: 0.5 }, 0.5],
  [{ ratio: 'original', own_ratio: 2 }, 2],
  [{ ratio: 'original' }, 4 / 3],
  [{ ratio: '4:5', own_ratio: 2 }, 4 / 5],
  [{ ratio: '9:16', own_ratio: 2 }, 4 / 3],
])('a single picture with %o is shown in the shape %d', async (config, shape) => {
  const { place } = await showBlocks([{ type: 'image', config }]);
  const { width, height } = place
    .querySelector<HTMLElement>('[style*="aspect-ratio"]')!
    .getBoundingClientRect();
  expect(width / height).toBeCloseTo(shape, 2);
});

test.each(['product', 'image_row3'])(
  'of a %s no picture is left out, and the last row keeps its columns',
  async (type) => {
    // Three pictures in two columns leave one in the last row. It must start where the first one
    // starts and be as wide, not stretch over the row.
    const images = [1, 2, 3].map((one) => ({ caption: `图${one}`, link_url: 'https://shop.example/' }));
    const { place } = await showBlocks([{ type, config: { columns: 2, images } }]);
    const [first, , third] = [...place.querySelectorAll('button')].map((one) => one.getBoundingClientRect());
    expect(place.textContent).toBe('图1图2图3');
    expect([third!.left, third!.width]).toEqual([first!.left, first!.width]);
  },
);

test('whatever stands in its settings, a block draws something or nothing, but never fails', async () => {
  const types =
    'link section section_title text spacer divider image image_row3 product image_slider image_split ' +
    'image_grid works_wall schedule price_list video music faq copy_text availability page_break';
  const junk = [
    null,
    'x',
    -3,
    true,
    {},
    [null, 'x', {}, []],
    [{ cells: [3, {}], lead: 1e9, runs: 4, items: {} }],
  ];
  const keys =
    'images works items cal columns cols rows gap height align ratio corner scale font_size autoplay ' +
    'has_image label title url link_url text symbols line width color kind';
  // Each type is drawn without settings, with a text in place of them, and with each junk value
  // under all keys at once: 21 types times 9 blocks.
  const blocks = types.split(' ').flatMap((type) => [
    { type },
    { type, config: 'x', text: 3 },
    ...junk.map((value) => ({
      type,
      config: Object.fromEntries(keys.split(' ').map((key) => [key, value])),
      text: { title: value, doc: value },
    })),
  ]);
  const errors: unknown[] = [];
  // An error thrown later, in a callback for example, wouldn't reject showBlocks; the window's
  // error event catches it.
  const note = (event: ErrorEvent) => void errors.push(event.message);
  addEventListener('error', note);
  onTestFinished(() => removeEventListener('error', note));
  // The ordinary block at the end proves that drawing got past all the malformed ones.
  const { place } = await showBlocks([...blocks, { type: 'copy_text', config: { label: 'The last one' } }]);
  expect(place.textContent).toContain('The last one');
  expect(errors).toEqual([]);
});

test('a slider follows the finger, and goes on from there by itself, round and round', async () => {
  // Only the timeouts are faked. Animation frames stay real, because the slider has to scroll in
  // the browser.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const images = ['/a', '/b', '/c'].map((image_url) => ({ image_url }));
  const { place } = await showBlocks([{ type: 'image_slider', config: { images, autoplay: 3 } }]);
  const slider = place.querySelector<HTMLElement>('[data-testid="card-slider"]')!;
  // The position in slides, to one decimal, so a slider stuck halfway would show as 0.5 and not
  // pass for a whole slide.
  const shown = () => Math.round((slider.scrollLeft / slider.clientWidth) * 10) / 10;
  // Moves the faked clock on, then lets three real frames go by so that the scroll position can
  // catch up.
  const wait = async (ms: number) => {
    vi.advanceTimersByTime(ms);
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    return shown();
  };
  await dragFinger([300, 100], [100, 100]);
  expect(shown()).toBe(1);
  // With autoplay at 3 seconds, nothing has moved after 2.9; at 3.1 the third slide shows, and at
  // 6.1 the first one again.
  expect([await wait(2900), await wait(200), await wait(3000)]).toEqual([1, 2, 0]);
});
