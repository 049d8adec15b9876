import { queueAdditions } from '../artwork/queue-additions.ts';
import { News } from '../state/news.ts';

const news = new News<number>();

/**
 * Tells the screens behind that the service has taken a change of this queue: its name, pictures, people or
 * place among the others, or that it is gone. A screen that needs no reload itself hands itself over as `by`.
 */
export const tellQueueChanged = (queueId: number, by?: object): void => news.tell(queueId, by);

/**
 * Hears of each changed queue until the returned undo is called. Changes told with `owner` as their `by` are
 * left out.
 */
export function onQueueChanged(listener: (queueId: number) => void, owner?: object): () => void {
  const undo = [news.listen(listener, owner), queueAdditions.listen(listener)];
  return () => {
    for (const stop of undo) stop();
  };
}
