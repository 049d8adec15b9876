/*
 * Renders blocks in a real browser and checks what a reader would see and could open. `showBlocks`
 * provides the app's scope and records each opened address in one list, so routes within the app
 * and addresses outside it can be compared in order. Many of the blocks are malformed on purpose,
 * since the JSON is not checked before it reaches the components.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { showView } from '../../ui/test-view.ts';
import { RichTextBlocks } from './rich-text-blocks.tsx';

/** Blocks as they come from the service, whatever they hold. */
async function showBlocks(...blocks: readonly object[]) {
  const { app, opened } = await testApp();
  // Stands in for leaving the app: it only notes the address, with 'outside' in front to tell it
  // from a route.
  const openExternalUri = async ({ href }: URL) => {
    opened.push(`outside ${href}`);
    return true;
  };
  const view = showView(
    <AppScopeContext.Provider value={{ ...app, openExternalUri }}>
      <RichTextBlocks blocks={blocks as []} />
    </AppScopeContext.Provider>,
  );
  // The match is exact because short texts such as 'a' would otherwise be found inside others. It
  // must match a single element, so each text asked for may occur only once.
  const styleOf = (text: string) => getComputedStyle(page.getByText(text, { exact: true }).element());
  return { view, opened, styleOf };
}

/**
 * One run of text, with its marks if there are any.
 */
const spans = (text: string, marks = {}) => [{ text, ...marks }];

test('headings, numbers and marks count only as what they are meant to be', async () => {
  // The names serve as the headings' texts too, by which their styles are found again.
  const levels = { none: undefined, text: '3', one: 1, two: 2, three: 3.9, four: 4 };
  const { view, styleOf } = await showBlocks(
    ...Object.entries(levels).map(([name, level]) => ({ type: 'h', level, spans: spans(name) })),
    { type: 'list', ordered: true, start: 3, items: [spans('a'), 'no spans', spans('c')] },
    { type: 'list', ordered: 'true', start: 3, items: [spans('d')] },
    { type: 'p', spans: spans('not bold', { bold: 'true' }) },
    { type: 'p', spans: [null, 'none', ...spans('code', { bold: true, code: true, href: '/' })] },
  );
  const sizes = Object.keys(levels).map((name) => styleOf(name).fontSize);
  // In the order of `levels`: a missing level and the text '3' look like level 2 (20px), 3.9 looks
  // like level 3 (17px), and 1 and 4 get the smallest heading's size (19px).
  expect(sizes).toEqual(['20px', '20px', '19px', '20px', '17px', '19px']);
  // 'no spans' leaves its item empty but still uses up number 4. The second list says 'true' as
  // text and therefore gets a bullet.
  expect([...view.querySelectorAll('li')].map((item) => item.textContent)).toEqual([
    '3.a',
    '4.',
    '5.c',
    '•d',
  ]);
  expect(styleOf('not bold').fontWeight).toBe('400');
  // The run is marked as bold, as code and as a link, yet the code style wins over bold. The null
  // and the 'none' before it are dropped.
  const { fontSize, fontWeight } = styleOf('code');
  expect([fontSize, fontWeight]).toEqual(['13px', '400']);
});

test('what cannot be shown takes no space, and nothing runs', async () => {
  const { view } = await showBlocks(
    { type: 'video', src: '/a.mp4' },
    { spans: spans('no type') },
    { type: 'img', src: 'https://elsewhere.example/a.jpg' },
    { type: 'img', src: 'javascript:alert(1)' },
    { type: 'img' },
  );
  // Even the pictures whose addresses are refused must leave no box behind, so the whole view has
  // no height.
  expect(view.offsetHeight).toBe(0);
  const markup = '<img src=x onerror=alert(1)>';
  // The 7 among the quote's blocks is skipped, while the paragraph two quotes deep is still shown.
  // A span with an `img` object counts as a picture only, so its text 'never' must not appear.
  const { view: text } = await showBlocks(
    { type: 'quote', blocks: [7, { type: 'quote', blocks: [{ type: 'p', spans: spans(markup) }] }] },
    { type: 'quote' },
    { type: 'list', items: {} },
    { type: 'p', spans: [{ img: { src: '//elsewhere.example/a.jpg' }, text: 'never' }] },
  );
  // The markup comes out as the very characters that were written, and no image element arises
  // from it.
  expect([text.textContent, text.querySelector('img')]).toEqual([markup, null]);
});

test('links open in the app or outside it, by finger and by keyboard, and other addresses do nothing', async () => {
  // Seven links, of which three open. '/articles/8' marked as external is not a route and has no
  // scheme to be a web address, so it leads nowhere, as do the mail, script and relative
  // addresses.
  const { opened } = await showBlocks({
    type: 'p',
    spans: [
      ['/articles/8?a=1'],
      ['/articles/8', true],
      ['https://example.com/a'],
      ['HTTP://example.com', true],
      ['mailto:a@example.com'],
      ['javascript:alert(1)'],
      ['articles/8'],
    ].map(([href, external]) => ({ text: `[${href}]`, href, external })),
  });
  for (const link of page.getByRole('link').all()) await link.click();
  const inOrder = ['/articles/8?a=1', 'outside https://example.com/a', 'outside http://example.com/'];
  expect(opened).toEqual(inOrder);
  // Enter on the first link must do the same as the click, so its route is added a second time.
  (page.getByRole('link').first().element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  expect(opened).toEqual([...inOrder, '/articles/8?a=1']);
});
