/** When each of several things comes in, in milliseconds: `step` apart, but all of them within `span`. */
export const staggeredDelays = (count: number, start: number, span: number, step: number): number[] =>
  Array.from({ length: count }, (_, index) => Math.round(start + index * Math.min(step, span / count)));
