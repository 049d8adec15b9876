/*
 * Runs `useLoadOn` in a real scroller, with a mocked `loadMore` that by default brings nothing.
 * The tests change the signals that `showList` returns and watch whether the hook asks for another
 * page. What decides is the drawn height: rows are 100 pixels high in a box of 300.
 */
import { computed, signal } from '@preact/signals';
import { useRef } from 'preact/hooks';
import { expect, test, vi } from 'vitest';
import { layers } from '../ui/layers/layer-stack.ts';
import { pushPage } from '../ui/layers/layers.tsx';
import { showView } from '../ui/test-view.ts';
import { useLoadOn } from './use-load-on.ts';

function showList(works: readonly string[]) {
  const items = signal(works);
  const deleted = signal(0);
  const loadMore = vi.fn(async () => {});
  // Deleting shortens only `works`; `items` stays as it is, so the hook has to follow the shown
  // items to notice.
  const left = computed(() => items.value.slice(deleted.value));
  const list = { items, works: left, hasMore: signal(true), loadMore };
  const List = () => {
    const scroller = useRef<HTMLDivElement>(null);
    useLoadOn(scroller, list);
    return (
      <div ref={scroller} style={{ height: '300px', overflow: 'auto' }}>
        {left.value.map((work) => (
          <p key={work} style={{ height: '100px', margin: 0 }} />
        ))}
      </div>
    );
  };
  showView(<List />);
  return { items, deleted, loadMore };
}

/**
 * That nothing was loaded can only be seen after giving the effects time to run.
 */
const aWhile = () => new Promise((done) => setTimeout(done, 100));

test('a list that deletions have made short loads on, though nobody can scroll it', async () => {
  const { deleted, loadMore } = showList([...'abcdefghij']);
  await aWhile();
  // Ten rows leave 1000 - 300 = 700 pixels below the screen, more than the default distance of
  // 600. With two rows left nothing lies below.
  expect(loadMore).not.toHaveBeenCalled();
  deleted.value = 8;
  await vi.waitFor(() => expect(loadMore).toHaveBeenCalled());
});

test('a list behind another page waits, also for the network, and loads on once the user is back', async () => {
  const { deleted, loadMore } = showList([...'abcdefghij']);
  void pushPage(() => <p>above</p>);
  await aWhile();
  deleted.value = 8;
  // The list is short by now, so a network listener that was still attached would load here.
  window.dispatchEvent(new Event('online'));
  await aWhile();
  expect(loadMore).not.toHaveBeenCalled();
  layers.back();
  await vi.waitFor(() => expect(loadMore).toHaveBeenCalled());
});

test('pages without anything new are not asked for without end', async () => {
  const { items, loadMore } = showList(['a', 'b']);
  loadMore.mockImplementation(async () => {
    await new Promise((done) => setTimeout(done, 10));
    // A new array with the same last item redraws the list and runs the effect again, but counts
    // as an idle page. The count outlives the effect, so it stops at three.
    items.value = [...items.value];
  });
  await new Promise((done) => setTimeout(done, 600));
  expect(loadMore.mock.calls.length).toBeLessThan(6);
});

test('a list whose end is reached while it is renewed loads on afterwards, though nothing in it is new', async () => {
  const { items, loadMore } = showList(['a', 'b']);
  // This `loadMore` brings nothing, as while a list reloads.
  await aWhile();
  // The short list has already asked once when it was mounted; only a call after the renewal may
  // count.
  loadMore.mockClear();
  items.value = [...items.value];
  await vi.waitFor(() => expect(loadMore).toHaveBeenCalled());
});
