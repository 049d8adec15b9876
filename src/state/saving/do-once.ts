import { ApiError } from '../../net/api-error.ts';

/**
 * For requests that the service carries out only once: a new password, a code, an appeal. When a reply is lost, the
 * retry may be refused because the first request has succeeded. Only then `findAnswer` runs: it gives what the lost
 * reply would have said, or `undefined` when nothing was done.
 */
export class DoOnce<Answer> {
  #lost: string | undefined;

  /** `what` identifies what is to be done: a lost reply says nothing about a request for something else. */
  async send(
    request: () => Promise<Answer>,
    findAnswer: () => Promise<Answer | undefined>,
    what = '',
  ): Promise<Answer> {
    const wasLost = this.#lost === what;
    try {
      const answer = await request();
      this.#lost = undefined;
      return answer;
    } catch (error) {
      if (!(error instanceof ApiError) || error.fate === 'ended') throw error;
      const isLost = error.fate === 'unknown';
      if (isLost) this.#lost = what;
      if (isLost || !wasLost) throw error;
      const answer = await findAnswer().catch((failure: unknown) => {
        // When `findAnswer` could not reach the service, nothing is known yet: the next try runs it again.
        if (!(failure instanceof ApiError && failure.mayPass)) this.#lost = undefined;
        throw error;
      });
      this.#lost = undefined;
      if (answer === undefined) throw error;
      return answer;
    }
  }
}
