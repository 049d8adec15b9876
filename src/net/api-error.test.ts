/*
 * Checks how a failed request is sorted into a fate by its status, its code and the `ok` field of
 * the reply, and that `mayPass` follows from the fate alone.
 */
import { expect, test } from 'vitest';
import { ApiError, connectionFailed, loginRequired, refusedReply, unreadableReply } from './api-error.ts';

/**
 * With `ok: false` the reply counts as the service's own. Without it, 401, 408, 429 and 503 would
 * all come out as `unknown`, as the gateway rows show.
 */
const said = (status: number, code = 'code') => refusedReply(status, { ok: false, code });

// A code of the app counts only at status 0, so `storage` gives `later` there but `unknown` at
// 500.
test.each([
  ['a refusal', said(400), 'refused'],
  ['a conflict', said(409), 'refused'],
  ['a picture that is not there', new ApiError(404, 'http_404', ''), 'refused'],
  ['too many requests', said(429), 'later'],
  ['a request that came too slowly', said(408), 'later'],
  ['a service that is closed for a while', said(503), 'later'],
  ['a full phone', new ApiError(0, 'storage', ''), 'later'],
  ['the end of the session', said(401, 'session_revoked'), 'ended'],
  ['a refresh that is refused', said(401), 'ended'],
  ['nobody signed in', loginRequired(), 'ended'],
  ['no answer', connectionFailed(), 'unknown'],
  ['a fault of the service', said(500), 'unknown'],
  ['a fault of the service with a code of the app', said(500, 'storage'), 'unknown'],
  ['a gateway that finds no service', unreadableReply(503), 'unknown'],
  ['a gateway that wants a sign-in', unreadableReply(401), 'unknown'],
  ['a page in place of the answer', unreadableReply(200), 'unknown'],
  ['an answer that says neither yes nor no', refusedReply(200, {}), 'unknown'],
  ['a refusal that is sent as a success', said(200), 'refused'],
  ['a page that refuses in place of the service', unreadableReply(403), 'unknown'],
])('%s', (_, error, fate) => {
  expect(error.fate).toBe(fate);
  expect(error.mayPass).toBe(['later', 'unknown'].includes(fate));
});
