/** Latitude and longitude in degrees. */
export type Position = readonly [latitude: number, longitude: number];

const kilometresPerDegree = 111.2;

/** Good for short distances; over some thousand kilometres it is wrong, as it treats the earth as flat. */
export function kilometresBetween(one: Position, other: Position): number {
  const middle = ((one[0] + other[0]) / 2) * (Math.PI / 180);
  return kilometresPerDegree * Math.hypot(one[0] - other[0], (one[1] - other[1]) * Math.cos(middle));
}
