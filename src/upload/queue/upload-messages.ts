import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiError } from '../../net/api-error.ts';
import { failureOf, failureText, gateCode, isGate } from './upload-failures.ts';
import type { UploadQueueItem } from './upload-item.ts';

/** Messages about the uploads, for the upload page to show. */
export class UploadMessages {
  readonly #notice = signal('');
  /** The page shows it once, then clears it. */
  readonly notice: ReadonlySignal<string> = this.#notice;
  readonly #gateError = signal<ApiError | undefined>(undefined);
  /**
   * The last refusal that the user has to settle first, for example by adding a phone number. Each is a new
   * object, so that the page reacts again.
   */
  readonly gateError: ReadonlySignal<ApiError | undefined> = this.#gateError;
  readonly #isElsewhere = signal(false);
  /** Another window has taken the uploads over, until photos are added or unfinished ones looked for here. */
  readonly isElsewhere: ReadonlySignal<boolean> = this.#isElsewhere;

  /** An empty text clears the notice. */
  say(notice: string): void {
    this.#notice.value = notice;
  }

  failItem(item: UploadQueueItem, error: ApiError, restageOnRetry: boolean): void {
    const errorCode = isGate(error) ? gateCode : error.code;
    const mayBePublished = failureOf(errorCode).isDraftGone === true;
    batch(() => {
      item.change({
        stage: 'failed',
        restageOnRetry,
        mayBePublished,
        ...(mayBePublished && { replacedDraftId: undefined }),
        // The service says only that the draft is gone, and asks for the picture again.
        errorMessage: mayBePublished ? failureText(errorCode) : error.message,
        errorCode,
      });
      if (errorCode === gateCode) this.#gateError.value = error;
    });
  }

  /** The service has ended the session: everything waits until the user has signed in again. */
  tellEnd(reason: ApiError | undefined): void {
    if (reason) this.#gateError.value = reason;
  }

  clearGateError(): void {
    this.#gateError.value = undefined;
  }

  tellElsewhere(isElsewhere: boolean): void {
    this.#isElsewhere.value = isElsewhere;
  }

  clear(): void {
    this.#notice.value = '';
    this.#gateError.value = undefined;
    this.#isElsewhere.value = false;
  }
}
