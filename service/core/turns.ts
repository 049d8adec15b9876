/**
 * Gives a function that runs its calls in order, at most `most` at a time. Where it is told whom each call is for,
 * they are served in turn: whoever has many waiting holds up nobody else.
 */
export function takeTurns(most: number) {
  /** Who has been served goes to the end. */
  const waiting = new Map<number, (() => void)[]>();
  let running = 0;
  const wait = (user: number) =>
    new Promise<void>((begin) => waiting.set(user, [...(waiting.get(user) ?? []), begin]));

  const beginNext = () => {
    const [first] = waiting;
    if (!first) {
      running--;
      return;
    }
    const [user, [begin, ...later]] = first;
    waiting.delete(user);
    if (later.length > 0) waiting.set(user, later);
    begin?.();
  };

  return async <T>(run: () => Promise<T>, user = 0): Promise<T> => {
    if (running < most) running++;
    else await wait(user);
    try {
      return await run();
    } finally {
      beginNext();
    }
  };
}
