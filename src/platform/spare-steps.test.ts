/*
 * Drives the spare history entries through stubbed globals and events that the test sends itself.
 * The module reads its globals while it loads, so each test stubs them first and imports it
 * afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => {
  vi.unstubAllGlobals();
  // Without this the next import would return the module already loaded, with its decision made
  // for the earlier globals.
  vi.resetModules();
});

test('a page that comes back from the page cache at an earlier step closes nothing until the user goes back', async () => {
  const window = new EventTarget();
  const setState = (state: unknown) => void Object.assign(history, { state });
  const history = { state: null as unknown, pushState: setState, replaceState: setState };
  vi.stubGlobal('window', window);
  vi.stubGlobal('history', history);
  vi.stubGlobal('navigator', { userActivation: { isActive: true } });
  const { spareSteps } = await import('./spare-steps.ts');
  const wentBack = vi.fn();
  spareSteps!.onBack(wentBack);
  const arriveAt = (spareStep: number, restored: boolean) => {
    history.state = { spareStep };
    if (restored) window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }));
    window.dispatchEvent(Object.assign(new Event('popstate'), { state: history.state }));
  };
  for (let tap = 0; tap < 3; tap++) window.dispatchEvent(new Event('click'));
  // Three taps led to entry 3. `pageshow` notes 1 first, so the `popstate` after it counts 1 - 1 =
  // 0 steps and the listener stays silent.
  arriveAt(1, true);
  expect(wentBack).not.toHaveBeenCalled();
  arriveAt(0, false);
  expect([wentBack.mock.calls.length, spareSteps!.areUsedUp]).toEqual([1, true]);
});

test.each([
  ['Linux; Android 14', true, false],
  ['Linux; Android 14', false, true],
  ['Windows NT 10.0', true, true],
])('%s, with a close watcher: %s, needs spare steps: %s', async (system, hasWatcher, expected) => {
  const window = Object.assign(new EventTarget(), hasWatcher && { CloseWatcher: Event });
  vi.stubGlobal('window', window);
  vi.stubGlobal('history', { replaceState: () => {} });
  vi.stubGlobal('navigator', { userAgent: `Mozilla/5.0 (${system})` });
  const { spareSteps } = await import('./spare-steps.ts');
  expect(spareSteps !== undefined).toBe(expected);
});
