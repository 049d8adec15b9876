import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { buffer, text } from 'node:stream/consumers';
import { findProgram } from '../../../scripts/find-program.mjs';

const program = findProgram('ffmpeg');
const describer = findProgram('ffprobe');

/** Without ffmpeg the service can't take pictures from videos. */
export const hasFfmpeg = program !== undefined;

/** Samples two pictures a second, whatever the film's own frame rate. */
const framesPerSecond = 2;
export const secondsOf = (sample: number): number => sample / framesPerSecond;
const steady = `fps=${framesPerSecond}:round=up`;
const sampleSide = 32;

const run = (args: readonly string[], signal: AbortSignal): Promise<Buffer> =>
  runProgram(program, ['-nostdin', '-y', ...args], signal);

/** Returns the program's output. Fails with its error message. */
async function runProgram(
  path: string | undefined,
  args: readonly string[],
  signal: AbortSignal,
): Promise<Buffer> {
  if (!path) throw new Error('ffmpeg is missing.');
  signal.throwIfAborted();
  const child = spawn(path, ['-v', 'fatal', ...args], { stdio: ['ignore', 'pipe', 'pipe'] });
  const stop = () => child.kill('SIGKILL');
  signal.addEventListener('abort', stop, { once: true });
  const [output, words, [status]] = await Promise.all([
    buffer(child.stdout),
    text(child.stderr),
    once(child, 'close'),
  ]);
  signal.removeEventListener('abort', stop);
  if (status !== 0) throw new Error(words || `ffmpeg ended with ${status}.`);
  return output;
}

/**
 * Selects the video stream, not a cover picture. Accepts only this file format, as a playlist could make
 * ffmpeg read other files.
 */
const film = (path: string) => ['-f', 'mov', '-i', path, '-map', '0:V:0'];

/** A tiny picture of each sample. In colour, as two lights may be equally bright. */
export async function readSamples(path: string, signal: AbortSignal): Promise<Uint8Array[]> {
  const small = `${steady},scale=${sampleSide}:${sampleSide}:flags=area,format=rgb24`;
  const bytes = await run([...film(path), '-vf', small, '-f', 'rawvideo', 'pipe:1'], signal);
  const size = 3 * sampleSide ** 2;
  return Array.from({ length: Math.floor(bytes.length / size) }, (_, place) =>
    bytes.subarray(place * size, (place + 1) * size),
  );
}

/** The transfer curves of HDR films. */
const brightCurves = ['smpte2084', 'arib-std-b67'];
const toScreenLight = [
  'zscale=t=linear:npl=100',
  'format=gbrpf32le',
  'zscale=p=bt709',
  'tonemap=mobius:desat=0',
  'zscale=t=bt709:m=bt709:r=pc',
  'format=yuvj420p',
];

/**
 * The filters that convert an HDR film for normal screens; without them its pictures would look grey. Empty
 * for other films, and when ffmpeg lacks the filters.
 */
async function lightFilters(path: string, signal: AbortSignal): Promise<readonly string[]> {
  if (!describer) return [];
  const asked = ['-select_streams', 'V:0', '-show_entries', 'stream=color_transfer', '-of', 'csv=p=0'];
  const curve = await runProgram(describer, ['-f', 'mov', ...asked, path], signal);
  if (!brightCurves.includes(curve.toString().trim())) return [];
  const filters = await run(['-filters'], signal);
  return filters.includes(' zscale ') ? toScreenLight : [];
}

/** Writes these samples into the folder at full size, as "1.jpg" and so on. */
export async function writeFrames(
  path: string,
  samples: readonly number[],
  folder: string,
  signal: AbortSignal,
): Promise<void> {
  const wanted = samples.map((sample) => `eq(n,${sample})`).join('+');
  // New timestamps close the gaps between the chosen frames, which ffmpeg would fill with copies. Newer
  // versions need the frame rate named again, for the output too.
  const chosen = [steady, `select='${wanted}'`, `setpts=N/${framesPerSecond}/TB`];
  const filter = [...chosen, ...(await lightFilters(path, signal))].join();
  const count = ['-r', String(framesPerSecond), '-frames:v', String(samples.length)];
  const pictures = ['-q:v', '2', '-f', 'image2', join(folder, '%d.jpg')];
  await run([...film(path), '-vf', filter, ...count, ...pictures], signal);
}
