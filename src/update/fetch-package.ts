/*
 * Turns an order into a checked file: `fetchPackage` prepares the file, `receive` streams the
 * reply into it, and `verify` looks at size and hash once it is closed. These steps report trouble
 * by throwing `PackageFault`, which `fetchPackage` catches, discarding the file and returning the
 * fault as an outcome. Only `request` can set `hasHostFailed`.
 */
import { appendAppUserAgent } from '../net/app-version.ts';
import { isGatewayFailure, startTimeLimit } from '../net/transport.ts';
import type { Clock } from '../platform/dependencies.ts';
import type { HttpClient, HttpReply } from '../platform/http-client.ts';
import type { PreparePackageFile, UpdatePackageFile } from '../platform/package-files.ts';
import { hashFile } from './hash-file.ts';

export interface PackageOrder {
  readonly version: string;
  readonly address: string;
  readonly size: number;
  /**
   * Has to be lower-case hex, as `verify` compares it as a string with the output of `bytesToHex`.
   */
  readonly sha256: string;
}

/** A checked package, or why there is none, in words for the user. */
export type PackageOutcome =
  { readonly file: File } | { readonly fault: string; readonly hasHostFailed: boolean };

export type FetchPackage = (
  order: PackageOrder,
  stopped: AbortSignal,
  onProgress: (received: number) => void,
) => Promise<PackageOutcome>;

interface PackageWays {
  readonly clock: Clock;
  readonly httpClient: HttpClient;
  readonly preparePackageFile: PreparePackageFile;
}

/**
 * Limits the silence between two pieces, not the whole download.
 */
const stallLimitMs = 45_000;

export const networkFault = '网络连接中断，下载没有完成，请重试。';
const storageFault = '手机存储空间不足或无法写入，请清理后重试。';

class PackageFault extends Error {
  readonly hasHostFailed: boolean;
  constructor(text: string, hasHostFailed = false) {
    super(text);
    this.hasHostFailed = hasHostFailed;
  }
}

/** Downloads a package into a file and checks it. After a failure or a stop no file is left. */
export async function fetchPackage(
  ways: PackageWays,
  order: PackageOrder,
  stopped: AbortSignal,
  onProgress: (received: number) => void,
): Promise<PackageOutcome> {
  // Declared outside the `try` for the `catch` to discard; still undefined if preparing the file
  // failed.
  let stored: UpdatePackageFile | undefined;
  try {
    stored = await ways.preparePackageFile(`tavlo-${order.version}.apk`);
    await receive(ways, order, stored, stopped, onProgress);
    const file = await stored.close();
    await verify(order, file, stopped);
    // `hashFile` looks at the signal only before each piece, so a stop during the last one is
    // noticed here.
    stopped.throwIfAborted();
    return { file };
  } catch (error) {
    await stored?.discard();
    if (error instanceof PackageFault) return { fault: error.message, hasHostFailed: error.hasHostFailed };
    // Preparing or closing the file can fail with an error that is no `PackageFault`.
    return { fault: storageFault, hasHostFailed: false };
  }
}

async function receive(
  { clock, httpClient }: PackageWays,
  order: PackageOrder,
  stored: UpdatePackageFile,
  stopped: AbortSignal,
  onProgress: (received: number) => void,
): Promise<void> {
  const over = new AbortController();
  const watch = () => startTimeLimit(clock, stallLimitMs, () => over.abort());
  let stopWatch = watch();
  let received = 0;
  try {
    // The request ends when the caller stops it or when the time limit runs out.
    const reply = await request(httpClient, order, AbortSignal.any([stopped, over.signal]));
    const reading = reply.readBody(async (piece) => {
      // The limit rests while the piece is written, so slow storage isn't taken for a stalled
      // network.
      stopWatch();
      received += piece.length;
      // Checked before writing: with a size of 1000, pieces of 600 and 500 make 1100, and the
      // second is never stored.
      if (received > order.size) throw new PackageFault('安装包大小与预期不一致，已删除。');
      await stored.write(piece).catch(() => {
        throw new PackageFault(storageFault);
      });
      onProgress(received);
      stopWatch = watch();
    });
    await reading.catch((error: unknown) => {
      // Faults thrown for a piece keep their own text; whatever else ends the reading counts as a
      // network fault.
      throw error instanceof PackageFault ? error : new PackageFault(networkFault);
    });
  } finally {
    stopWatch();
    // Otherwise a refused reply would go on downloading.
    over.abort();
  }
}

/** Gives the reply if its status and length are as expected, before its body is read. */
async function request(httpClient: HttpClient, order: PackageOrder, signal: AbortSignal): Promise<HttpReply> {
  const sending = httpClient.send({
    method: 'GET',
    url: new URL(order.address),
    headers: {
      'user-agent': appendAppUserAgent(httpClient.defaultUserAgent),
      accept: 'application/vnd.android.package-archive',
    },
    followsRedirects: false,
    signal,
  });
  const reply = await sending.catch(() => {
    throw new PackageFault(networkFault, true);
  });
  const { status } = reply;
  const length = reply.header('content-length');
  // A missing length is let through, as the bytes are counted later on anyway.
  if (status === 200 && (length === undefined || Number(length) === order.size)) return reply;
  if (status === 200) throw new PackageFault('安装包大小与预期不一致，已停止下载。');
  if (status === 429) throw new PackageFault('下载太频繁，请稍后再试。');
  const hasHostFailed = isGatewayFailure(status, reply.header('content-type'));
  throw new PackageFault(`安装包暂时无法下载（${status}），请稍后重试。`, hasHostFailed);
}

async function verify({ size, sha256 }: PackageOrder, file: File, stopped: AbortSignal): Promise<void> {
  // `receive` refuses only too many bytes; too few are noticed here, before the file is hashed.
  if (file.size !== size) throw new PackageFault('下载没有完成（文件不完整），已删除，请重试。');
  const digest = await hashFile(file, stopped).catch(() => {
    throw new PackageFault('无法读取安装包，请重试。');
  });
  if (digest !== sha256)
    throw new PackageFault('安装包校验没有通过（sha256 不一致），已删除，没有安装。请重试。');
}
