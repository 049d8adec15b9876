/*
 * Moves rows of a small list by touch and by keyboard and reads the order back from the page.
 * Letters keeps the order in its state, as ReorderList only reports a move and shows what it is
 * given. Positions of handles are measured just before each drag, since earlier moves change them.
 */
import { useState } from 'preact/hooks';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { dragFinger, moveFingers, showView } from '../test-view.ts';
import { ReorderList } from './reorder-list.tsx';

/**
 * The new place counts in the list without the moved row: from 0 to 2, 甲乙丙丁 first becomes 乙丙丁,
 * then 乙丙甲丁.
 */
function Letters() {
  const [items, setItems] = useState(['甲', '乙', '丙', '丁'].map((label) => ({ id: label, label })));
  return (
    <ReorderList
      items={items}
      renderItem={({ label }) => <b>{label}</b>}
      onMove={(from, to) => setItems(items.toSpliced(from, 1).toSpliced(to, 0, items[from]!))}
    />
  );
}

const middleOf = (label: string) => {
  const handle = page.getByRole('button', { name: `移动“${label}”` }).element();
  const { x, y, width, height } = handle.getBoundingClientRect();
  return [x + width / 2, y + height / 2] as const;
};

test('while a row is moved a second finger does nothing', async () => {
  const view = showView(<Letters />);
  const [start, end, other] = [middleOf('甲'), middleOf('丙'), middleOf('丁')];
  // The second finger comes down beside 丁 and goes up to y = 20. If its movement counted, 甲 would
  // follow it up instead of ending third.
  await moveFingers([start], [end], [end, [20, other[1]]], [end, [20, 20]], [end], [end]);
  await expect.poll(() => view.textContent).toContain('乙丙甲丁');
});

test('rows change places under a finger, and with the arrow keys, which keep the focus', async () => {
  const view = showView(<Letters />);
  const order = () => [...view.querySelectorAll('b')].map((row) => row.textContent).join('');
  const handle = (label: string) => page.getByRole('button', { name: `移动“${label}”` });
  await dragFinger(middleOf('甲'), middleOf('丙'));
  await expect.poll(order).toBe('乙丙甲丁');
  await dragFinger(middleOf('丁'), middleOf('乙'));
  await expect.poll(order).toBe('丁乙丙甲');

  handle('乙').element().focus();
  // 乙 is second, so two presses bring it to the end and the third finds no place to go to. Each
  // press needs the focus that the list gave back after the one before.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}');
  await expect.poll(order).toBe('丁丙甲乙');
  await expect.element(handle('乙')).toHaveFocus();
  // The message goes away when the handle loses the focus, so it also shows that the focus has
  // stayed.
  await expect.element(page.getByRole('status')).toHaveTextContent('乙，第 4 项，共 4 项');
  await userEvent.keyboard('{ArrowUp}');
  await expect.poll(order).toBe('丁丙乙甲');
});
