import type { AppScope } from '../../app-scope.ts';
import { ArtworkApi } from '../../artwork/artwork-api.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { draftOwner } from '../../state/draft-store.ts';
import { makePreview } from '../pictures/previews.ts';
import { UploadApi } from '../upload-api.ts';
import { UploadQueue } from './upload-queue.ts';

const queues = new WeakMap<ApiClient, UploadQueue>();

/** The one queue of the app. It lives on while its page is closed. */
export function uploadQueueOf(app: Pick<AppScope, 'api' | 'deps' | 'session'>): UploadQueue {
  const known = queues.get(app.api);
  if (known) return known;
  const { deps, session } = app;
  const queue = new UploadQueue(new UploadApi(app.api, deps.random), {
    phone: deps,
    tokens: app.api.tokens,
    account: () => draftOwner(deps.secureStorage),
    artworks: new ArtworkApi(app.api),
    makePreview,
  });
  queues.set(app.api, queue);
  let current = session.peek();
  session.subscribe((now) => {
    if (now !== current) queue.resetAll();
    current = now;
  });
  queue.hasActiveItems.subscribe((isActive) => {
    deps.unfinishedWork.keepAwake(isActive);
    deps.unfinishedWork.askBeforeLeaving(isActive);
  });
  return queue;
}
