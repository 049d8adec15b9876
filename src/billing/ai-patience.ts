/**
 * The timeout for requests to an AI. It is long, because credits may be charged even if the app stops
 * waiting.
 */
export const aiPatienceMs = 120_000;
