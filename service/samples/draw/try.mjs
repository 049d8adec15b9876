/**
 * Offers twelve variants of one lake landscape that differ in nothing but the seed, in the form
 * that draw.mjs reads; the seed is part of each id, as in try100-2.
 */
const toward = (x, y, z) => { const l = Math.hypot(x, y, z); return [x / l, y / l, z / l]; };
export const pictures = [];
let n = 0;
for (const seed of [2, 13, 29, 38, 61, 84, 97, 105, 120, 133, 151, 170]) {
  pictures.push({ id: `try${100 + n++}-${seed}`, name: `s${seed}`, shader: 'land', ratio: 3 / 2, values: {
    zoom: 1.1, mist: 0.45, clouds: 0.45, exposure: 0.9, kind: 0, seed, sun: toward(0.55, 0.25, 0.7), sunLight: [1, 0.62, 0.4], zenith: [0.2, 0.32, 0.55],
    horizon: [0.82, 0.62, 0.55], ground: [0.12, 0.2, 0.07], camera: [0, 0.35, 0, 0.02], water: 0.55, snow: 1.25 } });
}
