import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { FormState } from '../../state/form-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { tellQueueChanged } from '../queue-news.ts';
import { QueuesApi } from '../queues-api.ts';
import {
  type QueueItem,
  queueListPath,
  queueNameFault,
  type ReferenceQueue,
  type ReferenceType,
} from '../reference-queue.ts';
import {
  mergeQueueEdit,
  type QueueVersion,
  readVersion,
  versionAfter,
  versionBefore,
} from './merge-queue-edit.ts';

/** A picture as it stands in the editor. */
export interface EditedItem extends Pick<QueueItem, 'id' | 'type' | 'thumbUrl' | 'isHidden'> {
  /** The picture's name for screen readers. */
  readonly label: string;
}

type QueueEditorScope = Pick<AppScope, 'api' | 'openRoute'>;

/** The changes of a queue, until "保存" sends them all at once. */
export class QueueEditorState extends FormState {
  readonly queueId: number;
  readonly #app: QueueEditorScope;
  readonly #api: QueuesApi;
  /** The queue's name and pictures when the editor was opened. */
  readonly #name: string;
  readonly #opened: readonly QueueItem[];
  readonly #first: readonly EditedItem[];
  /** Saves whose reply was lost: the service may have them. */
  readonly #unanswered: QueueVersion[] = [];
  readonly name = signal('');
  readonly #items = signal<readonly EditedItem[]>([]);
  readonly items: ReadonlySignal<readonly EditedItem[]> = this.#items;

  constructor(app: QueueEditorScope, queue: ReferenceQueue, items: readonly QueueItem[]) {
    super(app);
    this.#app = app;
    this.#api = new QueuesApi(app.api);
    this.queueId = queue.id;
    this.#name = queue.name;
    this.#opened = items;
    this.#first = items.map(({ id, type, thumbUrl, isHidden }, index) => ({
      id,
      type,
      thumbUrl,
      isHidden,
      label: `第 ${index + 1} 张`,
    }));
    this.name.value = this.#name;
    this.#items.value = this.#first;
  }

  get isUnsaved(): boolean {
    const isMade = JSON.stringify(this.#items.peek()) !== JSON.stringify(this.#first);
    return isMade || this.name.peek().trim() !== this.#name;
  }

  move(from: number, to: number): void {
    const items = this.#items.peek();
    this.#items.value = items.toSpliced(from, 1).toSpliced(to, 0, items[from]!);
  }

  setType(id: string, type: ReferenceType): void {
    this.#items.value = this.#items.peek().map((item) => (item.id === id ? { ...item, type } : item));
  }

  remove(id: string): void {
    this.#items.value = this.#items.peek().filter((item) => item.id !== id);
  }

  /** True when the service has taken the changes. */
  async save(): Promise<boolean> {
    const name = this.name.peek().trim();
    const fault = queueNameFault(name);
    if (fault) {
      this.showError(fault, this.name);
      return false;
    }
    const types = new Map(this.#items.peek().map((item) => [item.id, item.type]));
    return this.run(async () => {
      // No abort signal here: a save goes on when the user leaves the editor.
      const { queue, items } = await this.#api.fetchReferenceQueue(this.queueId).catch(this.#tellDoubt);
      this.session.throwIfOver();
      const now = readVersion(queue.name, items);
      const before = versionBefore(readVersion(this.#name, this.#opened), this.#unanswered, now);
      const change = mergeQueueEdit({ name, types }, before, now);
      this.#unanswered.push(versionAfter(change));
      await this.#api.updateReferenceQueue(this.queueId, change).catch(this.#tellDoubt);
      tellQueueChanged(this.queueId);
      if (this.isShown) showSnackMessage('已保存。');
    });
  }

  /**
   * The change may have been made although its reply was lost, or the queue is gone: its page loads again.
   */
  readonly #tellDoubt = (error: unknown): never => {
    if (error instanceof ApiError && (error.fate === 'unknown' || error.status === 404))
      tellQueueChanged(this.queueId);
    throw error;
  };

  async delete(): Promise<void> {
    const isGone = await this.run(async () => {
      try {
        await this.#api.deleteReferenceQueue(this.queueId);
      } catch (error) {
        // An earlier try whose reply was lost may have deleted it.
        if (!(error instanceof ApiError && error.isGone)) this.#tellDoubt(error);
      }
      if (!this.isShown) tellQueueChanged(this.queueId);
    });
    if (!isGone) return;
    // First leaves the queue's own page, which would otherwise hear of the change and load a queue that is
    // gone.
    this.#app.openRoute(queueListPath, { replace: true });
    tellQueueChanged(this.queueId);
  }
}
