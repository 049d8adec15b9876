const quietMs = 60_000;

/** Logs why requests fail. Many fail for the same reason, so each kind is logged at most once a minute. */
export class Complaints {
  readonly #last = new Map<string, number>();

  tell(kind: string, line: string): void {
    const now = performance.now();
    if (now - (this.#last.get(kind) ?? Number.NEGATIVE_INFINITY) < quietMs) return;
    this.#last.set(kind, now);
    console.error(line);
  }
}
