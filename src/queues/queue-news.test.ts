import { expect, onTestFinished, test } from 'vitest';
import { AddToQueueSheetState } from '../artwork/detail/add-to-queue-state.ts';
import { testApp } from '../test-app.ts';
import { onQueueChanged, tellQueueChanged } from './queue-news.ts';

test('a work that its own page puts into a queue is news, unless it was there already', async () => {
  const service = { added: 1 };
  const { app } = await testApp(() => ({ json: { ok: true, ...service } }));
  const heard: number[] = [];
  onTestFinished(onQueueChanged((id) => void heard.push(id)));
  const sheet = new AddToQueueSheetState(app, { imageId: '7', onClose: () => {}, onError: () => {} });
  await sheet.addToQueue({ queueId: '3', name: '', itemCount: 0 });
  service.added = 0;
  await sheet.addToQueue({ queueId: '4', name: '', itemCount: 0 });
  tellQueueChanged(5);
  expect(heard).toEqual([3, 5]);
});
