/*
 * Runs the carousel in a browser with three sets and tells from the opened paths which picture was
 * shown. Swipes run in real time, the turning by itself on a faked clock.
 */
import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { type AppScope, AppScopeContext } from '../../app-scope.ts';
import { Work } from '../../artwork/work.ts';
import { ScreenContext } from '../../ui/layers/layers.tsx';
import { dragFinger, showView } from '../../ui/test-view.ts';
import { HighlightCarousel } from './highlight-carousel.tsx';
import type { HighlightsState } from './highlights-state.ts';

test('a swipe turns the pictures, a tap follows the shown one, and behind another screen they rest', async () => {
  const opened: string[] = [];
  // `openRoute` is enough, as each set has a link and no list of works gets opened.
  const app = { openRoute: (path: string) => void opened.push(path) } as unknown as AppScope;
  const sets = signal(
    ['a', 'b', 'c'].map((id) => ({
      cover: new Work(id),
      label: '近期热搜' as const,
      link: `/search?tag=${id}`,
    })),
  );
  const isInFront = signal(true);
  const Screen = () => (
    <ScreenContext.Provider value={{ isInFront: isInFront.value }}>
      <HighlightCarousel state={{ sets } as unknown as HighlightsState} />
    </ScreenContext.Provider>
  );
  showView(
    <AppScopeContext.Provider value={app}>
      <Screen />
    </AppScopeContext.Provider>,
  );
  const open = page.getByRole('button');
  // Left goes from `a` to `b`; the two swipes to the right go back to `a` and round to `c`.
  await dragFinger([300, 100], [100, 100]);
  await open.click();
  await dragFinger([100, 100], [300, 100]);
  await dragFinger([100, 100], [300, 100]);
  await open.click();
  expect(opened).toEqual(['/search?tag=b', '/search?tag=c']);

  // Animation frames stay real, since `wait` needs them to let the view redraw before and after
  // the clock moves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const wait = async (ms: number) => {
    await new Promise(requestAnimationFrame);
    vi.advanceTimersByTime(ms);
    await new Promise(requestAnimationFrame);
    (open.element() as HTMLElement).click();
    return opened.at(-1);
  };
  isInFront.value = false;
  // Five turns of 6000 ms would have led from `c` to `b`, so staying at `c` shows that it rested.
  expect(await wait(30_000)).toBe('/search?tag=c');
  isInFront.value = true;
  // 8000 ms hold one turn, from `c` round to `a`.
  expect(await wait(8000)).toBe('/search?tag=a');
  vi.useRealTimers();
});
