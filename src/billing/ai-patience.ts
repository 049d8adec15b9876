/** An AI needs longer than other requests: one that is given up may still have to be paid. */
export const aiPatienceMs = 120_000;
