import type { AppScope } from '../../app-scope.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { UploadApi } from '../upload-api.ts';
import { UploadQueue } from './upload-queue.ts';

const queues = new WeakMap<ApiClient, UploadQueue>();

/** The one queue of the app. It lives on while its page is closed. */
export function uploadQueueOf(app: Pick<AppScope, 'api' | 'deps' | 'session'>): UploadQueue {
  const known = queues.get(app.api);
  if (known) return known;
  const queue = new UploadQueue(new UploadApi(app.api), app.deps.random);
  queues.set(app.api, queue);
  let session = app.session.peek();
  app.session.subscribe((now) => {
    if (now !== session) queue.resetAll();
    session = now;
  });
  return queue;
}
