import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { UploadQueueItem } from '../queue/upload-item.ts';
import type { UploadQueue } from '../queue/upload-queue.ts';
import { unreadableFile } from '../queue/upload-session.ts';
import { confirmAiCost, type PayingApp } from './confirm-ai-cost.tsx';

const question =
  '动作识别结果受到姿势和景别 Tag 影响，请确保当前 Tag 选择正确。当前图片还没有动作分析，是否现在进行？确定后会生成并绑定到这张图片。';

/** Pictures whose analysis got no reply: it may have been charged. */
const unclear = new WeakSet<UploadQueueItem>();

/**
 * Has an AI describe the pose in a picture, for credits. It goes on when the upload page closes, so that a
 * paid result isn't lost, and a second analysis can't start meanwhile.
 */
export class PoseAnalysis {
  readonly #queue: UploadQueue;
  /** Set from the first tap on, before the user has confirmed anything. */
  readonly #item = signal<UploadQueueItem | undefined>(undefined);
  readonly isRunning = computed(() => this.#item.value !== undefined);
  readonly #statusText = signal('');
  readonly statusText: ReadonlySignal<string> = this.#statusText;

  constructor(queue: UploadQueue) {
    this.#queue = queue;
  }

  /** Such a picture can't be edited: the result is about the picture that was sent. */
  isAbout(item: UploadQueueItem): boolean {
    return this.#item.value === item;
  }

  /** `closed` aborts with the upload page, whose questions can't be answered then. */
  async run(app: PayingApp, item: UploadQueueItem, task: string, closed: AbortSignal): Promise<void> {
    if (this.#item.peek()) return;
    this.#item.value = item;
    try {
      if ((await this.#isWanted(app, item, task, closed)) && this.#queue.batch.holds(item))
        await this.#analyse(app, item, closed);
    } finally {
      this.#item.value = undefined;
    }
  }

  async #isWanted(app: PayingApp, item: UploadQueueItem, task: string, closed: AbortSignal) {
    const doubt = unclear.has(item) ? '上一次的结果没有收到，可能已经计费。' : '';
    const isMeant = await showConfirmDialog({
      title: '动作分析',
      message: doubt + question,
      confirmLabel: '确定',
      confirmTestId: 'upload-pose-confirm',
    });
    return isMeant && !closed.aborted && (await confirmAiCost(app, task, closed));
  }

  async #analyse(app: PayingApp, item: UploadQueueItem, closed: AbortSignal): Promise<void> {
    const file = await this.#queue.readFile(item).catch((error: unknown) => {
      const text = error instanceof ApiError ? error.message : unreadableFile().message;
      if (!closed.aborted) showSnackMessage(text);
    });
    if (!file) return;
    this.#statusText.value = 'AI 正在分析动作…';
    try {
      await this.#queue.analyzePose(item, file);
      unclear.delete(item);
      this.#statusText.value = '动作分析完成';
    } catch (error) {
      // Somebody else may have signed in since.
      if (!this.#queue.batch.holds(item)) {
        this.#statusText.value = '';
        return;
      }
      const failure = error instanceof ApiError ? error : undefined;
      if (failure?.fate === 'unknown') unclear.add(item);
      this.#statusText.value = failure?.message || '动作分析失败';
      if (failure && !closed.aborted) await app.handleApiErrorWithRecovery(failure, { returnTo: '/upload' });
    }
  }
}

const analyses = new WeakMap<UploadQueue, PoseAnalysis>();

/** The analysis that is still running for this queue, or a new one. */
export function poseAnalysisOf(queue: UploadQueue): PoseAnalysis {
  const known = analyses.get(queue);
  if (known?.isRunning.peek()) return known;
  const analysis = new PoseAnalysis(queue);
  analyses.set(queue, analysis);
  return analysis;
}
