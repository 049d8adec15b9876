/** How far a movement has come, 0 to 1, at a share of its time. */
export type Curve = (share: number) => number;

/** The curve that a stylesheet writes as `cubic-bezier(x1, y1, x2, y2)`. */
export function cubicCurve(x1: number, y1: number, x2: number, y2: number): Curve {
  const along = (a: number, b: number, s: number) =>
    3 * a * s * (1 - s) ** 2 + 3 * b * s ** 2 * (1 - s) + s ** 3;
  return (share) => {
    if (share <= 0 || share >= 1) return Math.min(1, Math.max(0, share));
    let [low, high] = [0, 1];
    // A twentieth halving is finer than a thousandth of a pixel.
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2;
      if (along(x1, x2, middle) < share) low = middle;
      else high = middle;
    }
    return along(y1, y2, low);
  };
}
