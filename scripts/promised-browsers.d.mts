/**
 * Types the oldest promised version of each browser as a string.
 */
export const promisedBrowsers: Readonly<Record<'chrome' | 'safari' | 'firefox', string>>;
