import { longestStep } from '../bench-steps.mjs';

const size = 24 * 1024 * 1024;
/**
 * Bytes a second of a fast connection. Without a limit, this machine would send faster than any phone can
 * receive.
 */
const downloadThroughput = 12_500_000;
const userAgent = 'Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 Chrome/130.0.0.0 Mobile Safari/537.36';

/** A package of the usual size, from the tap until it is in the downloads. */
export async function measure({ openPage, release, report }) {
  const { version } = release;
  Object.assign(release, { version: '9.00.00', file: new Uint8Array(size).map((_, index) => index * 31) });
  const page = await openPage({ slowdown: 1, userAgent });
  try {
    await page.getByTestId('firstrun-accept').tap();
    await page.getByTestId('update-now').waitFor();
    const session = await page.context().newCDPSession(page);
    await session.send('Network.emulateNetworkConditions', {
      offline: false,
      latency: 20,
      downloadThroughput,
      uploadThroughput: -1,
    });
    const longest = await longestStep(page, async () => {
      await page.getByTestId('update-now').tap();
      await page.getByTestId('update-saved').waitFor();
    });
    report('update: longest step while a package is fetched and checked', longest, 'ms', 50);
  } finally {
    Object.assign(release, { version, file: undefined });
    await page.context().close();
  }
}
