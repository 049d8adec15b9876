/** Random numbers from 0 to 1 for tests: the same ones each time for the same `start`. */
export function dice(start: number): () => number {
  let state = start * 7919;
  const next = () => {
    // A plain product would be rounded: the numbers would soon repeat.
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
    return state / 2147483648;
  };
  for (let warm = 0; warm < 5; warm++) next();
  return next;
}
