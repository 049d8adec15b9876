/*
 * Shows the user's queues in a bottom sheet and passes a tap on one of them to the sheet's state,
 * which sends the request, closes the sheet and tells the result. The list has four faces:
 * failure, loading, empty and filled. The components keep nothing themselves; they read the
 * state's signals and so follow a reload or a running request.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { Pressable, TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { SheetTitle, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import type { QueueChoice } from '../artwork-api.ts';
import css from './add-to-queue-sheet.module.css';
import { type AddToQueueOptions, AddToQueueSheetState } from './add-to-queue-state.ts';

/** Lets the user choose the queue that a work is to join. */
export const showAddToQueueSheet = (props: Omit<AddToQueueOptions, 'onClose'>) =>
  showStyledBottomSheet((close) => <AddToQueueSheet {...props} onClose={() => close()} />, {
    testId: 'queue-sheet',
  });

export function AddToQueueSheet(props: AddToQueueOptions) {
  const app = useAppScope();
  // Loads again when the user comes back from "管理例图队列", where new queues are made.
  const state = useFollowingState(() => new AddToQueueSheetState(app, props));
  return (
    <>
      <SheetTitle text="加入例图队列" />
      <QueueList state={state} />
      <div class={css.foot}>
        <TextLinkButton
          label="管理例图队列"
          weight={800}
          testId="queue-manage"
          onTap={() => app.openRoute('/mini-apps/reference-queues', { over: true })}
        />
      </div>
    </>
  );
}

function QueueList({ state }: { state: AddToQueueSheetState }) {
  const error = state.loadError.value;
  const queues = state.reply.value;
  // Queues that are there win over an error, so a reload that fails does not take a usable list
  // away. The order matters: without the error check first, a failed first load would look like
  // endless loading.
  if (!queues && error) return <LoadErrorView message={error} onRetry={() => void state.load()} />;
  if (!queues) return <p class={css.note}>正在读取队列……</p>;
  // An empty array is truthy, so it passes both checks above and means a reply without queues.
  if (queues.length === 0) return <p class={css.note}>还没有例图队列</p>;
  return (
    <div class={css.list}>
      {queues.map((queue) => (
        <QueueRow
          key={queue.queueId}
          queue={queue}
          isAdding={state.addingTo.value === queue}
          onTap={() => void state.addToQueue(queue)}
        />
      ))}
    </div>
  );
}

/**
 * `isAdding` holds for the row whose queue object is the very one the state is sending to. A count
 * that the service left out is `undefined` and draws nothing.
 */
function QueueRow({ queue, isAdding, onTap }: { queue: QueueChoice; isAdding: boolean; onTap: () => void }) {
  return (
    <Pressable class={css.row!} testId={`queue-${queue.queueId}`} onTap={onTap}>
      <span class={css.name}>{queue.name}</span>
      <span class={css.count}>{isAdding ? '加入中…' : queue.itemCount}</span>
    </Pressable>
  );
}
