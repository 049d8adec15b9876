/*
 * Leads the user through a similarity check as one sequential async flow, and publishes each stage
 * through a single view signal. The run checks the queued drafts in slices, drops mirrored and
 * outdated matches, asks about the rest one by one and closes with a summary. A question puts
 * choices into the view, and the flow waits until one of them resolves its promise. Drafts may
 * leave the batch during any wait, so the queue is consulted again at each stage.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { Clock } from '../../platform/dependencies.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { SimilarityApi, SimilarityMatch, SimilarityStatus } from './similarity-api.ts';

interface Choice {
  readonly label: string;
  readonly choose: () => void;
}

interface Pane {
  readonly label: string;
  readonly picture: Promise<Blob | undefined>;
}

/**
 * A busy view has no choices and a question isn't busy, so the presence of choices tells that the
 * flow is waiting for the user.
 */
export interface SimilarityView {
  readonly title: string;
  readonly message: string;
  readonly isBusy?: boolean;
  /** From 0 to 1, where that is known. */
  readonly share?: number | undefined;
  readonly panes?: readonly Pane[];
  readonly choices?: readonly Choice[];
}

/** The batch that the pictures are in. A draft may leave it at any time. */
export interface CheckedBatch {
  readonly draftIds: readonly string[];
  isQueued(draftId: string): boolean;
  removeFromQueue(draftId: string): void;
  localPicture(draftId: string): Blob | undefined;
  /** How many pictures are checked at once, and the seconds between two status requests. */
  readonly largest: number;
  readonly pollSeconds: number;
}

/**
 * How long the count of finished pictures may stand still before a check is given up.
 */
const mostIdleMs = 60_000;
const preparing: SimilarityView = { title: '正在检查相似图片', message: '正在准备检查…', isBusy: true };

/** Finds pictures that were uploaded before, and asks about each whether it stays. */
export class SimilarityCheck extends ScreenState {
  readonly #api: SimilarityApi;
  readonly #clock: Clock;
  readonly #batch: CheckedBatch;
  readonly #onDone: () => void;
  readonly #view = signal(preparing);
  readonly view: ReadonlySignal<SimilarityView> = this.#view;
  /**
   * Set when the user goes on after a partial or failed check. It changes only the title of the
   * summary.
   */
  #isPartial = false;

  constructor(api: SimilarityApi, clock: Clock, batch: CheckedBatch, onDone: () => void) {
    super();
    this.#api = api;
    this.#clock = clock;
    this.#batch = batch;
    this.#onDone = onDone;
  }

  /**
   * While the screen is shown, onDone is called even if an unexpected error is thrown on to the
   * caller. Once it is no longer shown, errors are dropped and onDone isn't called.
   */
  async load(): Promise<void> {
    try {
      await this.#run();
    } catch (error) {
      if (this.isShown) throw error;
    } finally {
      if (this.isShown) this.#onDone();
    }
  }

  #queued(ids: readonly string[]): readonly string[] {
    return ids.filter((id) => this.#batch.isQueued(id));
  }

  async #run(): Promise<void> {
    const ids = this.#queued(this.#batch.draftIds);
    const matches: SimilarityMatch[] = [];
    // At least 1, since a step of zero would keep the loop below from ending. With a size of 2,
    // three ids go as two and one.
    const size = Math.max(1, this.#batch.largest);
    for (let first = 0; first < ids.length; first += size)
      matches.push(...(await this.#matchesOf(ids.slice(first, first + size))));
    // Mirrored pairs are looked for across all slices together. Outdated matches go before the
    // questions start, so they don't count in the total shown.
    await this.#confirm(pairsOnce(matches).filter((match) => this.#isOpen(match)));
    // Counted again, as the answers may have removed some.
    const count = this.#queued(ids).length;
    await this.#ask(
      {
        title: this.#isPartial ? '图片载入完成' : '上传成功',
        message:
          count > 0 ? `${count} 张图片已载入队列，请继续选择 Tag 并完成入库。` : '本次图片已全部移出队列。',
      },
      ['开始选择 Tag'],
    );
  }

  /** Whether both pictures are still there. */
  #isOpen({ draftId, kind, matchDraftId }: SimilarityMatch): boolean {
    // Called without its object, so an implementation of isQueued can't rely on this. A match
    // outside the drafts has no second picture that could leave the queue.
    const { isQueued } = this.#batch;
    return isQueued(draftId) && (kind !== 'draft' || isQueued(matchDraftId));
  }

  /** Repeats the check until it succeeds, or the user goes on without it. */
  async #matchesOf(all: readonly string[]): Promise<readonly SimilarityMatch[]> {
    for (;;) {
      // Filtered for each attempt, because drafts may have left while the last question stood.
      const ids = this.#queued(all);
      if (ids.length === 0) return [];
      let matches: readonly SimilarityMatch[] = [];
      let wantsAnother: boolean;
      try {
        const status = await this.#check(ids);
        if (!status.isPartial) return status.matches;
        matches = status.matches;
        wantsAnother = await this.#ask(
          {
            title: '部分图片未完成检查',
            message: '已载入的图片会保留。可以重新检查，或先确认已找到的相似图片。',
          },
          ['重新检查', '继续'],
        );
      } catch (error) {
        // Only an ApiError becomes a question. Anything else, such as the error thrown for a
        // closed screen, ends the run.
        if (!(error instanceof ApiError)) throw error;
        const { message } = error;
        wantsAnother = await this.#ask({ title: '相似图片检查未完成', message }, [
          '重新检查',
          '暂不检查，继续',
        ]);
      }
      if (wantsAnother) continue;
      // After a partial check, matches holds what was found; after a failed one it is still empty.
      this.#isPartial = true;
      return matches;
    }
  }

  async #check(ids: readonly string[]): Promise<SimilarityStatus> {
    // Also takes the choices of an answered question out of the view.
    this.#view.value = preparing;
    const token = await this.#api.startCheck(ids, this.closed);
    let lastDone = 0;
    let movedAt = this.#clock.elapsed();
    for (;;) {
      // Waits at least a second before each status request, the first included, even if the batch
      // gives 0.
      await new Promise((resolve) => setTimeout(resolve, Math.max(1, this.#batch.pollSeconds) * 1000));
      // The pause doesn't listen to the signal, so a close during it is noticed here, before
      // another request goes out.
      this.closed.throwIfAborted();
      const status = await this.#api.fetchStatus(token, this.closed);
      const { done, state, total } = status;
      // Left undefined for a total of 0, which would give no usable number. With 3 of 4 done it is
      // 0.75.
      const share = total >= 1 ? done / total : undefined;
      this.#view.value = { ...preparing, message: `检查进度 ${done} / ${total}`, share };
      if (state === 'complete') return status;
      // Thrown as an ApiError so that the caller offers to repeat the check.
      if (state !== 'running') throw new ApiError(500, 'similarity_failed', status.message || '检查失败');
      // Each change of the count restarts the idle time, so a slow check may take longer than a
      // minute in all.
      if (done !== lastDone) [lastDone, movedAt] = [done, this.#clock.elapsed()];
      // Give up on a check that makes no progress.
      if (this.#clock.elapsed() - movedAt >= mostIdleMs)
        throw new ApiError(504, 'similarity_idle', '检查一直没有进展，可以稍后再试。');
    }
  }

  async #confirm(matches: readonly SimilarityMatch[]): Promise<void> {
    for (const [index, match] of matches.entries()) {
      const { draftId, kind, link, matchLink } = match;
      // The user's last answer may have removed one of the two pictures.
      if (!this.#isOpen(match)) continue;
      // The device's own copy saves a request. The other picture of the match is fetched in any
      // case.
      const local = this.#batch.localPicture(draftId);
      const fetch = (image: string) => this.#api.fetchImage(image, this.closed);
      const stays = await this.#ask(
        {
          title: '相似图片确认',
          message: `${index + 1} / ${matches.length}`,
          panes: [
            { label: kind === 'library' ? '图库图片' : '队列中已有图片', picture: fetch(matchLink) },
            { label: '本次待上传图片', picture: local ? Promise.resolve(local) : fetch(link) },
          ],
        },
        ['保留上传', '移出队列'],
      );
      if (stays) continue;
      this.#batch.removeFromQueue(draftId);
      // removeFromQueue returns nothing, so whether the picture really left is read from the
      // queue.
      if (this.#batch.isQueued(draftId)) showSnackMessage('这张图片正在上传，无法移出。');
    }
  }

  /** True when the user chooses the first answer. */
  #ask(question: SimilarityView, labels: readonly string[]): Promise<boolean> {
    // On a closed screen nobody could answer, and the flow would wait forever.
    this.closed.throwIfAborted();
    return new Promise((resolve) => {
      // A promise settles once, so a second tap on the same question has no effect.
      const choices = labels.map((label, place) => ({ label, choose: () => resolve(place === 0) }));
      this.#view.value = { ...question, choices };
    });
  }
}

/** Two similar drafts are reported twice, once for each: ask only once. */
const pairsOnce = (matches: readonly SimilarityMatch[]) =>
  matches.filter(
    ({ draftId, matchDraftId }, index) =>
      !matches
        .slice(0, index)
        .some((other) => other.draftId === matchDraftId && other.matchDraftId === draftId),
  );
