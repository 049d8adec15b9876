/*
 * Types notes into the plan of a large queue while its thumbnails are still coming in, and reports
 * the page's longest step.
 */
import { longestStep, seenOn } from '../bench-steps.mjs';

/** Typing in a plan with very many pictures, while the colours of each are being found. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 1, followsRequests: true });
  const seen = (testId) => seenOn(page, testId).first();
  for (const id of ['tab-miniApps', 'more-tile-reference_queues', 'rq-queue-306']) await seen(id).tap();
  await seen('rq-plan').waitFor();
  let pictures = 0;
  // Listens before the plan is opened, so that its first thumbnails are counted as well.
  page.on('response', (response) => {
    if (response.url().endsWith('/thumb')) pictures++;
  });
  await seen('rq-plan').tap();
  await seen('sp-notes').tap();
  // The difference from here shows how much loading ran beside the typing, which lasts about five
  // seconds: 129 characters at 40 ms.
  const before = pictures;
  const step = await longestStep(page, () =>
    page.keyboard.type('bring water, umbrella and a spare battery; '.repeat(3), { delay: 40 }),
  );
  report('plans: pictures that came for their colours while typing', pictures - before, 'of 300');
  report('plans: longest step while typing among 300 pictures', step, 'ms', 50);
  await page.context().close();
}
