/*
 * Takes one `DoOnce` through a lost reply, a failed search and a successful one; the three sends
 * build on each other.
 */
import { expect, test } from 'vitest';
import { connectionFailed, refusedReply } from '../../net/api-error.ts';
import { DoOnce } from './do-once.ts';

test('a lost try is looked for until the service has had time to tell of it', async () => {
  const once = new DoOnce<string>();
  const fail = (error: Error) => () => Promise.reject(error);
  const refused = refusedReply(400, { ok: false, message: '旧密码不对' });
  const busy = refusedReply(429, { ok: false });
  await expect(once.send(fail(connectionFailed()), fail(busy))).rejects.toThrow('网络');
  // The search fails only for now, so the refusal is thrown and the loss stays noted.
  await expect(once.send(fail(refused), fail(busy))).rejects.toThrow('旧密码');
  expect(await once.send(fail(refused), async () => 'done')).toBe('done');
});
