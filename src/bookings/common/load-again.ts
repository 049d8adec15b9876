import type { ApiError } from '../../net/api-error.ts';

const pauseMs = 5000;

/** Without a network, or while the service fails, the same request may do a little later. */
export const mayPass = (error: ApiError): boolean => error.status === 0 || error.status >= 500;

/** A form that could not load has no button for it: it tries again by itself until it closes. */
export function loadAgainLater(error: ApiError, load: () => void, closed: AbortSignal): void {
  if (!mayPass(error) || closed.aborted) return;
  const timer = setTimeout(load, pauseMs);
  closed.addEventListener('abort', () => clearTimeout(timer), { once: true });
}
