import { type LookupAddress, lookup } from 'node:dns';
import { BlockList, isIP, type LookupFunction } from 'node:net';

// This machine, private networks, and the inner networks of internet providers and clouds.
const near = new BlockList();
for (const block of ['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16']) add(block);
for (const block of ['172.16.0.0/12', '192.168.0.0/16', '::/127', 'fc00::/7', 'fe80::/10']) add(block);

function add(block: string): void {
  const [start = '', length] = block.split('/');
  near.addSubnet(start, Number(length), start.includes(':') ? 'ipv6' : 'ipv4');
}

/** Whether an address belongs to this machine or to a network that the world can't reach. */
export const isNear = (address: string): boolean =>
  isIP(address) > 0 && near.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4');

/** Looks a name up as usual, but finds nothing when it leads to a near address. */
export const lookUpAfar: LookupFunction = (name, options, done) =>
  lookup(name, options, (error, found: string | LookupAddress[], family) => {
    const addresses = typeof found === 'string' ? [found] : (found ?? []).map(({ address }) => address);
    if (error || !addresses.some(isNear)) done(error, found, family);
    else done(new NearAddress(name), '');
  });

export class NearAddress extends Error {
  constructor(name: string) {
    super(`${name} is an address of this network, and the service is not`);
  }
}
