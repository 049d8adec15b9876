/*
 * Starts whole hosts through `startFromSettings` and checks what lets a start through or stops it:
 * the lock on the data folder, the port, and a certificate with its key. Each test gets a fresh
 * temporary folder and a silenced `console.log`, whose recorded calls are read back for the sample
 * password. Hosts follow one another on the same folder, so what one leaves behind decides how the
 * next one fares.
 */
import { spawn } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startFromSettings } from './main.ts';
import { testCertificate } from './test-certificate.ts';
import { makeClient } from './test-host.ts';

let folder: string;
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  folder = mkdtempSync(join(tmpdir(), 'tavlo-data-'));
  // These hooks run in reverse order, so the folder goes only after the hosts that `start`
  // registers later have closed.
  onTestFinished(() => rmSync(folder, { recursive: true }));
});

async function start(port = 0, more = {}) {
  const settings = { TAVLO_DATA: folder, PORT: String(port), ...more };
  const host = await startFromSettings(makeClient({ 'index.html': '' }), settings);
  onTestFinished(() => host.close());
  return host;
}

test('a folder has one host: the next one leaves it as it is and says what it needs', async () => {
  const first = await start();
  mkdirSync(join(folder, 'incoming'));
  writeFileSync(join(folder, 'incoming', 'photo'), 'on its way');
  // Taken while the first host runs, so its own files are in the list too: the refused start may
  // neither add nor remove a name.
  const before = readdirSync(folder, { recursive: true });
  const refused = expect.objectContaining({
    message: expect.stringMatching(new RegExp(`${folder}\\.\n.*TAVLO_DATA=\\S+ PORT=\\d+`)),
  });
  await expect(start()).rejects.toEqual(refused);
  expect(readdirSync(folder, { recursive: true })).toEqual(before);

  await first.close();
  const second = await start();
  // `npm run dev` closes the old host a second time after a failed restart.
  await first.close();
  // The second host's lock file may have got the number that the first one's had. If the repeated
  // close reached it, the lock would end and this start would succeed.
  await expect(start()).rejects.toEqual(refused);
  await second.close();
});

test('where others reach the app, the samples have a password that one start alone has told', async () => {
  // `splice(0)` empties the record, so each call sees only what was logged since the last one;
  // without a sign-in line it gives `undefined`.
  const said = () =>
    vi
      .mocked(console.log)
      .mock.calls.splice(0)
      .flat()
      .join('\n')
      .match(/Sign in as (\S+) with the password (\S+)/)
      ?.slice(1);
  const signIn = async (port: number, email: string, password: string) => {
    const address = `http://localhost:${port}/client/relay/www.tavlo.test/api/app/v1/auth/login`;
    const body = JSON.stringify({ email, password });
    const headers = { 'content-type': 'application/json' };
    return (await fetch(address, { method: 'POST', headers, body })).status;
  };
  const atHome = await start();
  const [account, known] = said()!;
  await atHome.close();
  const first = await start(0, { TAVLO_ADDRESS: '127.0.0.1' });
  const [sameAccount, own] = said()!;
  expect(sameAccount).toBe(account);
  for (const one of [account!, '13800138008']) {
    expect(await signIn(first.port, one, known!)).toBe(400);
    expect(await signIn(first.port, one, own!)).toBe(200);
  }
  await first.close();
  // The second round has no address, like `atHome`, and still has to accept the password told by
  // `first`.
  for (const more of [{ TAVLO_ADDRESS: '127.0.0.1' }, {}]) {
    const later = await start(0, more);
    expect(said()).toBe(undefined);
    expect(await signIn(later.port, account!, own!)).toBe(200);
    await later.close();
  }
});

test('neither a start that fails nor a host that was killed keeps the next one out', async () => {
  const elsewhere = await startFromSettings(makeClient({ 'index.html': '' }), {
    TAVLO_SERVICE: 'https://www.tavlo.test',
    PORT: '0',
  });
  onTestFinished(() => elsewhere.close());
  // The folder is locked before the port is tried, so this start fails with the lock in hand. The
  // `true` from the child process below shows that it was given back.
  await expect(start(elsewhere.port)).rejects.toThrow('is taken by another program');

  const lock = `require('fs-native-extensions').tryLock(fs.openSync(${JSON.stringify(join(folder, 'host.lock'))}, 'a+'))`;
  const killed = spawn(process.execPath, ['-e', `console.log(${lock}); setInterval(() => {}, 1000)`]);
  onTestFinished(() => void killed.kill('SIGKILL'));
  expect(String(await once(killed.stdout, 'data'))).toBe('true\n');
  await expect(start()).rejects.toThrow('running already');
  killed.kill('SIGKILL');
  // `kill` only sends the signal; the lock ends with the process, so the next start has to wait
  // for the exit.
  await once(killed, 'exit');
  await start();
});

test('a certificate and a key start a host only together, each in its place', async () => {
  const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const files = { ...testCertificate, other: privateKey.export({ type: 'pkcs8', format: 'pem' }) };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  const startWith = (cert: string, key: string) =>
    startFromSettings(makeClient({ 'index.html': '' }), {
      TAVLO_SERVICE: 'https://www.tavlo.test',
      TAVLO_CERTIFICATE: join(folder, cert),
      TAVLO_KEY: join(folder, key),
      PORT: '0',
    });
  // The first pair parses but doesn't match; the other three fail while parsing. All have to end
  // in the same message.
  for (const [cert, key] of [
    ['cert', 'other'],
    ['key', 'cert'],
    ['cert', 'cert'],
    ['key', 'key'],
  ] as const)
    await expect(startWith(cert, key), `${cert} ${key}`).rejects.toThrow(/TAVLO_CERTIFICATE .*TAVLO_KEY /);
  await (await startWith('cert', 'key')).close();
});
