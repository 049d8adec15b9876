import type { ApiError } from '../../net/api-error.ts';

const pauseMs = 5000;

/** A form that could not load has no button for it: it tries again by itself until it closes. */
export function loadAgainLater(error: ApiError, load: () => void, closed: AbortSignal): void {
  if (!error.mayPass || closed.aborted) return;
  const timer = setTimeout(load, pauseMs);
  closed.addEventListener('abort', () => clearTimeout(timer), { once: true });
}
