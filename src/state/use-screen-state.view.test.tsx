import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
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
