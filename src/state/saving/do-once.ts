import { ApiError } from '../../net/api-error.ts';

/**
 * For what the service does only once: a new password, a code, an appeal. When the reply to a try is lost,
 * the next one may be refused because the first has done it. Only then `findAnswer` asks the service; it
 * gives what the lost reply would have said, or nothing when nothing was done.
 */
export class DoOnce<Answer> {
  #lost: string | undefined;

  /** `what` names the thing to be done: a lost reply matters only to a retry of the same thing. */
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
        // Where `findAnswer` itself could not reach the service, the next try asks again.
        if (!(failure instanceof ApiError && failure.mayPass)) this.#lost = undefined;
        throw error;
      });
      this.#lost = undefined;
      if (answer === undefined) throw error;
      return answer;
    }
  }
}
