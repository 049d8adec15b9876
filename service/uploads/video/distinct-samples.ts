/** The mean difference between two pictures of the same size, in colour levels. */
function differenceOf(one: Uint8Array, other: Uint8Array): number {
  let sum = 0;
  for (let place = 0; place < one.length; place++) sum += Math.abs(one[place]! - other[place]!);
  return sum / one.length;
}

const leastDifference = 8;

/**
 * Chooses the samples of a film that show something new, in their order. If there are more than `most`, only
 * larger differences count.
 */
export function distinctSamples(samples: readonly Uint8Array[], most: number): number[] {
  for (let least = leastDifference; ; least *= 1.25) {
    const chosen = choose(samples, least);
    if (chosen.length <= most) return chosen;
  }
}

function choose(samples: readonly Uint8Array[], least: number): number[] {
  const differ = (one: number, other: number) => differenceOf(samples[one]!, samples[other]!);
  const chosen: number[] = [];
  for (let first = 0, end = 0; first < samples.length; first = end) {
    end = first + 1;
    while (end < samples.length && differ(first, end) <= least) end++;
    const best = steadiest(first, end, differ);
    if (chosen.every((other) => differ(best, other) > least)) chosen.push(best);
  }
  return chosen;
}

/** The sample with the least movement: at others one scene may fade into the next, or the camera turn. */
function steadiest(first: number, end: number, differ: (one: number, other: number) => number): number {
  let best = first;
  let least = Number.POSITIVE_INFINITY;
  for (let place = first; place + 1 < end; place++) {
    const moved = differ(place, place + 1);
    if (moved < least) [best, least] = [place, moved];
  }
  return best;
}
