/*
 * Plays the client's part in direct uploads against a running service: ask for a ticket, send the
 * bytes to the address it names, then redeem the token for a draft or a published work. Every test
 * opens its own service beforehand and closes it afterwards. The order of calls within a test
 * matters, because a redeemed ticket is spent.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { serviceAddress } from '../core/address.ts';
import type { Json } from '../core/area.ts';
import { openUploads, takePhoto } from './test-uploads.ts';

let tavlo: Awaited<ReturnType<typeof openUploads>>;
beforeEach(async () => {
  tavlo = await openUploads();
});
afterEach(() => tavlo.service.close());

/**
 * `size` is what the ticket is opened for, not what `send` must deliver, so a test can send a file
 * that doesn't match.
 */
async function openTicket(size: number, purpose = 'draft') {
  const body = { filename: '海 1.jpg', size, content_type: 'image/jpeg', purpose };
  const { json } = await tavlo.call('demo', 'POST', '/api/upload/direct-ticket', body);
  const { url, fields, file_field } = json.upload as { url: string; fields: string[][]; file_field: string };
  /** Sends a file to the storage like a client, without a session. */
  const send = (bytes: Uint8Array) => {
    const form = new FormData();
    for (const [name = '', value = ''] of fields) form.append(name, value);
    form.append(file_field, new Blob([new Uint8Array(bytes)]), 'x.jpg');
    // Cuts the service's address off the ticket's URL, leaving the path for the call.
    return tavlo.service.call('POST', url.replace(serviceAddress, ''), { body: form });
  };
  return { token: String(json.token), send };
}

/**
 * Resolves for refusals too, so that tests can read the `code` of the reply.
 */
function redeem(who: 'demo' | 'other', token: string): Promise<{ json: Json }> {
  const form = new FormData();
  form.append('direct_tokens', JSON.stringify([token]));
  return tavlo.call(who, 'POST', '/api/upload-drafts', form);
}

test('a file goes to the storage, and its token makes one draft for the one who asked', async () => {
  const photo = await takePhoto();
  const { token, send } = await openTicket(photo.length);
  // Asking before the file has arrived is refused but doesn't spend the ticket: the same token
  // works further down.
  expect((await redeem('demo', token)).json.code).toBe('direct_upload_object_missing');
  // One byte is missing, so the size differs from the ticket's. The full photo is still accepted
  // afterwards.
  const short = await send(photo.subarray(0, -1));
  expect([short.status, short.text]).toEqual([400, '<Error><Code>EntitySizeMismatch</Code></Error>']);
  expect((await send(photo)).status).toBe(204);
  expect((await redeem('other', token)).json.code).toBe('direct_upload_ticket_invalid');
  expect((await redeem('demo', token)).json).toMatchObject({ persisted: true });
  expect((await redeem('demo', token)).json.code).toBe('direct_upload_ticket_invalid');
  expect(await tavlo.get('demo', '/api/upload-drafts')).toMatchObject({
    items: [{ name: '海 1.jpg', size_bytes: photo.length }],
  });
  // Once redeemed, the ticket no longer lets the storage accept a file either.
  expect((await send(photo)).text).toContain('AccessDenied');
});

test('a ticket counts for what it was asked for, and for a while', async () => {
  const photo = await takePhoto();
  const direct = await openTicket(photo.length, 'upload');
  await direct.send(photo);
  // The wrong purpose leaves the ticket usable: the same token publishes a work just below.
  expect((await redeem('demo', direct.token)).json.code).toBe('direct_upload_ticket_invalid');
  const form = new FormData();
  form.append('direct_tokens', JSON.stringify([direct.token]));
  form.append('tags', String(tavlo.tagId('海边')));
  const reply = await tavlo.call('demo', 'POST', '/api/upload', form, { 'x-tavlo-idempotency-key': 'a' });
  expect(await tavlo.settled('demo', (reply.json.image_ids as string[])[0])).toMatchObject({
    status: 'ready',
  });

  const late = await openTicket(photo.length);
  await late.send(photo);
  // The ticket is meant for drafts and its file was sent whole, so the refusal comes from `pass`,
  // not from a wrong purpose or a missing file.
  tavlo.service.pass(31);
  expect((await redeem('demo', late.token)).json.code).toBe('direct_upload_ticket_invalid');
});
