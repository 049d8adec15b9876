import { expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { PhotoCalendarApi } from './photo-calendar-api.ts';
import { SunSummaryCardState } from './sun-summary-card-state.ts';

test('the card shows the light of the day asked for last, or nothing', async () => {
  const answers = new Map<string, (answer: TestAnswer) => void>();
  const { client } = await testClient(({ url }) => {
    const answer = deferred<TestAnswer>();
    answers.set(url.searchParams.get('date')!, answer.resolve);
    return answer.promise;
  });
  const card = new SunSummaryCardState(new PhotoCalendarApi(client));
  const where = { city_name: '杭州' };
  const answer = async (date: string, reply: TestAnswer) => {
    await vi.waitFor(() => expect(answers.has(date)).toBe(true));
    answers.get(date)!(reply);
  };
  const first = card.load(where, '2026-05-01');
  await vi.waitFor(() => expect(answers.size).toBe(1));
  const second = card.load(where, '2026-05-02');
  await answer('2026-05-02', { json: { ok: true, day: 2 } });
  await Promise.all([first, second]);
  expect(card.reply.value?.day).toBe(2);

  const failing = card.load(where, '2026-05-03');
  await answer('2026-05-03', { status: 404, json: { ok: false } });
  await failing;
  expect(card.reply.value).toBeUndefined();

  await card.load({}, '2026-05-04');
  await card.load(where, '2026-5-4');
  expect([...answers.keys()].filter((date) => date > '2026-05-03')).toEqual([]);
});
