/** Whether the account of this user was deleted. No user has the id 0. */
export type HasLeft = (userId: number) => boolean;

/** Removes the entries of deleted users from a section with one entry for each user, and gives them. */
export function dropUsers<T>(section: Record<string, T>, hasLeft: HasLeft): T[] {
  const leavers = Object.entries(section).filter(([userId]) => hasLeft(Number(userId)));
  for (const [userId] of leavers) delete section[userId];
  return leavers.map(([, entry]) => entry);
}

/** For an area that keeps nothing of its users. */
export const nothingToForget = (): void => {};
