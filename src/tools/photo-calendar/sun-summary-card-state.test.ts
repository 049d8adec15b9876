/*
 * Checks how SunSummaryCardState replaces, clears and reuses replies, with a test client whose
 * answers the tests control. The first test holds each request open until it is answered by its
 * date; the second changes one shared answer between loads and counts the requests.
 */
import { expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { PhotoCalendarApi } from './photo-calendar-api.ts';
import { SunSummaryCardState } from './sun-summary-card-state.ts';

test('the card shows the light of the day asked for last, or nothing', async () => {
  const answers = new Map<string, (answer: TestAnswer) => void>();
  // Each request waits under its date, which lets the test answer them in an order of its choice.
  const { client } = await testClient(({ url }) => {
    const answer = deferred<TestAnswer>();
    answers.set(url.searchParams.get('date')!, answer.resolve);
    return answer.promise;
  });
  const card = new SunSummaryCardState(new PhotoCalendarApi(client));
  const where = { city_name: '杭州' };
  const answer = async (date: string, reply: TestAnswer) => {
    // A request goes out some time after `load` was called, so its resolver may not be there yet.
    await vi.waitFor(() => expect(answers.has(date)).toBe(true));
    answers.get(date)!(reply);
  };
  const first = card.load(where, '2026-05-01');
  // The first request has to be under way before the second call, or nothing would be replaced.
  await vi.waitFor(() => expect(answers.size).toBe(1));
  const second = card.load(where, '2026-05-02');
  await answer('2026-05-02', { json: { ok: true, day: 2 } });
  // The first request never gets an answer, yet its `load` has to end as well once the second has
  // taken over.
  await Promise.all([first, second]);
  expect(card.reply.value?.day).toBe(2);

  // A failed request clears day 2 from the card, and `load` itself doesn't reject.
  const failing = card.load(where, '2026-05-03');
  await answer('2026-05-03', { status: 404, json: { ok: false } });
  await failing;
  expect(card.reply.value).toBeUndefined();

  await card.load({}, '2026-05-04');
  await card.load(where, '2026-5-4');
  // As text both dates sort after 2026-05-03, the second because `5` follows `0`, so the filter
  // would find a request for either.
  expect([...answers.keys()].filter((date) => date > '2026-05-03')).toEqual([]);
});

test('what one page has asked for stands on the next at once; a failure is asked for again', async () => {
  let answer: TestAnswer = { status: 502, json: {} };
  const { client, phone } = await testClient(() => answer);
  const load = async () => {
    const card = new SunSummaryCardState(new PhotoCalendarApi(client));
    const loading = card.load({ city_name: '杭州' }, '2026-05-01');
    // Read before the await: `load` sets a known summary before it first waits, so this is what a
    // page could draw at once.
    const atOnce = card.reply.value;
    await loading;
    return [atOnce?.day, card.reply.value?.day];
  };
  expect(await load()).toEqual([undefined, undefined]);
  answer = { json: { ok: true, day: 1 } };
  // Both loads start before an answer is there, so neither finds a summary at once.
  expect(await Promise.all([load(), load()])).toEqual([
    [undefined, 1],
    [undefined, 1],
  ]);
  // An unchanged count shows that the next load was served without a request.
  const asked = phone.requests.length;
  expect(await load()).toEqual([1, 1]);
  expect(phone.requests).toHaveLength(asked);
  // After a new sign-in the cache is empty: another user may not see the same place.
  await client.tokens.startSession((await client.tokens.read())!);
  expect(await load()).toEqual([undefined, 1]);
});
