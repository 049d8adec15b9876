/*
 * Turns environment settings into a running host and logs how to reach it. Port and certificate
 * are checked first, while there is nothing to release yet. Unless a service is named, the local
 * one is then created under a lock on its data folder, and its `close` carries the unlocking with
 * it. From there on a single `close` has to be called on failure, whichever later step went wrong.
 */
import { createPrivateKey, X509Certificate } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import type { Certificate } from './listener.ts';
import type { LocalService } from './local-service.ts';
import { phoneName } from './phone-name.ts';
import { type Host, type HostOptions, startHost } from './start-host.ts';

type Settings = Readonly<Record<string, string | undefined>>;

/** Starts the host as the environment says, and the local service unless another one is named. */
export async function startFromSettings(
  clientFolder: HostOptions['clientFolder'],
  settings: Settings = process.env,
): Promise<Host> {
  const port = readPort(settings.PORT);
  const tls = readCertificate(settings);
  const isReachable = Boolean(settings.TAVLO_ADDRESS || tls);
  const service =
    settings.TAVLO_SERVICE ||
    (await createLocalService(resolve(settings.TAVLO_DATA || '.data'), port, isReachable));
  const address = settings.TAVLO_ADDRESS || '127.0.0.1';
  const host = await startHost({ clientFolder, port, address, service, tls }).catch(
    async (error: unknown) => {
      // Without this the folder would stay locked for as long as the process lives, and a new
      // attempt in it would be refused.
      if (typeof service !== 'string') await service.close();
      throw error;
    },
  );
  console.log(`Tavlo runs at ${host.address}`);
  const forPhones = /^(0\.0\.0\.0|::)$/.test(address) && phoneName(tls?.cert);
  if (forPhones) {
    console.log(`On a phone in the same network: ${host.address.replace('localhost', forPhones)}`);
  }
  if (settings.TAVLO_ADDRESS && !tls) {
    console.log('On a phone it starts over https alone: set TAVLO_CERTIFICATE and TAVLO_KEY.');
  }
  if (typeof service !== 'string') {
    const { sample } = service;
    const way = sample
      ? `Sign in as ${sample.account} with the password ${sample.password}`
      : 'Who has forgotten a password sets a new one in the app: the code for it stands in this log.';
    console.log(`Its service is the local one. ${way}`);
  }
  return host;
}

/** Locks the folder first: two hosts would overwrite each other's data. */
async function createLocalService(dataFolder: string, port: number, isReachable: boolean) {
  // Loaded only here, so a host with a named service needs neither module.
  const { createService } = await import('../service/main.ts');
  const { lockFolder } = await import('./folder-lock.ts');
  let free: (() => void) | undefined;
  try {
    free = lockFolder(dataFolder);
    // When another host has the lock, control leaves the `try` and reaches the last `throw`, whose
    // message the `catch` therefore doesn't wrap.
    if (free) {
      const service = createService({ dataFolder });
      return { ...withLock(service, free), sample: await service.offerSample(isReachable) };
    }
  } catch (cause) {
    free?.();
    throw new Error(
      `The local service cannot use its data in ${dataFolder} (${cause}).
Give it another folder: TAVLO_DATA=.data/new npm start`,
      { cause },
    );
  }
  // Port 0 is replaced before adding, so the advice reads `PORT=8082` for both 0 and 8080.
  throw new Error(
    `Tavlo is running already with the data in ${dataFolder}.
Stop it, or give this one data and ports of its own: TAVLO_DATA=.data/second PORT=${(port || 8080) + 2} npm start`,
  );
}

const withLock = (service: LocalService, free: () => void): LocalService => ({
  ...service,
  // The lock goes last: freed earlier, it would let another host open the data while this service
  // is still closing.
  close: async () => {
    await service.close();
    free();
  },
});

/**
 * Missing or empty text gives 8080, but the text `0` is truthy and stays 0. The highest port taken
 * is 65534, because `listenAtPair` also needs the one after it.
 */
function readPort(text: string | undefined): number {
  const port = Number(text || 8080);
  if (Number.isInteger(port) && port >= 0 && port < 65_535) return port;
  throw new Error(`PORT is "${text}", which is no port number.`);
}

function readCertificate({ TAVLO_CERTIFICATE: cert, TAVLO_KEY: key }: Settings): Certificate | undefined {
  if (!cert && !key) return undefined;
  if (!cert || !key) throw new Error('For https set both TAVLO_CERTIFICATE and TAVLO_KEY, each to a file.');
  const files = { cert: readFileSync(cert, 'utf8'), key: readFileSync(key, 'utf8') };
  if (belongTogether(files)) return files;
  throw new Error(
    `TAVLO_CERTIFICATE has to name the file of a certificate, and TAVLO_KEY that of its private key.
${cert} and ${key} don't belong together, or stand in each other's place.`,
  );
}

/**
 * Swapped files make the parsing throw, and a key of another pair makes `checkPrivateKey` return
 * false; both come out as false, so the caller needs one message.
 */
function belongTogether({ cert, key }: Certificate): boolean {
  try {
    return new X509Certificate(cert).checkPrivateKey(createPrivateKey(key));
  } catch {
    return false;
  }
}
