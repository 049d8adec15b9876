/*
 * Runs the downloader together with the real `fetchPackage` over a phone kept in memory, whose
 * replies, package folder and installer come from `phoneWith`. A test starts, cancels or retries a
 * download, then compares the downloader's signals with `files`, `installed` and `requests`, which
 * those fakes fill. Unless a test passes its own fetch function, a wrapper also expects the
 * request to be aborted by the time fetching ends, so a reply left running fails the test. By
 * default the reply is a whole package that matches its announcement; tests change the reply, the
 * announcement or single methods of the update service.
 */
import { createHash } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import type { UpdatePackage } from '../net/startup-config.ts';
import { testClient } from '../net/test-client.ts';
import { TransportFault } from '../platform/http-client.ts';
import type { PreparePackageFile } from '../platform/package-files.ts';
import { deferred } from '../platform/test-dependencies.ts';
import type { UpdateService } from '../platform/update-service.ts';
import { fetchPackage } from './fetch-package.ts';
import { UpdateDownloader } from './update-downloader.ts';

/**
 * A byte holds the product modulo 256, so index 37 gives 259 - 256 = 3. By default the 700,000
 * bytes are sent as one piece of 300,000 and one of 400,000.
 */
const content = new Uint8Array(700_000).map((_, index) => index * 7);
const sha256 = createHash('sha256').update(content).digest('hex');
const address = 'https://www.tavlo.test/app/download/android/tavlo-1.01.12.apk';

/**
 * Size and hash are taken from `content`, so the default reply passes the checks until a test
 * changes one of the two sides.
 */
const packageOf = (changes: Partial<UpdatePackage> = {}): UpdatePackage => ({
  version: '1.01.12',
  url: new URL(address),
  sha256,
  size: content.length,
  releasedAt: '',
  notes: '',
  ...changes,
});

interface Reply {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  readonly pieces?: readonly Uint8Array<ArrayBuffer>[];
  /** After the pieces, the reply ends or fails with this promise. */
  readonly end?: Promise<void>;
}

/** A phone with a folder for packages, and a service that sends what the test says. */
async function phoneWith(
  reply: Reply = {},
  {
    preparePackageFile,
    ...changes
  }: Partial<UpdateService> & { preparePackageFile?: PreparePackageFile } = {},
) {
  const { phone, hosts } = await testClient();
  const files = new Map<string, Uint8Array<ArrayBuffer>[]>();
  const installed: string[] = [];
  const requests: { readonly url: string; readonly agent: string | undefined }[] = [];
  // A signal leaves this set only by being aborted, so even a download that succeeded has to abort
  // its request before the wrapper below looks.
  const arriving = new Set<AbortSignal | undefined>();
  // Preparing a file empties the folder first, so it holds one package at most. The name is listed
  // before any piece arrives, which lets a test see a file that a failed download left behind.
  const prepareFile: PreparePackageFile = async (name) => {
    files.clear();
    const pieces: Uint8Array<ArrayBuffer>[] = [];
    files.set(name, pieces);
    return {
      write: async (piece) => void pieces.push(piece),
      close: async () => new File(pieces, name),
      discard: async () => void files.delete(name),
    };
  };
  const updateService: UpdateService = {
    ...phone.deps.updateService,
    deletePackages: async () => files.clear(),
    // `push` returns the new length, so this records the name and answers true in one step.
    install: async (file) => installed.push(file.name) > 0,
    ...changes,
  };
  const {
    status = 200,
    headers = {},
    pieces = [content.slice(0, 300_000), content.slice(300_000)],
    end,
  } = reply;
  const httpClient: typeof phone.deps.httpClient = {
    defaultUserAgent: 'Test',
    async send({ url, headers: sent, signal }) {
      requests.push({ url: url.href, agent: sent['user-agent'] });
      arriving.add(signal);
      signal?.addEventListener('abort', () => arriving.delete(signal));
      // Without this, a body whose `end` never settles would keep waiting after an abort.
      const stopped = new Promise<never>((_, reject) =>
        signal?.addEventListener('abort', () => reject(signal.reason)),
      );
      // The abort may come when nothing is waiting for the body; the rejection would then be
      // reported as unhandled.
      stopped.catch(() => {});
      return {
        status,
        header: (name) => headers[name],
        readBlob: async () => new Blob(),
        async readBody(onPiece) {
          for (const piece of pieces) {
            signal?.throwIfAborted();
            await onPiece?.(piece);
          }
          // With no `end`, the race contains a plain `undefined` and is over at once. With one
          // that stays pending, only the abort can finish it.
          await Promise.race([end, stopped]);
          return new Uint8Array();
        },
      };
    },
  };
  const ways = { clock: phone.deps.clock, httpClient, preparePackageFile: preparePackageFile ?? prepareFile };
  // `fetchPackage` is called in the same thread rather than through the worker, so the fakes in
  // `ways` can be passed to it as they are.
  const downloader = new UpdateDownloader({ ...phone.deps, updateService }, hosts, async (...order) => {
    const outcome = await fetchPackage(ways, ...order);
    // No reply is still being downloaded, whether it was refused or not.
    expect(arriving.size).toBe(0);
    return outcome;
  });
  return { downloader, files, installed, requests, hosts, phone, updateService };
}

afterEach(() => void vi.useRealTimers());

test('the announced package reaches the phone once it is whole and checked', async () => {
  const { downloader, files, installed, requests } = await phoneWith();
  const first = downloader.start(packageOf());
  // The first call has set the state to 'downloading' before it waits for anything, so the second
  // one, for the same version and hash, returns without a request.
  await Promise.all([first, downloader.start(packageOf())]);
  expect(downloader.state.value).toBe('installing');
  expect(downloader.received.value).toBe(content.length);
  expect(requests).toEqual([{ url: address, agent: 'Test TavloApp/1.01.11 (android)' }]);
  // Asked for again, it is there already.
  await downloader.start(packageOf());
  // Two installations come from one request: the last call finds the checked file and hands it
  // over again.
  expect([installed.length, requests.length, files.size]).toEqual([2, 1, 1]);
});

const broken = Promise.reject(new TransportFault('socket'));
// The promise is rejected as the module loads, before a test waits for it, so it needs a handler
// right away.
broken.catch(() => {});

// Each row gives a name, the reply, the changes to the package and the expected message. The sizes
// miss by a single byte: 700,001 in the header, 700,001 sent, or 699,999 sent. The altered content
// keeps its length and only turns byte 5 from 35 into 1, so it takes the hash to notice.
test.each<[string, Reply, Partial<UpdatePackage>, string]>([
  ['a longer reply', { headers: { 'content-length': '700001' } }, {}, '安装包大小与预期不一致，已停止下载。'],
  ['a byte too many', { pieces: [content, content.slice(0, 1)] }, {}, '安装包大小与预期不一致，已删除。'],
  ['a byte too few', { pieces: [content.slice(1)] }, {}, '下载没有完成（文件不完整），已删除，请重试。'],
  [
    'another content',
    { pieces: [content.slice().fill(1, 5, 6)] },
    {},
    '安装包校验没有通过（sha256 不一致），已删除，没有安装。请重试。',
  ],
  ['a redirect', { status: 302 }, {}, '安装包暂时无法下载（302），请稍后重试。'],
  ['too many downloads', { status: 429 }, {}, '下载太频繁，请稍后再试。'],
  [
    'a broken connection',
    { pieces: [content.slice(9)], end: broken },
    {},
    '网络连接中断，下载没有完成，请重试。',
  ],
  [
    'an address elsewhere',
    {},
    { url: new URL('https://evil.test/app/download/android/tavlo-1.01.12.apk') },
    '安装包地址不是 Tavlo 站内地址，已停止下载。',
  ],
])('%s leaves no file, and says what happened', async (_, reply, changes, text) => {
  const { downloader, files, installed } = await phoneWith(reply);
  await downloader.start(packageOf(changes));
  expect([downloader.state.value, downloader.error.value]).toEqual(['failed', text]);
  expect([files.size, installed.length]).toEqual([0, 0]);
});

test('a full phone is told of, whenever it shows', async () => {
  const full = () => Promise.reject(new DOMException('full', 'QuotaExceededError'));
  const discard = vi.fn(async () => {});
  const write = async () => {};
  const close = async () => new File([], 'x');
  for (const preparePackageFile of [
    full,
    async () => ({ write: full, close, discard }),
    async () => ({ write, close: full, discard }),
  ]) {
    const { downloader } = await phoneWith({}, { preparePackageFile });
    await downloader.start(packageOf());
    expect(downloader.error.value).toBe('手机存储空间不足或无法写入，请清理后重试。');
  }
  // Of the three failures, the one while preparing gives no file to discard; those in `write` and
  // `close` do.
  expect(discard).toHaveBeenCalledTimes(2);
});

test('a download that stands still for 45 seconds ends', async () => {
  vi.useFakeTimers();
  const { downloader, files, phone } = await phoneWith({
    pieces: [content.slice(9)],
    end: new Promise(() => {}),
  });
  const run = downloader.start(packageOf());
  // Only the timers move here, not the phone's clock, and the download goes on. Once that clock is
  // 45 seconds further, two more seconds of timers are enough to end it.
  await vi.advanceTimersByTimeAsync(44_000);
  expect(downloader.state.value).toBe('downloading');
  phone.advance(45_000);
  await vi.advanceTimersByTimeAsync(2000);
  await run;
  expect([downloader.error.value, files.size]).toEqual(['网络连接中断，下载没有完成，请重试。', 0]);
});

test('a cancelled download leaves nothing, and the next one begins anew', async () => {
  const { downloader, files, hosts, installed } = await phoneWith({ end: new Promise(() => {}) });
  const first = downloader.start(packageOf());
  await vi.waitFor(() => expect(downloader.received.value).toBe(content.length));
  downloader.cancel();
  expect(downloader.state.value).toBe('idle');
  // This call doesn't wait for the first download, but its fetching is queued behind the first
  // one's cleaning up. Otherwise the late discard could delete the new file, which has the same
  // name.
  const second = downloader.start(packageOf());
  await first;
  await vi.waitFor(() => expect(downloader.received.value).toBe(content.length));
  // The one file belongs to the second download, and a cancellation doesn't count as a failure of
  // the host.
  expect([files.size, downloader.state.value, hosts.isFallbackActive]).toEqual([1, 'downloading', false]);
  downloader.cancel();
  await second;
  expect([files.size, installed.length]).toEqual([0, 0]);
});

test('a download that is cancelled when it has just come leaves nothing either', async () => {
  const { files, hosts, phone, updateService } = await phoneWith();
  const arrived = deferred<{ file: File }>();
  const fetch = vi.fn(() => arrived.promise);
  const downloader = new UpdateDownloader({ ...phone.deps, updateService }, hosts, fetch);
  const run = downloader.start(packageOf());
  await vi.waitFor(() => expect(fetch).toHaveBeenCalled());
  // The replaced fetch function writes nothing, so the file it would have left is put there by
  // hand.
  files.set('tavlo-1.01.12.apk', []);
  arrived.resolve({ file: new File([], 'tavlo-1.01.12.apk') });
  // The promise is resolved, but the downloader's continuation hasn't run yet. It therefore meets
  // a finished file and an aborted signal together, and must delete the file itself.
  downloader.cancel();
  await run;
  expect([files.size, downloader.state.value]).toEqual([0, 'idle']);
});

test('a gateway that fails makes the next attempt go to the other host', async () => {
  const { downloader, requests } = await phoneWith({ status: 503 });
  await downloader.start(packageOf());
  // The 503 has switched the hosts to the fallback, and the retry picks its address anew. It fails
  // as well, but only the order of the hosts matters here.
  await downloader.retryDownload();
  expect(requests.map(({ url }) => new URL(url).host)).toEqual(['www.tavlo.test', 'tavlo.test']);
});

test('a package that the phone refuses is deleted; one that it may not install yet waits', async () => {
  const foreign = await phoneWith({}, { checkSignature: async () => 'mismatch' });
  await foreign.downloader.start(packageOf());
  expect(foreign.downloader.error.value).toContain('签名与当前 App 不一致');
  expect([foreign.files.size, foreign.installed.length]).toEqual([0, 0]);

  let isAllowed = false;
  const asking = deferred<boolean>();
  const { downloader, installed, requests } = await phoneWith(
    {},
    { canInstall: async () => isAllowed, openInstallSettings: () => asking.promise },
  );
  await downloader.start(packageOf());
  expect(downloader.state.value).toBe('needsPermission');
  const settings = downloader.openInstallSettings();
  // The permission is asked for again after the settings close, so it has to be granted before
  // `asking` resolves.
  isAllowed = true;
  asking.resolve(true);
  await settings;
  expect([downloader.state.value, installed.length, requests.length]).toEqual(['installing', 1, 1]);
});

test('two taps open one installer', async () => {
  const opening = deferred<boolean>();
  const install = vi.fn(() => opening.promise);
  const { downloader } = await phoneWith({}, { install });
  const run = downloader.start(packageOf());
  await vi.waitFor(() => expect(install).toHaveBeenCalled());
  // The same file is still being handed over, so this call returns without opening a second
  // installer.
  void downloader.installVerified();
  opening.resolve(true);
  await run;
  expect(install).toHaveBeenCalledTimes(1);
});
