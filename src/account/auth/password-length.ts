/** In characters. The service goes by the same numbers. */
export const shortestPassword = { whenChanged: 8, whenNewOrForgotten: 12 } as const;
export const longestPassword = 128;
