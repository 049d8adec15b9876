import sharp from 'sharp';
import { seenOn, watchMemory } from '../bench-steps.mjs';

const [width, height] = [4000, 3000];
/** By how much two looks at the same thing differ. */
const noise = 1.1;

/** Paging through the large pictures of a full queue, held up against the scene: what memory it takes. */
export async function measure({ openSignedIn, report }) {
  // The app keeps what the start page has shown.
  const answers = { '**/standard': await giveLargePictures() };
  const page = await openSignedIn({ slowdown: 1, followsRequests: true, answers });
  const seen = (testId) => seenOn(page, testId).first();
  for (const id of ['tab-miniApps', 'more-tile-reference_queues', 'rq-queue-306', 'rq-compare'])
    await seen(id).tap();
  const memory = await watchMemory(page);
  const pageTo = async (last) => {
    for (;;) {
      // The picture in view has come, and is as sharp as it gets.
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
 * In place of the sample works' small files, under their own addresses. They are of one colour: the browser keeps
 * each file for this measurement, and large files would count.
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
