import { expect, test } from 'vitest';
import { decodeThumbnailColours } from './dominant-colours.ts';
import { takeFilmFrame } from './film-frame.ts';

/** As a phone records it: such a film doesn't say how long it is. */
async function recordFilm(colours: readonly string[]): Promise<Blob> {
  const canvas = document.createElement('canvas');
  const pen = canvas.getContext('2d')!;
  const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType: 'video/webm' });
  const pieces: Blob[] = [];
  recorder.addEventListener('dataavailable', ({ data }) => pieces.push(data));
  const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve));
  recorder.start();
  for (const colour of colours) {
    const end = performance.now() + 400;
    while (performance.now() < end) {
      pen.fillStyle = colour;
      pen.fillRect(0, 0, canvas.width, canvas.height);
      await new Promise(requestAnimationFrame);
    }
  }
  recorder.stop();
  await stopped;
  return new Blob(pieces);
}

test('a film is shown by a picture from its middle', async () => {
  // Dark for long: a busy machine records some parts slower than others.
  const dark = Array<string>(4).fill('#202020');
  const frame = await takeFilmFrame(await recordFilm(['#ffffff', ...dark, '#ffffff']));
  const [colour] = await decodeThumbnailColours(frame!);
  expect(Number.parseInt(colour!.slice(1, 3), 16)).toBeLessThan(0x40);
});
