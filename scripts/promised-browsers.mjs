/**
 * The oldest browsers that the app promises to run in, as the README says. For Firefox, that was the current
 * version when this was written.
 */
export const promisedBrowsers = { chrome: '116', safari: '17.4', firefox: '153' };
