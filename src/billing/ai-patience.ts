/** The timeout for requests to an AI. Credits may be charged even if the app stops waiting, so it is long. */
export const aiPatienceMs = 120_000;
