/*
 * Gives each API client one upload queue, built at the first call and wired to the app around it.
 * A session change empties the queue and its batch setup, and whether it has active items is
 * passed on to the app's unfinished work. Later calls return the same queue and don't subscribe
 * again.
 */
import type { AppScope } from '../../app-scope.ts';
import { ArtworkApi } from '../../artwork/artwork-api.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { draftOwner } from '../../state/draft-store.ts';
import { onChange } from '../../state/on-change.ts';
import { makePreview } from '../pictures/previews.ts';
import { UploadApi } from '../upload-api.ts';
import { UploadQueue } from './upload-queue.ts';

const updateBreaksOff = '现在更新会中断上传。更新后打开上传页，可以接着传没有完成的作品。';

const queues = new WeakMap<ApiClient, UploadQueue>();

type UploadingApp = Pick<AppScope, 'account' | 'api' | 'deps' | 'session'>;

/** The account whose uploads the journal keeps. Fails when somebody else has signed in in another window. */
async function ownerOf({ account, deps }: UploadingApp): Promise<string> {
  const owner = await draftOwner(deps.secureStorage);
  const { uid } = account.peek() ?? {};
  // Without a `uid` the stored owner alone decides. The journal catches this error when it opens,
  // and the queue then works without one.
  if (uid !== undefined && String(uid) !== owner)
    throw new Error('This phone keeps the drafts of somebody else.');
  return owner;
}

/** The one queue of the app. It lives on while its page is closed. */
export function uploadQueueOf(app: UploadingApp): UploadQueue {
  const known = queues.get(app.api);
  if (known) return known;
  const { deps, session } = app;
  const queue = new UploadQueue(new UploadApi(app.api, deps.random), {
    phone: deps,
    tokens: app.api.tokens,
    account: () => ownerOf(app),
    artworks: new ArtworkApi(app.api),
    makePreview,
  });
  queues.set(app.api, queue);
  onChange(session, () => {
    queue.resetAll();
    queue.batch.forgetSetup();
  });
  // `subscribe` also calls back at once, so both settings match the queue from the start. An empty
  // text goes with no active items.
  queue.batch.hasActiveItems.subscribe((isActive) => {
    deps.unfinishedWork.keepAwake(queue, isActive);
    deps.unfinishedWork.askBeforeLeaving(queue, isActive ? updateBreaksOff : '');
  });
  return queue;
}
