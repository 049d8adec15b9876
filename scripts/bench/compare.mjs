import sharp from 'sharp';
import { seenOn, watchMemory } from '../bench-steps.mjs';

const [width, height] = [4000, 3000];
/** Two measurements of the same memory differ by up to this factor. */
const noise = 1.1;

/**
 * The memory that it takes to page through the 300 large pictures of a queue, on the page that compares them
 * with the scene.
 */
export async function measure({ openSignedIn, report }) {
  // Replaces the pictures from the start on, as the app caches those of its first page.
  const answers = { '**/standard': await giveLargePictures() };
  const page = await openSignedIn({ slowdown: 1, followsRequests: true, answers });
  const seen = (testId) => seenOn(page, testId).first();
  for (const id of ['tab-miniApps', 'more-tile-reference_queues', 'rq-queue-306', 'rq-compare'])
    await seen(id).tap();
  const memory = await watchMemory(page);
  const pageTo = async (last) => {
    for (;;) {
      // Until the current picture shows in full size.
      await page.waitForFunction(largeShows, width, { polling: 50 });
      const position = await seen('rq-compare-position').textContent();
      if (Number.parseInt(position, 10) >= last) return;
      await page.keyboard.press('ArrowRight');
      await page.waitForFunction(
        (before) => document.querySelector('[data-testid=rq-compare-position]').textContent !== before,
        position,
        { polling: 50 },
      );
    }
  };
  await pageTo(10);
  const mostOfTen = memory.most();
  const ten = await memory.held();
  await pageTo(300);
  const mostOfAll = memory.most();
  const all = await memory.held();
  report('compare: memory after 10 large pictures', ten, 'MB');
  report('compare: memory after 300', all, 'MB', Math.round(ten * noise));
  report('compare: memory while paging through 10, at most', mostOfTen, 'MB');
  report('compare: memory while paging through 300, at most', mostOfAll, 'MB', Math.round(mostOfTen * noise));
  memory.stop();
  await page.context().close();
}

/**
 * Large pictures in place of the sample works' small ones. All in one colour, so that the files are small:
 * while requests are followed, the browser keeps each file in memory, which would count.
 */
async function giveLargePictures() {
  const body = await sharp({ create: { width, height, channels: 3, background: '#7349d8' } })
    .png({ palette: true })
    .toBuffer();
  const headers = { 'content-type': 'image/png', 'access-control-allow-origin': '*' };
  return (route) => route.fulfill({ headers, body });
}

/** Runs in the page. */
function largeShows(width) {
  const images = [...document.querySelectorAll('[data-testid=rq-compare-pages] [data-current] img')];
  return images.some((image) => image.complete && image.naturalWidth === width);
}
