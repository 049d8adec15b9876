/*
 * Runs QueueDetailState against a fake service whose items and member status change between two
 * loads. It covers the fallback of the filter, the badge for shared queues and the news that
 * starts a reload.
 */
import { expect, test, vi } from 'vitest';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { tellQueueChanged } from '../queue-news.ts';
import { QueueDetailState } from './queue-detail-state.ts';

const items = (...types: string[]): JsonObject[] =>
  types.map((reference_type, index) => ({ image_id: index, reference_type }));

test('a filter of which nothing is left shows all, and only partners make a queue a shared one', async () => {
  const service = { items: items('lighting', 'pose', 'video'), status: 'pending' };
  const { app } = await testApp(({ url }) => ({
    json: url.pathname.endsWith('/members')
      ? { ok: true, members: [{ status: service.status }] }
      : { ok: true, queue: { queue_id: 3 }, items: service.items },
  }));
  const state = new QueueDetailState(app, 3);
  await state.load();
  const shown = () => state.shownSections.value.map((section) => [section.type, section.items.length]);
  state.choose('lighting');
  expect(shown()).toEqual([['lighting', 1]]);
  expect(state.isShared.value).toBe(false);

  // A member who is only pending did not count as sharing; an accepted one does.
  Object.assign(service, { items: items('composition', 'pose'), status: 'accepted' });
  // News of another queue's id is ignored; only the next call starts a reload.
  tellQueueChanged(4);
  tellQueueChanged(3);
  await vi.waitFor(() => expect(state.isShared.value).toBe(true));
  // The pose section comes first although the service sent the composition first: sections follow
  // referenceTypes.
  expect([state.filter.value, shown()]).toEqual([
    'all',
    [
      ['pose', 1],
      ['composition', 1],
    ],
  ]);
});
