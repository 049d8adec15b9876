/** What stands over the box's other edges, such as a shadow, stays. */
const overhang = '-60px';

/** Cuts away everything that is higher than `top` pixels below the box's upper edge. */
export const topCutClip = (top: number): string =>
  `inset(${Math.max(0, top)}px ${overhang} ${overhang} ${overhang})`;

/** Shows this share of the width, 0 to 1, from the left. */
export const leftFractionClip = (fraction: number): string =>
  `inset(0 ${100 * (1 - Math.min(1, Math.max(0, fraction)))}% 0 0)`;

const toothDepth = 7;
const steps = 50;

function tornEdge(base: string, tips: string): string {
  const points = Array.from(
    { length: steps + 1 },
    (_, step) => `${(100 * step) / steps}% ${step % 2 === 1 ? tips : base}`,
  );
  return points.join(', ');
}

/** The outline of a ticket's piece after the tear. The tips of its teeth lie where the straight edge was. */
export const tornClips = {
  atTop: `polygon(${tornEdge(`${toothDepth}px`, '0%')}, 100% 100%, 0% 100%)`,
  atBottom: `polygon(${tornEdge(`calc(100% - ${toothDepth}px)`, '100%')}, 100% 0%, 0% 0%)`,
} as const;
