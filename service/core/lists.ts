// For lists in the store's sections, which have to be changed in place.

/** Removes all entries that fit. */
export function dropFrom<T>(list: T[], fits: (one: T) => boolean): void {
  let kept = 0;
  for (const one of list) if (!fits(one)) list[kept++] = one;
  list.length = kept;
}

/** Adds an entry, and keeps only the newest `most` of those that are alike: the list must not grow for ever. */
export function addNewest<T>(list: T[], one: T, most: number, isAlike: (other: T) => boolean = () => true) {
  list.push(one);
  const surplus = new Set(list.filter(isAlike).slice(0, -most));
  if (surplus.size > 0) dropFrom(list, (other) => surplus.has(other));
}

/** The same for an object with an entry for each name. The newest is last. */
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
