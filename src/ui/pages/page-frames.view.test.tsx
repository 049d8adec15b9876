/*
 * Checks page bodies and loading views in a real browser: column widths, pulling to refresh, the
 * foot bar above a keyboard, the way back to the top, and retries after a failed load. Tests draw
 * with `showView`, then act through a finger, typing, window events or a replaced
 * `visualViewport`, and measure layout or count calls. Dialogs and pushed pages go into the shared
 * `layers`, so tests that open one close it again with `closeAll`.
 */
import type { RefObject } from 'preact';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showConfirmDialog } from '../layers/dialogs.tsx';
import { layers } from '../layers/layer-stack.ts';
import { LayerHost, pushPage } from '../layers/layers.tsx';
import { SheetBody } from '../layers/sheets.tsx';
import { dragFinger, showView } from '../test-view.ts';
import { BackToTopOverlay } from './back-to-top.tsx';
import { buildLoadStateBody, LoadErrorView } from './load-failures.tsx';
import { MiniAppPageBody } from './page-frames.tsx';

/**
 * Gives the element that scrolls, which the drawn body has put into the shared ref. The fixed box
 * limits the height, so that the 3000 px inside overflow it.
 */
function showList(onRefresh?: () => Promise<void>): HTMLElement {
  const scroller: RefObject<HTMLDivElement | null> = { current: null };
  showView(
    <div style={{ position: 'fixed', inset: 0, display: 'flex' }}>
      <BackToTopOverlay scroller={scroller}>
        <MiniAppPageBody onRefresh={onRefresh} scrollerRef={scroller}>
          <div style={{ height: '3000px' }} />
        </MiniAppPageBody>
      </BackToTopOverlay>
    </div>,
  );
  return scroller.current!;
}

// The page loses 32 px in width: 390 − 32 = 358 and 1440 − 32 = 1408. With pictures only the
// content grows wide; the foot keeps its 608 px column.
test.each([
  [390, false, [358, 358]],
  [1440, false, [608, 608]],
  [1440, true, [1408, 608]],
])(
  'in %i px, of pictures: %s, the page and the buttons below it are %j px wide',
  (width, ofPictures, expected) => {
    const place = showView(
      <div style={{ width: `${width}px` }}>
        <MiniAppPageBody ofPictures={ofPictures} bottom={<p>保存</p>}>
          <p>备注</p>
        </MiniAppPageBody>
      </div>,
    );
    expect([...place.querySelectorAll('p')].map((part) => part.clientWidth)).toEqual(expected);
  },
);

test('pulling a list down from its top refreshes it once, until that has ended', async () => {
  // Replaced by the promise's own `done` when a refresh runs, so that the test decides how long
  // the ring turns.
  let finish = () => {};
  const refresh = vi.fn(
    () =>
      new Promise<void>((done) => {
        finish = done;
      }),
  );
  const list = showList(refresh);
  const ring = page.getByRole('progressbar', { name: '正在刷新' });
  // Three drags that must not refresh: 60 px from the top is too short, the second scrolls the
  // list up, and the third starts away from the top.
  await dragFinger([100, 200], [100, 260]);
  await dragFinger([100, 400], [100, 200]);
  expect(list.scrollTop).toBeGreaterThan(100);
  // A pull of 50 px is used up by scrolling from 60 to 10, so it never reaches the top.
  list.scrollTop = 60;
  await dragFinger([100, 200], [100, 250]);
  expect(refresh).not.toHaveBeenCalled();
  list.scrollTop = 0;
  await dragFinger([100, 200], [100, 320]);
  await expect.element(ring).toBeVisible();
  // The first refresh is still pending, and `ScrollArea` follows no pull meanwhile: the count
  // stays at one.
  await dragFinger([100, 200], [100, 320]);
  expect(refresh).toHaveBeenCalledOnce();
  finish();
  await vi.waitFor(() => expect(ring.elements()).toEqual([]));
  await dragFinger([100, 200], [100, 320]);
  expect(refresh).toHaveBeenCalledTimes(2);
});

/** Call it before the page is drawn. What it gives sets the height that a keyboard leaves. */
function followKeyboard() {
  const seen = Object.assign(new EventTarget(), { height: innerHeight, offsetTop: 0, scale: 1 });
  vi.stubGlobal('visualViewport', seen);
  onTestFinished(() => void vi.unstubAllGlobals());
  return (height: number) => {
    // Set before the event, because listeners run during `dispatchEvent` and would otherwise read
    // the old height.
    seen.height = height;
    seen.dispatchEvent(new Event('resize'));
  };
}

test('who types in the bar at the foot can go on where the keyboard leaves little', async () => {
  const resize = followKeyboard();
  showView(
    <LayerHost>
      <MiniAppPageBody bottom={<input aria-label="城市" />}>
        <input aria-label="备注" />
      </MiniAppPageBody>
    </LayerHost>,
  );
  const field = page.getByRole('textbox', { name: '城市' });
  await userEvent.click(field);
  resize(160);
  // Gives the bar time to move into the scroller. Were the input drawn anew on the way, it would
  // lose focus and the typed letter.
  await new Promise((done) => requestAnimationFrame(() => setTimeout(done, 20)));
  await userEvent.keyboard('x');
  await expect.element(field).toHaveValue('x');
  resize(innerHeight);
});

/**
 * With 3000 px on both sides of the field, the bar is far out of sight as soon as it scrolls with
 * the content.
 */
const long = (
  <>
    <div style={{ height: '3000px' }} />
    <input aria-label="备注" />
    <div style={{ height: '3000px' }} />
  </>
);
const save = <button type="button">保存</button>;
test.each([
  ['work page', <MiniAppPageBody bottom={save}>{long}</MiniAppPageBody>],
  ['form', <SheetBody footer={save}>{long}</SheetBody>],
])(
  'where the keyboard leaves little, the bar below a %s scrolls with it, and it stays where it is',
  async (_, body) => {
    const resize = followKeyboard();
    showView(
      <div style={{ position: 'fixed', inset: 0 }}>
        <LayerHost>
          <div style={{ height: '100%', display: 'flex' }}>{body}</div>
        </LayerHost>
      </div>,
    );
    const isSaveInSight = () =>
      page.getByRole('button', { name: '保存' }).element().getBoundingClientRect().bottom <=
      visualViewport!.height;
    const field = page.getByRole('textbox');
    await userEvent.click(field);
    resize(300);
    // Not polled: at 300 px the layout has to follow within the resize event itself.
    expect(isSaveInSight()).toBe(true);
    resize(160);
    await expect.poll(isSaveInSight).toBe(false);
    const scroller = field.element().parentElement!;
    // The scroller has all 160 px, since the bar no longer takes any. To show a field 3000 px down
    // it must be scrolled by about 2840 px or more; a jump to the top would give 0.
    expect(scroller.clientHeight).toBe(160);
    expect(scroller.scrollTop).toBeGreaterThan(2000);
    resize(innerHeight);
    await expect.poll(isSaveInSight).toBe(true);
  },
);

test('the way back to the top opens after 320 px', async () => {
  const list = showList();
  const layer = page.getByTestId('back-to-top').element();
  const scrollTo = async (top: number) => {
    list.scrollTop = top;
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done, 20)));
  };
  // The limit itself does not count: 320 leaves the button inert, 321 opens it.
  await scrollTo(320);
  expect(layer).toHaveAttribute('inert');
  await scrollTo(321);
  await userEvent.click(page.getByRole('button', { name: '回到顶部' }));
  await vi.waitFor(() => expect(list.scrollTop).toBe(0));
  expect(layer).toHaveAttribute('inert');
});

const emptyList = {
  isEmpty: true,
  emptyView: '空',
  content: '作品',
  errorText: undefined,
  loading: false,
  onRetry: () => {},
};
// Each case overrides some fields of `emptyList`. The last two show that items outrank both an
// error and a load in progress.
test.each([
  ['a first load', { loading: true }, '', 'progressbar'],
  ['a failed first load', { errorText: '网络连接失败' }, '加载失败网络连接失败重试', 'button'],
  ['an empty list', {}, '空', undefined],
  ['a failed further page', { errorText: '网络连接失败', isEmpty: false }, '作品', undefined],
  ['a repeated load', { loading: true, isEmpty: false }, '作品', undefined],
])('%s shows what belongs in the place of the list', (_, state, text, role) => {
  const place = showView(buildLoadStateBody({ ...emptyList, ...state }));
  expect(place.textContent).toBe(text);
  if (role) expect(page.getByRole(role).elements()).toHaveLength(1);
});

test.each([
  ['page', (retry: () => void) => <LoadErrorView message="网络连接失败" onRetry={retry} />],
  ['list', (onRetry: () => void) => buildLoadStateBody({ ...emptyList, errorText: '网络连接失败', onRetry })],
])('a %s that failed to load tries again with the network, and when the user comes back', async (_, draw) => {
  const retry = vi.fn();
  // The second view lies in an `inert` element and so counts as covered: neither event may make it
  // retry.
  showView(
    <LayerHost>
      {draw(retry)}
      <div inert>
        <LoadErrorView message="网络连接失败" onRetry={() => expect.fail('Nobody sees this one.')} />
      </div>
    </LayerHost>,
  );
  // Sends the event anew on each attempt, in case the view could not use an earlier one.
  await vi.waitFor(() => {
    dispatchEvent(new Event('online'));
    expect(retry).toHaveBeenCalledOnce();
  });
  void pushPage(() => <p>协议更新</p>);
  await expect.element(page.getByText('协议更新')).toBeVisible();
  // Forgets the retry that the network caused, so that only the return from the page counts.
  retry.mockClear();
  layers.closeAll();
  await vi.waitFor(() => expect(retry).toHaveBeenCalled());
});

test('a network that comes while a dialog lies over the failure is used once the user has answered', async () => {
  const retry = vi.fn();
  showView(
    <LayerHost>
      <LoadErrorView message="网络连接失败" onRetry={retry} />
    </LayerHost>,
  );
  void showConfirmDialog({ message: '退出登录？', confirmLabel: '退出' });
  await expect.element(page.getByText('退出登录？')).toBeVisible();
  // Under the dialog `useRetries` only remembers the network; the change of the top layer then
  // sets off the retry.
  dispatchEvent(new Event('online'));
  expect(retry).not.toHaveBeenCalled();
  layers.closeAll();
  await vi.waitFor(() => expect(retry).toHaveBeenCalledOnce());
});

test('a network that has just come, and does not carry the first request yet, is tried once more', () => {
  // Comes before drawing, so that the timer in `useRetries` runs on the fake clock.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const retry = vi.fn();
  // Sent before the view exists, so its own listener misses it and only the 2000 ms timer can
  // retry.
  dispatchEvent(new Event('online'));
  showView(<LoadErrorView message="网络连接失败" onRetry={retry} />);
  expect(retry).not.toHaveBeenCalled();
  vi.advanceTimersByTime(2000);
  expect(retry).toHaveBeenCalledOnce();
});
