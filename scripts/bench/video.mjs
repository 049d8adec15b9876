/*
 * Measures what a 300 MB video costs: memory while it is sent, time until its pictures are there,
 * and the longest step while black borders are taken off. makeFilm builds the file with ffmpeg,
 * then measure leads one signed-in page through upload, analysis and preview, each stage needing
 * what the one before left. watchMemory follows the browser, while a timer follows this Node
 * process.
 */
import { execFileSync } from 'node:child_process';
import { appendFileSync, mkdtempSync, rmSync, statSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { longestStep, seenOn, watchMemory } from '../bench-steps.mjs';

const megabyte = 1024 * 1024;
const size = 300 * megabyte;

/** A video as large as phones make them, and its pictures of 8 megapixels. */
export async function measure({ openSignedIn, report }) {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-film-'));
  const page = await openSignedIn({ slowdown: 1, account: '13800138008' });
  const memory = await watchMemory(page);
  const seen = (testId) => seenOn(page, testId).first();
  try {
    const film = makeFilm(join(folder, 'film.mp4'));
    // Before the app knows of the videos it opens the picker for photos at once.
    await page.waitForFunction(() =>
      performance.getEntriesByType('resource').some(({ name }) => name.includes('/upload/config')),
    );
    await seen('tab-upload').tap();
    // The question about settings comes as soon as the service has asked for it.
    const question = seen('first-upload-confirm');
    // Either the question or the video button may come first. The pause then gives a late question
    // time to appear before it is looked for.
    await question.or(seen('upload-pick-video')).first().waitFor();
    await page.waitForTimeout(2000);
    if (await question.isVisible()) await question.tap();
    const before = await memory.held();
    const own = process.memoryUsage().rss;
    let most = own;
    // A peak can fall between start and end, so the process's resident memory is read every 50 ms
    // and the highest value kept.
    const timer = setInterval(() => {
      most = Math.max(most, process.memoryUsage().rss);
    }, 50);
    page.once('filechooser', (picker) => void picker.setFiles(film));
    await seen('upload-pick-video').tap();
    await page.getByText('上传完成').waitFor({ timeout: 120_000 });
    clearInterval(timer);
    report('video: more memory in the browser while 300 MB are sent', memory.most() - before, 'MB', 150);
    report('video: the same in host and service', (most - own) / megabyte, 'MB', 150);

    const from = performance.now();
    await seen('video-analyze').tap();
    await seen('video-frames-grid').waitFor({ timeout: 300_000 });
    report(
      'video: from the tap until the pictures of 20 s in 4K are there',
      (performance.now() - from) / 1000,
      's',
    );
    await seen('video-example-0').tap();
    await seen('video-frame-2').tap();
    await seen('video-preview-trim').waitFor();
    await page.waitForTimeout(2000);
    const step = await longestStep(page, async () => {
      await seen('video-preview-trim').tap();
      // Both answers end the wait: borders removed, or none found to remove.
      await page.getByText(/^(黑边已去除|没有检测到可去除的黑边)。$/).waitFor({ timeout: 60_000 });
    });
    report('video: longest step while borders are taken off its pictures', step, 'ms', 50);
  } finally {
    memory.stop();
    await page.context().close();
    rmSync(folder, { recursive: true, force: true });
  }
}

function makeFilm(path) {
  // Four scenes of 5 s make the 20 s. Each is 1800 rows high, and the pad to 2160 leaves 180 black
  // rows above and below for the trimming step.
  const scenes = ['testsrc2', 'smptebars', 'rgbtestsrc', 'mandelbrot'].map(
    (source) => `${source}=s=3840x1800:r=25`,
  );
  const inputs = scenes.flatMap((scene) => ['-f', 'lavfi', '-t', '5', '-i', scene]);
  const filter = `${scenes.map((_, place) => `[${place}]format=yuv420p,setsar=1[v${place}];`).join('')}${scenes
    .map((_, place) => `[v${place}]`)
    .join('')}concat=n=${scenes.length},pad=3840:2160:0:180`;
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, '-filter_complex', filter, '-preset', 'ultrafast', path]);
  // A part without meaning fills it up: players pass over it.
  const head = Buffer.from('\0\0\0\0free');
  // An MP4 box begins with its length, header included, so the first four zeros become all that is
  // left up to the full size. The encoded film must be smaller than that, as a negative number
  // throws here.
  head.writeUInt32BE(size - statSync(path).size);
  appendFileSync(path, head);
  // Truncating to a greater length extends the file with zeros, so the filler needs no buffer.
  truncateSync(path, size);
  return path;
}
