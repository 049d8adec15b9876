import { expect, test, vi } from 'vitest';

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
  arriveAt(1, true);
  expect(wentBack).not.toHaveBeenCalled();
  arriveAt(0, false);
  expect([wentBack.mock.calls.length, spareSteps!.areUsedUp]).toEqual([1, true]);
  vi.unstubAllGlobals();
});
