/*
 * Runs the picture fetchers against a test client whose reply each test fixes, then looks at the
 * requests the phone recorded or the error that came back. The cases cover which addresses are
 * asked and with which token, how a 401 turns into an error, and what a changed session does.
 */
import { expect, test } from 'vitest';
import { testClient, testTokens } from '../net/test-client.ts';
import { fetchImageBytes, fetchLinkedAppImage } from './fetch-image.ts';

test.each([
  ['https://www.tavlo.test/a.jpg', ['Bearer access-first']],
  ['https://tavlo.test/a.jpg', ['Bearer access-first']],
  ['https://img.test/a.jpg', [undefined]],
  ['http://www.tavlo.test/a.jpg', []],
  ['https://www.tavlo.test:8443/a.jpg', []],
  ['https://tavlo.test.evil.test/a.jpg', []],
])('a picture at %s is asked for with %j', async (address, tokens) => {
  const { phone, client, hosts } = await testClient(() => ({ text: 'picture', type: 'image/png' }));
  // The http origin is named for media here, and still no request to it is expected.
  hosts.mediaOrigins = ['https://img.test', 'http://www.tavlo.test'];
  await fetchImageBytes(client, new URL(address)).catch(() => {});
  expect(phone.requests.map(({ headers }) => headers.authorization)).toEqual(tokens);
});

// Fields of the reply's JSON replace the defaults, so `album_private` wins over `login_required`;
// an empty body leaves the default.
test.each([
  ['says why', { json: { ok: false, code: 'album_private' } }, 'album_private'],
  ['says nothing', { text: '' }, 'login_required'],
])('a picture that is kept from the user is not asked for again: the service %s', async (_, reply, code) => {
  const { client } = await testClient(() => ({ status: 401, ...reply }));
  const loading = fetchImageBytes(client, new URL('https://www.tavlo.test/a.jpg'));
  await expect(loading).rejects.toMatchObject({ code, mayPass: false });
});

test("a photo of the user's own is not asked for once somebody else has signed in", async () => {
  const { client, phone, tokens } = await testClient(() => ({ text: 'picture', type: 'image/png' }));
  // Taken before the second sign-in, so the request below is tied to the first session.
  const { session } = tokens;
  await tokens.startSession(testTokens(phone, 'second'));
  await expect(fetchLinkedAppImage(client, '/api/upload-drafts/d1/file', { session })).rejects.toThrow();
  expect(phone.requests).toEqual([]);
});
