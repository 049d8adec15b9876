// Live lists of the store: they are changed in place.

/** Takes out whatever fits. */
export function dropFrom<T>(list: T[], fits: (one: T) => boolean): void {
  let kept = 0;
  for (const one of list) if (!fits(one)) list[kept++] = one;
  list.length = kept;
}

/** Adds one to a list that nobody empties: of all that are alike only so many stay, the newest. */
export function addNewest<T>(list: T[], one: T, most: number, isAlike: (other: T) => boolean = () => true) {
  list.push(one);
  const surplus = new Set(list.filter(isAlike).slice(0, -most));
  if (surplus.size > 0) dropFrom(list, (other) => surplus.has(other));
}

/** The same for a section with names of its own choosing: the newest stand last. */
export function putNewest<T>(
  section: Record<string, T>,
  name: string,
  value: T,
  most: number,
  isAlike: (other: string) => boolean = () => true,
): void {
  delete section[name];
  section[name] = value;
  for (const oldest of Object.keys(section).filter(isAlike).slice(0, -most)) delete section[oldest];
}
