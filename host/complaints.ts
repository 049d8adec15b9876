const quietMs = 60_000;

/** Why requests fail, for whoever runs the host. Many meet the same: each kind gets one line a minute. */
export class Complaints {
  readonly #last = new Map<string, number>();

  tell(kind: string, line: string): void {
    const now = performance.now();
    if (now - (this.#last.get(kind) ?? Number.NEGATIVE_INFINITY) < quietMs) return;
    this.#last.set(kind, now);
    console.error(line);
  }
}
