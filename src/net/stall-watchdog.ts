/*
 * Sends an upload under a timer that aborts it once progress stops. Each report of bytes taken
 * resets the time that a periodic check compares with a limit, and the limit changes when the
 * whole body is out. The abort reaches the client through the request's signal, and afterwards the
 * state of the two signals decides which error the caller gets.
 */
import type { Clock } from '../platform/dependencies.ts';
import type { HttpRequest } from '../platform/http-client.ts';
import type { ApiClient } from './api-client.ts';
import { ApiError, connectionFailed } from './api-error.ts';
import type { FullReply } from './transport.ts';

const stallLimitMs = 45_000;
const sendLimitMs = 600_000;

export interface WatchedUpload {
  /** Longest wait for the reply after the last byte. */
  readonly replyWindowMs: number;
  readonly onProgress?: (sent: number, total: number) => void;
  readonly signal?: AbortSignal;
}

const uploadStalled = () =>
  new ApiError(0, 'network', '上传长时间没有进展，已中断，请检查网络后重试。', { stalled: true });

/** Sends an upload, and breaks it off when no bytes move or no reply comes. */
export async function sendWithStallWatchdog(
  client: ApiClient,
  request: HttpRequest & { readonly body: Blob },
  { replyWindowMs, onProgress, signal }: WatchedUpload,
): Promise<FullReply> {
  const total = request.body.size;
  const watchdog = new UploadStallWatchdog(client.clock, replyWindowMs);
  const onBytesTaken = (taken: number) => {
    watchdog.noteProgress(taken >= total);
    // Stays one byte short until the reply is in: of 1000 bytes, at most 999 are reported.
    onProgress?.(Math.min(taken, total - 1), total);
  };
  try {
    const signals = signal ? AbortSignal.any([signal, watchdog.signal]) : watchdog.signal;
    return await client.send({ ...request, signal: signals, onBytesTaken, isUpload: true }, sendLimitMs);
  } catch (error) {
    // Comes first because the watchdog's abort also surfaces as a failed request, which would hide
    // the stall.
    if (watchdog.signal.aborted) throw uploadStalled();
    if (signal?.aborted || error instanceof ApiError) throw error;
    throw connectionFailed();
  } finally {
    watchdog.stop();
  }
}

/** Looks every two seconds whether the upload still moves. */
class UploadStallWatchdog {
  readonly #clock: Clock;
  readonly #replyWindowMs: number;
  readonly #tripped = new AbortController();
  readonly #timer: ReturnType<typeof setInterval>;
  readonly #periodMs: number;
  #lastProgressAt: number;
  #lastCheck: number;
  #isBodyDone = false;
  /**
   * The progress time for which a freeze was already forgiven. A second freeze without new bytes
   * in between gets no further check.
   */
  #spared: number | undefined;

  constructor(clock: Clock, replyWindowMs: number) {
    this.#clock = clock;
    this.#replyWindowMs = replyWindowMs;
    this.#lastProgressAt = clock.elapsed();
    this.#lastCheck = this.#lastProgressAt;
    // A quarter of the shorter limit, kept within 20 to 2000 ms: a reply window of 400 gives 100,
    // one of 60000 gives 2000.
    this.#periodMs = Math.min(Math.max(Math.min(replyWindowMs, stallLimitMs) / 4, 20), 2000);
    this.#timer = setInterval(() => this.#check(), this.#periodMs);
  }

  get signal(): AbortSignal {
    return this.#tripped.signal;
  }

  noteProgress(isBodyDone: boolean): void {
    this.#lastProgressAt = this.#clock.elapsed();
    this.#isBodyDone = isBodyDone;
  }

  #check(): void {
    const now = this.#clock.elapsed();
    // At a period of 2000 ms, a gap of more than 10 seconds between checks counts as a freeze.
    const wasFrozen = now - this.#lastCheck > this.#periodMs * 5;
    this.#lastCheck = now;
    // After a spell in which the phone froze the app, the upload gets one more check to move.
    if (wasFrozen && this.#spared !== this.#lastProgressAt) {
      this.#spared = this.#lastProgressAt;
      return;
    }
    if (now - this.#lastProgressAt < (this.#isBodyDone ? this.#replyWindowMs : stallLimitMs)) return;
    this.#tripped.abort();
    this.stop();
  }

  stop(): void {
    clearInterval(this.#timer);
  }
}
