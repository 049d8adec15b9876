import { ApiError } from '../../net/api-error.ts';

/**
 * Sends what the service does only once. When it refuses, an earlier try may have done it whose answer was
 * lost: `isDone` looks.
 */
export async function doOnce(request: () => Promise<unknown>, isDone: () => Promise<boolean>): Promise<void> {
  try {
    await request();
  } catch (error) {
    if (!(error instanceof ApiError) || error.isOutage || error.isSessionEnded) throw error;
    if (!(await isDone().catch(() => false))) throw error;
  }
}
