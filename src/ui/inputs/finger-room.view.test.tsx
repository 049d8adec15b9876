/*
 * These tests lay out real controls and ask the browser which element lies at a given point, so
 * they depend on the loaded styles and not only on the markup. Points are worked out from each
 * button's own box, in the viewport coordinates that `elementFromPoint` expects. The last test
 * sends real taps instead.
 */
import { expect, test, vi } from 'vitest';
import { showView, tapTwice } from '../test-view.ts';
import { ActionPillButton, RoundSymbolButton, TextLinkButton } from './buttons.tsx';
import { ChoiceChip, ChoiceChipGroup, SegmentedChoice, TagChipView } from './choices.tsx';
import { DraftRestoreBar } from './form-rows.tsx';

const nothing = () => {};
const options = [
  ['a', '甲'],
  ['b', '乙'],
] as const;

test('small buttons and chips take a finger that misses them by a little', () => {
  // The wide gap keeps a point just outside one control from landing on the next.
  const view = showView(
    <div style={{ display: 'grid', justifyItems: 'start', gap: '40px', padding: '40px' }}>
      <ActionPillButton label="归档" compact onTap={nothing} />
      <TextLinkButton label="忘记密码" onTap={nothing} />
      <RoundSymbolButton symbol="+" label="加" onTap={nothing} />
      <ChoiceChipGroup options={options} value="a" onSelect={nothing} />
      <SegmentedChoice options={options} value="a" onSelect={nothing} />
    </div>,
  );
  const controls = [...view.querySelectorAll('button')];
  // Three single buttons and two groups of two. The count also keeps the loop below from passing
  // with nothing to check.
  expect(controls).toHaveLength(7);
  for (const control of controls) {
    const { x, y, width, height } = control.getBoundingClientRect();
    // 21 pixels above and below the centre: for a button less than 42 pixels high, both points lie
    // outside its box.
    for (const edge of [-21, 21])
      expect(document.elementFromPoint(x + width / 2, y + height / 2 + edge)?.closest('button')).toBe(
        control,
      );
  }
});

test('a finger beside a tag finds the nearest one', () => {
  const view = showView(
    <div style={{ display: 'flex', gap: '6px', padding: '40px' }}>
      <TagChipView name="甲" colour="7349D8" onTap={nothing} />
      <ChoiceChip label="乙" colour="7349D8" selected={false} onTap={nothing} />
      <ChoiceChip label="全部" selected onTap={nothing} />
    </div>,
  );
  for (const chip of view.querySelectorAll('button')) {
    const { left, right, top, bottom } = chip.getBoundingClientRect();
    const middle = (left + right) / 2;
    // Two pixels above the chip, and two beyond its lower right corner. With gaps of 6 pixels, the
    // second point is still nearer to this chip than to the next.
    const hits = [
      document.elementFromPoint(middle, top - 2),
      document.elementFromPoint(right + 2, bottom + 2),
    ];
    expect(hits).toEqual([chip, chip]);
  }
});

test('who wants a draft back does not throw it away', () => {
  // A name of 80 characters presses the two answers for room.
  const view = showView(
    <DraftRestoreBar name={'初音未来'.repeat(20)} onRestore={nothing} onDiscard={nothing} />,
  );
  const answers = [...view.querySelectorAll('button')];
  const hits = answers.map((answer) => {
    const { x, y, width, height } = answer.getBoundingClientRect();
    // The last pixel column inside each button, where a neighbour's enlarged touch area would show
    // first if it reached over.
    return document.elementFromPoint(x + width - 1, y + height / 2)?.closest('button')?.textContent;
  });
  expect(hits).toEqual(['恢复', '丢弃']);
});

test('a double tap throws away one draft, not the next one too', async () => {
  const discard = vi.fn();
  const view = showView(<DraftRestoreBar name="小白" onRestore={nothing} onDiscard={discard} />);
  const { x, y, width, height } = view.querySelectorAll('button')[1]!.getBoundingClientRect();
  // The mock removes nothing, so the bar stays and the second tap meets the same button;
  // `ignoreTaps`, called before the first answer, is what has to swallow it.
  await tapTwice([x + width / 2, y + height / 2]);
  expect(discard).toHaveBeenCalledOnce();
});
