import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { buffer, text } from 'node:stream/consumers';
import { findProgram } from '../../../scripts/find-program.mjs';

const program = findProgram('ffmpeg');
const describer = findProgram('ffprobe');

/** Without it no frame comes out of any video. */
export const hasFfmpeg = program !== undefined;

/** Twice a second, whatever pace the camera had: the picture that stands there at that moment. */
const framesPerSecond = 2;
export const secondsOf = (sample: number): number => sample / framesPerSecond;
const steady = `fps=${framesPerSecond}:round=up`;
const sampleSide = 32;

const run = (args: readonly string[], signal: AbortSignal): Promise<Buffer> =>
  runProgram(program, ['-nostdin', '-y', ...args], signal);

/** Gives what it writes to its output. Fails with its last words. */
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
 * The film itself, not a cover that lies beside its sound. Only as this kind of file: in others stand the names of
 * further files to read.
 */
const film = (path: string) => ['-f', 'mov', '-i', path, '-map', '0:V:0'];

/** A tiny picture of each sample, in colour: another light may be just as bright. */
export async function readSamples(path: string, signal: AbortSignal): Promise<Uint8Array[]> {
  const small = `${steady},scale=${sampleSide}:${sampleSide}:flags=area,format=rgb24`;
  const bytes = await run([...film(path), '-vf', small, '-f', 'rawvideo', 'pipe:1'], signal);
  const size = 3 * sampleSide ** 2;
  return Array.from({ length: Math.floor(bytes.length / size) }, (_, place) =>
    bytes.subarray(place * size, (place + 1) * size),
  );
}

/** How films are written down that have more light than a screen. */
const brightCurves = ['smpte2084', 'arib-std-b67'];
const toScreenLight = [
  'zscale=t=linear:npl=100',
  'format=gbrpf32le',
  'zscale=p=bt709',
  'tonemap=mobius:desat=0',
  'zscale=t=bt709:m=bt709:r=pc',
  'format=yuvj420p',
];

/** What brings a film's light to that of a screen, where this is needed and the program can do it: else it is grey. */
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
  // The chosen ones follow one another: else gaps would be filled with copies. Newer versions of ffmpeg no longer
  // know the pace behind a choice, so it is named, for the output too.
  const chosen = [steady, `select='${wanted}'`, `setpts=N/${framesPerSecond}/TB`];
  const filter = [...chosen, ...(await lightFilters(path, signal))].join();
  const count = ['-r', String(framesPerSecond), '-frames:v', String(samples.length)];
  const pictures = ['-q:v', '2', '-f', 'image2', join(folder, '%d.jpg')];
  await run([...film(path), '-vf', filter, ...count, ...pictures], signal);
}
