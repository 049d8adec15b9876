import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { layers } from '../ui/layers/layer-stack.ts';
import { LayerHost, pushPage } from '../ui/layers/layers.tsx';
import { showView } from '../ui/layers/show-view.ts';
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
  const left = new Promise((resolve) => state.closed.addEventListener('abort', resolve));
  layers.back();
  await left;
  expect(layers.layers.map(({ leaving }) => leaving)).toEqual([true]);
});
