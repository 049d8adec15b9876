/*
 * Puts each start address into the page's history and asks for its link twice: the first call also
 * strips the query, so the second finds nothing.
 */
import { afterEach, expect, test } from 'vitest';
import { incomingLinks } from './phone-events.ts';

const { pathname, search } = location;
afterEach(() => history.replaceState(null, '', pathname + search));

const site = 'https://www.tavlo.test';

// In the second row the link ends at the full-width comma, because the pattern takes ASCII
// characters only.
test.each([
  [`?link=${encodeURIComponent(`${site}/u/linxia`)}`, `${site}/u/linxia`],
  [`?shared-text=${encodeURIComponent(`林夏的主页：${site}/u/linxia，看看`)}`, `${site}/u/linxia`],
  [`?link=&shared-title=${encodeURIComponent(`${site}/artwork/a1`)}`, `${site}/artwork/a1`],
  ['?shared-text=hello', undefined],
])('the app that was started with %s opens that link once', async (query, link) => {
  history.replaceState(null, '', pathname + query);
  expect(await incomingLinks.initialLink()).toBe(link);
  expect(await incomingLinks.initialLink()).toBeUndefined();
});
