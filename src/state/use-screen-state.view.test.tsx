/*
 * Checks when `useScreenState` closes its state and when it asks before typed words are lost. The
 * states are made by hand or from small subclasses, and pages are pushed on the real layer stack.
 * The tests share that stack, so those that push a page or open a question wait until it is empty
 * before they end.
 */
import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { layers } from '../ui/layers/layer-stack.ts';
import { LayerHost, pushPage, ScreenBackContext, ScreenContext, useBack } from '../ui/layers/layers.tsx';
import { FeaturePage } from '../ui/pages/page-frames.tsx';
import { showView } from '../ui/test-view.ts';
import { ScreenState } from './screen-state.ts';
import { useScreenState } from './use-screen-state.ts';

test('the state of a view that goes before its first frame is closed too', async () => {
  const isThere = signal(true);
  const state = new ScreenState();
  function Screen() {
    useScreenState(() => state);
    return null;
  }
  const Place = () => (isThere.value ? <Screen /> : null);
  showView(<Place />);
  // Nothing is awaited after `showView`, so the view goes before an effect that waits for the next
  // frame could have set up its cleanup.
  isThere.value = false;
  await expect.poll(() => state.isShown).toBe(false);
});

test('a page that closes counts as left while it is still drawn', async () => {
  const state = new ScreenState();
  function Screen() {
    useScreenState(() => state);
    return <p>卡片</p>;
  }
  showView(<LayerHost>.</LayerHost>);
  void pushPage(() => <Screen />);
  await expect.element(page.getByText('卡片')).toBeVisible();
  // Listens before going back, so that the closing can't be missed.
  const left = new Promise((resolve) => state.closed.addEventListener('abort', resolve));
  layers.back();
  await left;
  // The layer is still in the stack, marked as leaving, when the state has already closed.
  expect(layers.layers.map(({ leaving }) => leaving)).toEqual([true]);
  await vi.waitUntil(() => layers.layers.length === 0);
});

class Form extends ScreenState {
  /**
   * Always unsaved, so a test needs no typing to be asked.
   */
  override get isUnsaved() {
    return true;
  }
}

/** A page whose form is only a part of it. */
class Page extends ScreenState {
  /**
   * `Page` itself reports nothing unsaved; the question comes up only if the state also looks at
   * what it includes.
   */
  readonly form = this.include(new Form());
}

test.each([
  ['back', () => void layers.back()],
  ['the arrow', () => page.getByTestId('feature-back').click()],
])('%s asks once before a page closes over typed words', async (_, leave) => {
  function Editor({ close }: { close: () => void }) {
    useScreenState(() => new Page());
    return (
      <FeaturePage title="收支" onBack={close}>
        .
      </FeaturePage>
    );
  }
  showView(<LayerHost>.</LayerHost>);
  // The promise of `pushPage` resolves when the page has closed, so this spy tells staying from
  // leaving.
  const closed = vi.fn();
  void pushPage((close) => <Editor close={close} />).then(closed);
  await expect.element(page.getByText('收支')).toBeVisible();
  await leave();
  await page.getByRole('button', { name: '继续填写' }).click();
  // The question is a layer too: one layer left means that it is gone and the page still there.
  await vi.waitUntil(() => layers.layers.length === 1);
  expect(closed).not.toHaveBeenCalled();
  await leave();
  await page.getByTestId('drop-input').click();
  await vi.waitUntil(() => layers.layers.length === 0);
  expect(closed).toHaveBeenCalledOnce();
});

test('on a screen what is open closes first, then back asks, and goes on once it may', async () => {
  const handlers: (() => boolean)[] = [];
  const unsavedWork: (() => boolean)[] = [];
  const left = vi.fn();
  // Plays the screen's back: the handler added last is tried first, the first that returns true
  // uses up the step, and `left` runs only if none does.
  const back = () => void (handlers.toReversed().some((handler) => handler()) || left());
  const isOpen = signal(true);
  function Drawer() {
    useBack(() => {
      // Returns true only if there was something to close, so the next back passes on to the other
      // handlers.
      const wasOpen = isOpen.value;
      isOpen.value = false;
      return wasOpen;
    });
    return null;
  }
  function Screen() {
    useScreenState(() => new Page());
    return <Drawer />;
  }
  showView(
    <LayerHost>
      <ScreenBackContext.Provider value={handlers}>
        <ScreenContext.Provider value={{ isInFront: true, unsavedWork, back }}>
          <Screen />
        </ScreenContext.Provider>
      </ScreenBackContext.Provider>
    </LayerHost>,
  );
  // Leaving by a tab does not ask, but keeps the screen while this is true.
  await expect.poll(() => unsavedWork.some((hasSome) => hasSome())).toBe(true);
  back();
  // The first back closed the drawer and put no question on the stack.
  expect([isOpen.value, layers.top]).toEqual([false, undefined]);
  back();
  await page.getByTestId('drop-input').click();
  await expect.poll(() => left.mock.calls.length).toBe(1);
  await vi.waitUntil(() => layers.layers.length === 0);
});
