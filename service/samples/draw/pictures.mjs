/**
 * Describes the pictures that draw.mjs renders: for each a name, a shader, the ratio of width to
 * height, and values that reach the shader as uniforms of the same names. Two helpers fill in what
 * entries have in common, and `toward` scales a direction to length one, so that (0, 3, 4) becomes
 * (0, 0.6, 0.8); it can't take three zeros. The export at the end numbers the entries by their
 * position, and pictures.ts numbers its rows from the same start, so both lists have to keep the
 * same order.
 */
const toward = (x, y, z) => {
  const length = Math.hypot(x, y, z);
  return [x / length, y / length, z / length];
};

/**
 * An entry's own values come last and win: alpine-lake has an exposure of 0.95 instead of 0.8, but
 * keeps the zoom of 1.1. The defaults matter even where an entry says nothing, because a uniform
 * that is never set is 0 in WebGL, and for `water` 0 is a value of its own: sea-sunset gives 0,
 * while dunes keeps -1.
 */
const land = (name, ratio, values) => ({
  name,
  shader: 'land',
  ratio,
  values: { zoom: 1.1, water: -1, snow: 9, mist: 0.4, clouds: 0.4, seed: 0, exposure: 0.8, ...values },
});
/**
 * Serves several shaders, so the shader is named first and only the exposure has a default.
 * Whatever else a shader reads has to stand in the entry, or it stays 0 without any error from
 * draw.mjs. The length of a list must fit the uniform too: `sunAt` with two numbers is sent by
 * uniform2fv, `zenith` with three by uniform3fv.
 */
const other = (shader, name, ratio, values) => ({ name, shader, ratio, values: { exposure: 1, ...values } });

/**
 * The position makes the id: lake-dawn is the fifteenth, so it is 202609180015, and its files are
 * named after that. A new picture belongs at the end; one put in between would move the ids of
 * those behind it, away from their files, their titles in pictures.ts and the sample queues that
 * name them. The name is free to change: it only chooses on the command line and appears in the
 * output.
 */
const drawn = [
  land('alpine-lake', 3 / 2, {
    kind: 0, seed: 2, sun: toward(0.55, 0.25, 0.7), sunLight: [1, 0.62, 0.4], zenith: [0.2, 0.32, 0.55],
    horizon: [0.82, 0.62, 0.55], ground: [0.12, 0.2, 0.07], camera: [0, 0.35, 0, 0.02], water: 0.55, snow: 1.25, exposure: 0.95,
  }),
  land('sea-sunset', 3 / 4, {
    kind: 3, seed: 4, sun: toward(0.1, 0.1, 1), sunLight: [1, 0.5, 0.22], zenith: [0.14, 0.2, 0.42],
    horizon: [0.9, 0.5, 0.32], ground: [0.05, 0.12, 0.16], camera: [0, 0.7, 0, 0.02], water: 0, clouds: 0.6,
  }),
  land('dunes', 4 / 5, {
    kind: 1, seed: 3, sun: toward(-0.8, 0.32, 0.4), sunLight: [1, 0.72, 0.45], zenith: [0.2, 0.4, 0.7],
    horizon: [0.85, 0.7, 0.55], ground: [0.72, 0.42, 0.2], camera: [0, 0.9, 0, -0.08], mist: 0.2, clouds: 0,
  }),
  land('karst', 3 / 4, {
    kind: 2, seed: 7, sun: toward(0.4, 0.3, 0.9), sunLight: [1, 0.75, 0.5], zenith: [0.4, 0.5, 0.62],
    horizon: [0.85, 0.8, 0.74], ground: [0.14, 0.26, 0.11], camera: [0, 2.2, -3, -0.1], water: 0.06, mist: 1,
  }),
  other('night', 'milky-way', 2 / 3, { seed: 3, way: 1, aurora: 0, tent: 0.36, zenith: [0.008, 0.014, 0.04], horizon: [0.05, 0.07, 0.12] }),
  other('night', 'aurora', 3 / 2, { seed: 8, way: 0.15, aurora: 1, tent: -1, zenith: [0.008, 0.016, 0.04], horizon: [0.02, 0.07, 0.09] }),
  other('lights', 'street-portrait', 3 / 4, { kind: 0, seed: 5, warm: [1, 0.55, 0.2], cool: [0.25, 0.5, 1], dark: [0.03, 0.04, 0.09] }),
  other('lights', 'rain-window', 3 / 4, { kind: 1, seed: 2, warm: [1, 0.5, 0.2], cool: [0.3, 0.7, 0.9], dark: [0.04, 0.06, 0.1] }),
  other('lights', 'studio-portrait', 3 / 4, { kind: 2, seed: 9, warm: [1, 0.25, 0.4], cool: [0.15, 0.45, 1], dark: [0.05, 0.04, 0.09] }),
  other('city', 'skyline-dusk', 3 / 2, { seed: 6, lit: 0.4, wheel: -1, zenith: [0.1, 0.16, 0.36], horizon: [0.85, 0.42, 0.34] }),
  other('city', 'big-wheel', 3 / 4, { seed: 21, lit: 0.5, wheel: 0.5, zenith: [0.03, 0.05, 0.16], horizon: [0.3, 0.2, 0.4] }),
  other('flowers', 'cherry', 4 / 5, { seed: 4, petals: 5, notch: 0.12, inner: [0.9, 0.35, 0.5], outer: [1, 0.82, 0.88], leaf: [0.3, 0.36, 0.34], air: [0.75, 0.82, 0.92] }),
  other('flowers', 'cosmos', 1, { seed: 12, petals: 8, notch: 0.04, inner: [0.75, 0.15, 0.4], outer: [0.95, 0.45, 0.65], leaf: [0.12, 0.26, 0.1], air: [0.75, 0.75, 0.5] }),
  other('forest', 'forest-light', 2 / 3, { seed: 3, air: [0.5, 0.58, 0.5], leaf: [0.2, 0.42, 0.12], sunLight: [1, 0.85, 0.55], sunAt: [0.16, 0.34] }),
  land('lake-dawn', 3 / 2, {
    kind: 0, seed: 38, sun: toward(0.55, 0.25, 0.7), sunLight: [1, 0.62, 0.4], zenith: [0.2, 0.32, 0.55],
    horizon: [0.82, 0.62, 0.55], ground: [0.12, 0.2, 0.07], camera: [0, 0.35, 0, 0.02], water: 0.55, snow: 1.25, exposure: 0.95, mist: 0.6,
  }),
  land('autumn-valley', 3 / 2, {
    kind: 0, seed: 47, sun: toward(-0.9, 0.5, 0.3), sunLight: [1, 0.85, 0.65], zenith: [0.18, 0.38, 0.7],
    horizon: [0.62, 0.72, 0.82], ground: [0.5, 0.26, 0.06], camera: [0, 0.6, 0, -0.05], water: 0.3, snow: 1.7,
  }),
  land('snow-peaks', 4 / 5, {
    kind: 0, seed: 77, sun: toward(0.9, 0.3, 0.2), sunLight: [1, 0.55, 0.42], zenith: [0.12, 0.2, 0.45],
    horizon: [0.7, 0.55, 0.62], ground: [0.2, 0.2, 0.2], camera: [0, 0.9, 0, 0.08], snow: 0.1, zoom: 1.7, clouds: 0.2, exposure: 0.95,
  }),
  land('blue-hour-sea', 3 / 2, {
    kind: 3, seed: 15, sun: toward(-0.5, 0.05, 1), sunLight: [0.7, 0.4, 0.35], zenith: [0.05, 0.1, 0.26],
    horizon: [0.42, 0.36, 0.5], ground: [0.05, 0.12, 0.16], camera: [0, 0.5, 0, 0], water: 0, clouds: 0.75, exposure: 0.95,
  }),
  land('green-islands', 3 / 4, {
    kind: 2, seed: 52, sun: toward(-0.6, 0.45, 0.6), sunLight: [1, 0.9, 0.7], zenith: [0.2, 0.42, 0.7],
    horizon: [0.7, 0.8, 0.85], ground: [0.16, 0.3, 0.1], camera: [0, 1.7, -6, -0.16], water: 0.45, mist: 0.35,
  }),
  land('evening-dunes', 3 / 2, {
    kind: 1, seed: 23, sun: toward(0.7, 0.16, 0.7), sunLight: [1, 0.5, 0.26], zenith: [0.2, 0.22, 0.45],
    horizon: [0.85, 0.5, 0.42], ground: [0.66, 0.34, 0.18], camera: [0, 0.7, 0, -0.02], mist: 0.3, clouds: 0.5,
  }),
  other('night', 'camp', 3 / 4, { seed: 14, way: 0.7, aurora: 0, tent: 0.62, zenith: [0.01, 0.02, 0.06], horizon: [0.12, 0.09, 0.14] }),
  other('city', 'harbour-night', 3 / 4, { seed: 41, lit: 0.6, wheel: -1, zenith: [0.02, 0.03, 0.09], horizon: [0.1, 0.12, 0.26] }),
  other('flowers', 'white-blossom', 3 / 4, { seed: 31, petals: 6, notch: 0, inner: [0.8, 0.85, 0.6], outer: [0.98, 0.97, 0.92], leaf: [0.07, 0.16, 0.08], air: [0.35, 0.5, 0.3] }),
  other('forest', 'misty-forest', 3 / 2, { seed: 19, air: [0.55, 0.62, 0.66], leaf: [0.2, 0.3, 0.14], sunLight: [0.8, 0.78, 0.7], sunAt: [-0.3, 0.42] }),
];

/** The identity of a picture never changes, so that it can be named by works and cards. */
export const pictures = drawn.map((one, index) => ({ ...one, id: String(202609180001 + index) }));
