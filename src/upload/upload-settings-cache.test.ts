/*
 * Runs the settings cache against a scripted service, to show when it asks again, what it keeps
 * after failures and whom its replies reach. `cacheOver` answers each request by the last part of
 * its path, and the tests steer the result by changing the answers, the clock or the session.
 */
import { expect, test } from 'vitest';
import { deferred, type TestAnswer } from '../platform/test-dependencies.ts';
import { testApp } from '../test-app.ts';
import { uploadSettingsOf } from './upload-settings-cache.ts';

async function cacheOver(answers: Record<string, object | Promise<TestAnswer>>) {
  const { app, phone, session } = await testApp(({ url }) => {
    const answer = answers[url.pathname.split('/').at(-1)!] ?? {};
    // A promise is passed on as it is, so that a test can hold a reply back; a plain object gets
    // `ok: true` added.
    return answer instanceof Promise ? answer : { json: { ok: true, ...answer } };
  });
  const open = () => uploadSettingsOf({ ...app, isNativeFeatureOn: () => true });
  return { cache: open(), open, phone, answers, session };
}
const config = { tools: { drafts_resume: true } };

test('it asks again after twenty seconds, and keeps what it knows when it hears nothing', async () => {
  const { cache, phone } = await cacheOver({ config, 'upload-drafts': { unavailable_count: 2 } });
  await Promise.all([cache.refresh(), cache.refresh()]);
  await cache.refresh();
  // Three requests for settings and one for the drafts: the second call joined the first, and the
  // third came within twenty seconds.
  expect(phone.requests).toHaveLength(4);
  expect(cache.setup.value.drafts?.unavailableCount).toBe(2);
  phone.service = () => ({ fault: 'socket' });
  await cache.refresh({ force: true });
  expect(cache.setup.value.drafts?.unavailableCount).toBe(2);
  const asked = phone.requests.length;
  phone.advance(20_000);
  await cache.refresh();
  expect(phone.requests.length).toBeGreaterThan(asked);
});

test('who has to bind a phone first is offered no drafts', async () => {
  const { cache, phone } = await cacheOver({ config, 'phone-gate': { required: true } });
  await cache.refresh();
  expect(cache.setup.value.phoneGate?.isRequired).toBe(true);
  expect(phone.requests.map(({ url }) => url.pathname)).not.toContain('/api/upload-drafts');
});

test('what was asked for one person never reaches another, who asks at once', async () => {
  const late = deferred<TestAnswer>();
  const { cache, open, answers, session } = await cacheOver({ config: late.promise });
  const former = cache.refresh();
  // Begins another session while the first config request still waits: its late `true` must not
  // replace the `false` that is asked for next.
  session.value++;
  answers.config = { watermark_default: false };
  const own = open().refresh();
  late.resolve({ json: { ok: true, watermark_default: true } });
  await Promise.all([former, own]);
  expect(open().setup.value.config?.watermarkDefault).toBe(false);
});
