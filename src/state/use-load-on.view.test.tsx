import { signal } from '@preact/signals';
import { useRef } from 'preact/hooks';
import { expect, test, vi } from 'vitest';
import { showView } from '../ui/layers/show-view.ts';
import { useLoadOn } from './use-load-on.ts';

test('a list that deletions have made short loads on, though nobody can scroll it', async () => {
  const works = signal([...'abcdefghij']);
  const loadMore = vi.fn(async () => {});
  const list = { items: signal(works.peek()), works, hasMore: signal(true), loadMore };
  const List = () => {
    const scroller = useRef<HTMLDivElement>(null);
    useLoadOn(scroller, list);
    return (
      <div ref={scroller} style={{ height: '300px', overflow: 'auto' }}>
        {works.value.map((work) => (
          <p key={work} style={{ height: '100px', margin: 0 }} />
        ))}
      </div>
    );
  };
  showView(<List />);
  await new Promise((done) => setTimeout(done, 100));
  expect(loadMore).not.toHaveBeenCalled();
  works.value = ['a', 'b'];
  await vi.waitFor(() => expect(loadMore).toHaveBeenCalled());
});
