// Draws the sample pictures anew: node service/samples/draw/draw.mjs [name …]
import { readFileSync, writeFileSync } from 'node:fs';
import { chromium } from 'playwright';
import { findChromium } from '../../../scripts/chromium.mjs';
import { pictures } from './pictures.mjs';

/**
 * Shaders are found beside this script, whatever folder it is started from.
 */
const read = (name) => readFileSync(new URL(`${name}.glsl`, import.meta.url), 'utf8');
const sizes = [
  { name: 'standard', edge: 960, quality: 0.74 },
  { name: 'thumb', edge: 420, quality: 0.7 },
];
/**
 * Names given on the command line choose the pictures; without any, all are drawn.
 */
const wanted = process.argv.slice(2);

/**
 * SwiftShader renders on the processor, so no graphics card is needed.
 */
const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ['--use-gl=angle', '--use-angle=swiftshader', '--enable-unsafe-swiftshader'],
});
const page = await browser.newPage();
for (const { id, name, shader, ratio, values } of pictures) {
  if (wanted.length && !wanted.includes(name)) continue;
  // The common part goes first, since GLSL has to know a function before it is called.
  const source = read('common') + read(shader);
  // Playwright sends `draw` to the page as text. It can't see anything of this module, so all that
  // it needs goes in as its argument, and the pictures come back as base64.
  const files = await page.evaluate(draw, { source, ratio, values, sizes });
  for (const [size, data] of Object.entries(files)) {
    writeFileSync(new URL(`../${id}-${size}.webp`, import.meta.url), Buffer.from(data, 'base64'));
  }
  // Four base64 characters hold three bytes, so 4000 characters are shown as 3000.
  console.log(
    name,
    Object.entries(files)
      .map(([size, data]) => `${size} ${Math.round(data.length * 0.75)}`)
      .join(', '),
  );
}
await browser.close();

/** Runs in the page: renders in strips, at more than the final size, and scales down. */
async function draw({ source, ratio, values, sizes }) {
  const edge = 1440;
  const canvas = document.createElement('canvas');
  // The longer edge gets 1440: a ratio of 3/2 gives 1440 × 960, and 3/4 gives 1080 × 1440.
  canvas.width = Math.round(ratio >= 1 ? edge : edge * ratio);
  canvas.height = Math.round(ratio >= 1 ? edge / ratio : edge);
  // The canvas is read once for each size, with waiting in between; without this option the
  // browser may clear it meanwhile.
  const gl = canvas.getContext('webgl2', { preserveDrawingBuffer: true });
  const program = gl.createProgram();
  const vertex = '#version 300 es\nin vec2 at; void main() { gl_Position = vec4(at, 0, 1); }';
  for (const [type, text] of [
    [gl.VERTEX_SHADER, vertex],
    [gl.FRAGMENT_SHADER, source],
  ]) {
    const shader = gl.createShader(type);
    gl.shaderSource(shader, text);
    gl.compileShader(shader);
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) throw new Error(gl.getShaderInfoLog(shader));
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  // biome-ignore lint/correctness/useHookAtTopLevel: a drawing call, no hook
  gl.useProgram(program);
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
  // One triangle that reaches beyond the picture: its corners at 3 make it cover the whole square
  // from -1 to 1.
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 3, -1, -1, 3]), gl.STATIC_DRAW);
  const at = gl.getAttribLocation(program, 'at');
  gl.enableVertexAttribArray(at);
  gl.vertexAttribPointer(at, 2, gl.FLOAT, false, 0, 0);
  gl.uniform2f(gl.getUniformLocation(program, 'size'), canvas.width, canvas.height);
  for (const [name, value] of Object.entries(values)) {
    const place = gl.getUniformLocation(program, name);
    // An integer uniform doesn't take a float call. Lists go by their length: three numbers use
    // uniform3fv.
    if (name === 'kind') gl.uniform1i(place, value);
    else if (typeof value === 'number') gl.uniform1f(place, value);
    else gl[`uniform${value.length}fv`](place, value);
  }
  gl.enable(gl.SCISSOR_TEST);
  // Each strip draws the same triangle, cut to 48 rows, and is finished before the next, so no
  // single drawing takes long. A height of 1440 takes 30 strips.
  for (let top = 0; top < canvas.height; top += 48) {
    gl.scissor(0, top, canvas.width, 48);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
    gl.finish();
  }
  const files = {};
  for (const size of sizes) {
    // 960 / 1440 is two thirds, so 1080 × 1440 becomes 720 × 960.
    const scale = size.edge / edge;
    const small = new OffscreenCanvas(Math.round(canvas.width * scale), Math.round(canvas.height * scale));
    const context = small.getContext('2d');
    context.imageSmoothingQuality = 'high';
    context.drawImage(canvas, 0, 0, small.width, small.height);
    const blob = await small.convertToBlob({ type: 'image/webp', quality: size.quality });
    const bytes = new Uint8Array(await blob.arrayBuffer());
    files[size.name] = btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
  }
  // All pictures are drawn in one page, and a browser keeps only a limited number of contexts
  // alive.
  gl.getExtension('WEBGL_lose_context')?.loseContext();
  return files;
}
