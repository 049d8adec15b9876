export type OnProgress = (sent: number, total: number) => void;

/** One progress for all requests of an upload. It never falls, and is complete only after the last reply. */
export class ProgressMapper {
  readonly #report: OnProgress | undefined;
  #reached = 0;
  #reported = -1;

  constructor(report: OnProgress | undefined) {
    this.#report = report;
  }

  /** For the next request, which ends at that share of the whole. */
  upTo(share: number): OnProgress {
    const from = this.#reached;
    const to = Math.max(from, share);
    return (sent, total) => {
      if (total <= 0) return;
      const now = from + (to - from) * Math.min(1, Math.max(0, sent / total));
      if (now <= this.#reached) return;
      this.#reached = now;
      const count = Math.min(Math.floor(now * total), total - 1);
      if (count / total <= this.#reported) return;
      this.#reported = count / total;
      this.#report?.(count, total);
    };
  }
}
