import { X509Certificate } from 'node:crypto';
import { networkInterfaces } from 'node:os';
import { namesOf } from './known-names.ts';

const ownAddresses = (): string[] =>
  Object.values(networkInterfaces()).flatMap((addresses = []) =>
    addresses.filter(({ family, internal }) => family === 'IPv4' && !internal).map(({ address }) => address),
  );

/** What a phone in this network calls this machine: a name or address that the certificate is for, if there is one. */
export function phoneName(certificate?: string, addresses = ownAddresses()): string | undefined {
  const certified = certificate ? new X509Certificate(certificate) : undefined;
  const name = certified && namesOf(certified).find((one) => one !== 'localhost' && !one.startsWith('*'));
  return name ?? addresses.find((address) => certified?.checkIP(address)) ?? addresses[0];
}
