/*
 * Scrolls one article to its end and reports the longest task of the page's main thread.
 */
import { longestStep, scrollToEnd, seenOn } from '../bench-steps.mjs';

/** Reading the longest article from its head to its end. */
export async function measure({ openSignedIn, report }) {
  // Full speed here, since `longestStep` multiplies by four itself; slowing the page too would
  // count it twice.
  const page = await openSignedIn({ slowdown: 1 });
  const seen = (testId) => seenOn(page, testId);
  await seen('home-more-本周热点').click();
  await seen('article-card-7').click();
  await page.getByRole('link', { name: '合同里要写的五件事' }).waitFor();
  const step = await longestStep(page, () => scrollToEnd(page, page.locator('article')));
  report('longest article: longest step while it is scrolled', step, 'ms', 50);
  await page.context().close();
}
