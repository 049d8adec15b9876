/** The oldest browsers that the app promises to run in, as the README says; of Firefox the one that was current then. */
export const promisedBrowsers = { chrome: '116', safari: '17.4', firefox: '153' };
