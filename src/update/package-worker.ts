import { HostHttpClient } from '../platform/host-http-client.ts';
import type { HostSettings } from '../platform/host-settings.ts';
import { preparePackageFile } from '../platform/package-files.ts';
import { serveCalls } from '../platform/serve-calls.ts';
import { fetchPackage, type PackageOrder, type PackageOutcome } from './fetch-package.ts';

// In a worker, as megabytes that arrive faster than they can be stored would block the page.

/** `port` reports the bytes received so far; any message from the page stops the download. */
async function fetchFor(
  settings: HostSettings,
  order: PackageOrder,
  port: MessagePort,
): Promise<PackageOutcome> {
  const stopped = new AbortController();
  port.onmessage = () => stopped.abort();
  const ways = {
    clock: { now: () => Date.now(), elapsed: () => performance.now() },
    httpClient: new HostHttpClient(settings),
    preparePackageFile,
  };
  return fetchPackage(ways, order, stopped.signal, (received) => port.postMessage(received));
}

const functions = { fetchFor };
export type PackageFunctions = typeof functions;
serveCalls(functions);
