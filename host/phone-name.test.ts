/*
 * Pins the order of choice in phoneName: a usable name of the certificate, then an address it
 * covers, then the first address, else nothing.
 */
import { expect, test } from 'vitest';
import { phoneName } from './phone-name.ts';
import { testCertificate } from './test-certificate.ts';

/** For localhost, photos.phone.test and 192.168.1.7. */
const namedCertificate = `-----BEGIN CERTIFICATE-----
MIIBoTCCAUagAwIBAgIUVC1B3zG+pXO8JGIt3UJCPcBc58QwCgYIKoZIzj0EAwIw
DDEKMAgGA1UEAwwBYTAgFw0yNzAxMDIxMzQwNTZaGA8yMTI2MTIwOTEzNDA1Nlow
DDEKMAgGA1UEAwwBYTBZMBMGByqGSM49AgEGCCqGSM49AwEHA0IABEG6pBsNybzY
XTrdusPQfm1IJ7TYjX9bripvJrn0/PRz7JLoQqsu8aoL0UEZSUxyIMzvRy3bMcFc
YT19qFxcjF2jgYMwgYAwHQYDVR0OBBYEFBeZpspxJR4mVkakThi5egmy6s6LMB8G
A1UdIwQYMBaAFBeZpspxJR4mVkakThi5egmy6s6LMA8GA1UdEwEB/wQFMAMBAf8w
LQYDVR0RBCYwJIIJbG9jYWxob3N0ghFwaG90b3MucGhvbmUudGVzdIcEwKgBBzAK
BggqhkjOPQQDAgNJADBGAiEAgCwMIXo5OBNiwMlLd5tnNdFOFB6ixzxx9zFxK6fg
/fgCIQCx8b5t/a2tU2GFx7zDjC+zJjSsTs9XwxFd8vLAsOi8VQ==
-----END CERTIFICATE-----`;

test('a phone is told an address of this machine, and one that the certificate is for', () => {
  const own = ['192.168.1.7', '127.0.0.1'];
  expect(phoneName(undefined, own)).toBe('192.168.1.7');
  expect(phoneName(testCertificate.cert, own)).toBe('127.0.0.1');
  expect(phoneName(namedCertificate, own)).toBe('photos.phone.test');
  expect(phoneName(undefined, [])).toBe(undefined);
});
