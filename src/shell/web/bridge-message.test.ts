/*
 * Checks what gets through from a page's messages. A bad optional field is dropped on its own, a
 * bad message gives nothing at all, links are held to the service's hosts, and pictures are
 * decoded from their data addresses.
 */
import { expect, test } from 'vitest';
import { ServiceHosts } from '../../net/service-hosts.ts';
import { TestPhone } from '../../platform/test-dependencies.ts';
import { decodeImageDataUrl, parseBridgeMessage } from './bridge-message.ts';

const { deps } = new TestPhone();
const hosts = new ServiceHosts(deps.service, deps.clock);
/**
 * A string goes in as it is, so that broken JSON can be tried.
 */
const parse = (message: unknown) =>
  parseBridgeMessage(typeof message === 'string' ? message : JSON.stringify(message), hosts);

// A wrong id sinks `view_image`, while `share` merely loses it. An id of 41 characters is one too
// long, and the 9000 in the address take that message over 8192. Objects inherit `constructor`, so
// a plain lookup would find it.
test.each([
  [{ action: 'logout' }, { action: 'logout' }],
  [
    { action: 'view_image', id: 42 },
    { action: 'viewImage', id: '42' },
  ],
  [{ action: 'view_image', id: 'a b' }, undefined],
  [{ action: 'view_image', id: 'a'.repeat(41) }, undefined],
  [{ action: 'share', id: -1, url: 'https://evil.example/x' }, { action: 'share' }],
  [{ action: 'save_image', name: 'a!', data_url: 'https://x' }, { action: 'saveImage' }],
  [{ action: 'download', url: `/${'x'.repeat(9000)}` }, undefined],
  [{ action: 'constructor' }, undefined],
  ['[1]', undefined],
  ['{', undefined],
])('%j is read as %j', (message, expected) => {
  // `toEqual` treats a property that is undefined like a missing one.
  expect(parse(message)).toEqual(expected);
});

test('links stay within the service', () => {
  const link = (url: string) => parse({ action: 'download', url })?.link?.href;
  expect(link(' /a?b=1 ')).toBe('https://www.tavlo.test/a?b=1');
  expect(link('https://tavlo.test/a')).toBe('https://tavlo.test/a');
  expect(link('//evil.example/a')).toBeUndefined();
});

test('a picture may be long, and is read from its data address', () => {
  // 9000 bytes make 12,000 characters of base64, which is over the limit for other messages.
  const dataUrl = `data:image/jpg;base64,${btoa('x'.repeat(9000))}`;
  const message = parse({ action: 'save_image', name: 'work-1', data_url: dataUrl });
  expect(message).toMatchObject({ id: 'work-1', dataUrl });
  expect(decodeImageDataUrl(dataUrl)).toEqual({ mime: 'image/jpeg', bytes: new Uint8Array(9000).fill(120) });
  for (const wrong of ['data:image/bmp;base64,eA==', 'data:image/png;base64,', 'data:image/png;base64,?'])
    expect(decodeImageDataUrl(wrong)).toBeUndefined();
});
