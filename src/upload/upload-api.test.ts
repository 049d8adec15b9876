/*
 * Runs the upload API against a scripted service, mostly to see how a file travels by way of the
 * storage and what happens when that way fails. uploading assigns answers to paths, loads the
 * config and empties the request log, so each test sees just the requests that it causes. The
 * tests compare the order of the requested paths and, where it matters, the bodies, headers and
 * reported progress.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { testClient, testTokens } from '../net/test-client.ts';
import type { TestAnswer, TestService } from '../platform/test-dependencies.ts';
import { UploadQueueItem } from './queue/upload-item.ts';
import { UploadApi } from './upload-api.ts';

afterEach(() => void vi.useRealTimers());

const storage = 'https://storage.tavlo.test/put';
/**
 * The direct route compares types in lower case, so the capitals here still match a JPEG. The
 * limit of 1,000 bytes lets the default photo of 900 through.
 */
const config = {
  ok: true,
  watermark_on_mode: 2,
  direct_upload: { enabled: true, content_types: ['IMAGE/JPEG'], max_bytes: 1_000 },
};
/**
 * The fields cover a repeated name, a value with a line break, an entry of one element, which is
 * left out, and a content type that overrides the one from the file's ending.
 */
const ticket = {
  ok: true,
  token: 'T1',
  upload: { url: storage, fields: [['key', 'a'], ['key', 'b\nc'], ['odd'], ['Content-Type', 'image/png']] },
};
const draft = { ok: true, persisted: true, draft_id: 'd1' };
const photo = (name = 'IMG.JPG', size = 900) => ({ name, blob: new Blob([new Uint8Array(size)]) });

/** The API with these answers by path; a list is given out one by one, and its last answer repeats. */
async function uploading(answers: Record<string, TestAnswer | TestAnswer[]>) {
  // Single answers are wrapped into lists, so that both forms are handed out the same way.
  const given = new Map(Object.entries(answers).map(([path, answer]) => [path, [answer].flat()]));
  const service: TestService = ({ url }) => {
    const path = url.href.startsWith(storage) ? 'storage' : url.pathname;
    const left = given.get(path);
    // A path without an answer of its own gets the config if it ends that way, and otherwise a
    // stored draft.
    return (
      (left && (left.length > 1 ? left.shift() : left[0])) ?? {
        json: path.endsWith('config') ? config : draft,
      }
    );
  };
  const { client, phone, tokens } = await testClient(service);
  // A random source that gives only 0 makes whatever is drawn from it the same in each run.
  const api = new UploadApi(client, () => 0);
  // The direct route takes no file before it has settings, so the config comes first. Its request
  // is then removed from the log, and index 0 is the first request of the test.
  await api.fetchConfig();
  phone.requests.length = 0;
  const paths = () => phone.requests.map(({ url }) => (url.href === storage ? 'storage' : url.pathname));
  const bodyOf = (index: number) => new Response(phone.requests[index]!.body).text();
  return { api, phone, tokens, paths, bodyOf };
}

const tickets = '/api/upload/direct-ticket';
const drafts = '/api/upload-drafts';

test('a file goes straight to the storage, with the fields as they are, and the service gets its token', async () => {
  const { api, paths, bodyOf, phone } = await uploading({
    [tickets]: { json: ticket },
    storage: { text: '' },
  });
  const reported: number[] = [];
  await api.createDraft(photo('a"b\r\nc.jpg'), { onProgress: (sent, total) => reported.push(sent / total) });
  expect(paths()).toEqual([tickets, 'storage', drafts]);
  expect(phone.requests[0]!.json).toEqual({
    filename: 'a"b\r\nc.jpg',
    size: 900,
    content_type: 'image/jpeg',
    purpose: 'draft',
  });
  expect(phone.requests[1]!.headers).not.toHaveProperty('authorization');
  const sent = await bodyOf(1);
  // Each match runs up to the next hyphen, where the following boundary line begins. Both values
  // of the repeated name must be there in order, with the line break unchanged.
  expect(sent.match(/name="key"\r\n\r\n[^-]*/g)).toEqual([
    'name="key"\r\n\r\na\r\n',
    'name="key"\r\n\r\nb\nc\r\n',
  ]);
  // Quotes and line breaks in the file name are percent-encoded, as they would otherwise end the
  // header early. The type is the ticket's image/png, although the name ends in jpg.
  expect(sent).toContain('filename="a%22b%0D%0Ac.jpg"\r\nContent-Type: image/png\r\n');
  expect(await bodyOf(2)).toContain('name="direct_tokens"\r\n\r\n["T1"]');
});

// Each row gives the answers, the expected order of requests and the note about the failure. A 503
// is tried three times, as there are two pauses to wait through. A 403 and an unreachable storage,
// which counts as status 0, are not repeated. In every row the file still ends up as a draft.
test.each<[string, Record<string, TestAnswer | TestAnswer[]>, string[], string | undefined]>([
  ['no ticket', { [tickets]: { status: 500, json: {} } }, [tickets, drafts], undefined],
  [
    'an odd address',
    { [tickets]: { json: { ...ticket, upload: { url: 'ftp://x' } } } },
    [tickets, drafts],
    undefined,
  ],
  [
    'refused',
    { [tickets]: { json: ticket }, storage: { status: 403, text: '<Code>AccessDenied</Code>' } },
    [tickets, 'storage', drafts],
    '403;AccessDenied',
  ],
  [
    'out of order three times',
    { [tickets]: { json: ticket }, storage: { status: 503, text: '' } },
    [tickets, 'storage', 'storage', 'storage', drafts],
    '503;direct_upload_oss_503',
  ],
  [
    'unreachable',
    { [tickets]: { json: ticket }, storage: { fault: 'socket' } },
    [tickets, 'storage', drafts],
    '0;SocketException',
  ],
])('storage: %s', async (_, answers, expected, note) => {
  vi.useFakeTimers();
  const { api, paths, phone } = await uploading(answers);
  const onBackupRoute = vi.fn();
  const stored = api.createDraft(photo(), { onBackupRoute });
  // The pauses of 1.5 and 4 seconds add up to 5.5, so this covers all three attempts.
  await vi.advanceTimersByTimeAsync(6_000);
  expect(await stored).toMatchObject({ draftId: 'd1' });
  expect(paths()).toEqual(expected);
  expect(phone.requests.at(-1)!.headers['x-tavlo-direct-fail']).toBe(note);
  // Without a usable ticket the storage is never tried, so there is neither a note nor a call.
  expect(onBackupRoute).toHaveBeenCalledTimes(note ? 1 : 0);
});

test('a rejected token sends the file itself, and ends the direct way for ten minutes', async () => {
  const refusal = { status: 409, json: { ok: false, code: 'direct_upload_ticket_invalid' } };
  const { api, paths, phone } = await uploading({
    [tickets]: { json: ticket },
    storage: { text: '' },
    [drafts]: [refusal, { json: draft }],
  });
  await api.createDraft(photo());
  await api.createDraft(photo());
  // The first draft takes the first four requests: the token is refused with a 409, and the file
  // follows in a second draft request. The second draft finds the direct route off and needs just
  // one.
  expect(paths()).toEqual([tickets, 'storage', drafts, drafts, drafts]);
  phone.advance(600_000);
  // The ten minutes are over, so these two are kept off the direct route by their own properties:
  // one is a byte above the limit, the other has a type that isn't listed.
  await api.createDraft(photo('too-large.jpg', 1_001));
  await api.createDraft(photo('other.webp'));
  expect(paths().slice(5)).toEqual([drafts, drafts]);
  await api.createDraft(photo());
  expect(paths()).toContain(tickets);
});

test('progress never falls, and is whole only with the answer', async () => {
  const { api, phone } = await uploading({
    [tickets]: { json: ticket },
    storage: [{ status: 503, text: '' }, { text: '' }],
  });
  const { send } = phone.deps.httpClient;
  const reported: number[] = [];
  // Puts a wrapper around the real send that first reports 20, 60 and 100 percent of the body as
  // taken, so every request produces progress, even one that is then answered with a 503.
  Object.assign(phone.deps.httpClient, {
    send: (request: Parameters<typeof send>[0]) => {
      const size = (request.body as Blob | undefined)?.size ?? 0;
      for (const share of [0.2, 0.6, 1]) request.onBytesTaken?.(size * share);
      return send(request);
    },
  });
  vi.useFakeTimers();
  const stored = api.createDraft(photo(), { onProgress: (sent, total) => reported.push(sent / total) });
  // Long enough for the one pause of 1.5 seconds between the failed and the repeated storage
  // request.
  await vi.advanceTimersByTimeAsync(2_000);
  await stored;
  expect(reported).toEqual([...reported].sort());
  // The storage requests can bring progress to 0.9 at most, so a higher value has to come from the
  // draft request. It stays below 1 because the mapper reports at most one byte less than the
  // total.
  expect(reported.at(-1)).toBeGreaterThan(0.9);
  expect(reported.at(-1)).toBeLessThan(1);
});

test('a reply that keeps nothing is an error', async () => {
  // A webp file isn't among the direct types, so the draft request is the only one and its reply
  // alone decides.
  const { api } = await uploading({ [drafts]: { json: { ok: true, persisted: true, draft_id: '' } } });
  await expect(api.createDraft(photo('x.webp'))).rejects.toMatchObject({
    status: 502,
    code: 'draft_not_persisted',
  });
});

test('a work is published from its draft alone, under its key', async () => {
  const { api, bodyOf, phone } = await uploading({ '/api/upload': { json: { ok: true, image_ids: ['i'] } } });
  const source = { ...photo(), readBytes: async () => new Uint8Array() };
  const item = new UploadQueueItem('u1', {
    source,
    idempotencyKey: 'app-k',
    draftId: 'd1',
    lightingOnDraft: true,
  });
  item.change({ rotationDegrees: -90, trainingOptOut: true, shootingParamsPublic: false });
  await api.submit(item.now, [3, 12]);
  // Turns the body into name and value pairs in the order sent, so the comparison also notices a
  // moved or additional field. Parts with anything after the name in their header, such as a file
  // name, don't match the pattern.
  const fields = [...(await bodyOf(0)).matchAll(/name="(\w+)"\r\n\r\n(.*)\r\n/g)].map(
    ([, name, value]) => `${name}=${value}`,
  );
  expect(fields).toEqual([
    'from_draft=1',
    'upload_draft_id=d1',
    'is_ai_artwork=0',
    'watermark=2',
    'training_opt_out=1',
    'shooting_params_public=0',
    'tags=3,12',
    'pending_tags=[]',
    'rotation_degrees=-90',
    'lighting_from_draft=1',
  ]);
  expect(phone.requests[0]!.headers['x-tavlo-idempotency-key']).toBe('app-k');
});

test('what was begun for one person never goes out for another', async () => {
  const { api, phone, tokens, paths } = await uploading({
    [tickets]: { json: ticket },
    storage: { text: '' },
  });
  const { session } = tokens;
  const { service } = phone;
  phone.service = async (request) => {
    // Switches the session while the storage request is under way, when the ticket has already
    // been issued to the first person. The saved service then answers as usual, so the storage
    // step itself succeeds.
    if (request.url.href === storage) await tokens.startSession(testTokens(phone, 'another'));
    return service(request);
  };
  await expect(api.createDraft(photo(), { session })).rejects.toThrow();
  // No draft request follows, so the first person's token is not handed in under the new session.
  expect(paths()).toEqual([tickets, 'storage']);
});
