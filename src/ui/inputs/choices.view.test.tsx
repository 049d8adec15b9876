/*
 * These tests mount choices, settings rows and picker fields in a real browser and reach them
 * through roles, labels and test ids. Where a value has to change, a signal holds it and a small
 * component reads it while rendering, so a write to the signal draws the control anew. Mocks
 * record what the controls report.
 */
import { signal } from '@preact/signals';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { SettingsGroup, SettingsRow } from '../pages/settings-rows.tsx';
import { showView } from '../test-view.ts';
import { SegmentedChoice, WatermarkModeChoice } from './choices.tsx';
import { FieldGroup, PickerField } from './form-rows.tsx';
import { ToggleSwitch } from './switches.tsx';

const modes = [
  ['now', '本次'],
  ['past', '历史'],
] as const;

test('choices of enlarged text take further rows, and none is cut', () => {
  const labels = ['卡片', '顶部图标', '紧凑行', '方块'].map((label) => [label, label] as const);
  const place = showView(<SegmentedChoice options={labels} value="卡片" look="compact" label="显示方式" />);
  place.style.width = '300px';
  const choices = page.getByRole('radio').elements() as HTMLElement[];
  // Choices in one row share their `offsetTop`, so the number of distinct values is the number of
  // rows.
  const rows = () => new Set(choices.map(({ offsetTop }) => offsetTop)).size;
  expect(rows()).toBe(1);
  document.documentElement.style.fontSize = '200%';
  // Registered before the next checks, so the root's font size is also reset when one of them
  // fails; later tests would otherwise run with doubled text.
  onTestFinished(() => void document.documentElement.style.removeProperty('font-size'));
  expect(rows()).toBeGreaterThan(1);
  // The first child of each button is its label. Text wider than its box would make `scrollWidth`
  // exceed `clientWidth`.
  for (const { firstElementChild: label } of choices) {
    expect(label!.scrollWidth).toBeLessThanOrEqual(label!.clientWidth);
  }
});

test('a choice answers taps, also on the current one, and the arrow keys', async () => {
  const current = signal('now');
  const onSelect = vi.fn((mode: string) => {
    current.value = mode;
  });
  const Modes = () => (
    <SegmentedChoice options={modes} value={current.value} onSelect={onSelect} label="范围" />
  );
  showView(<Modes />);
  const past = page.getByRole('radio', { name: '历史' });
  await userEvent.click(page.getByTestId('mtab-past'));
  await userEvent.click(past);
  await expect.element(past).toBeChecked();
  // The focus is on the second of two choices, so the step wraps: (1 + 1 + 2) % 2 = 0. The group
  // also clicks the choice it moves to, which gives the third call, "now".
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(page.getByRole('radio', { name: '本次' })).toHaveFocus();
  expect(onSelect.mock.calls).toEqual([['past'], ['past'], ['now']]);
});

test('without an action a choice shows its value and ignores taps', async () => {
  // Only "none" has a label here, so the other two modes show their own names, and "id" can be
  // found by it.
  showView(<WatermarkModeChoice value="id" labels={new Map([['none', '不加']])} keyPrefix="wm" />);
  // Choices are marked with `aria-disabled`, which does not stop a click as `disabled` would: the
  // handler runs, and the missing `onSelect` has to stop it.
  (page.getByTestId('wm-none').element() as HTMLElement).click();
  await expect.element(page.getByRole('radio', { name: 'id' })).toBeChecked();
  expect(page.getByRole('radio').elements()).toHaveLength(3);
});

test('a settings row names its switch and hands it its taps; busy it reacts to nothing', async () => {
  const onChange = vi.fn();
  const onTap = vi.fn();
  showView(
    <SettingsGroup>
      <SettingsRow title="收藏" trailing={<ToggleSwitch value={false} onChange={onChange} />} testId="row" />
      <SettingsRow title="头像" busy chevron onTap={onTap} testId="busy" />
      <SettingsRow title="评论" comingSoon onTap={onTap} testId="coming" />
    </SettingsGroup>,
  );
  await userEvent.click(page.getByText('收藏'));
  await userEvent.click(page.getByRole('switch', { name: '收藏' }));
  // The switch's value stays false, so both taps, on the title and on the switch itself, report
  // true.
  expect(onChange.mock.calls).toEqual([[true], [true]]);
  await expect.element(page.getByTestId('busy')).toBeDisabled();
  await userEvent.click(page.getByTestId('coming'));
  expect(onTap).not.toHaveBeenCalled();
});

test('a picker field is called by its label and offers to clear only what is set', async () => {
  const day = signal('');
  const onTap = vi.fn();
  const clear = () => {
    day.value = '';
  };
  const Day = () => (
    <FieldGroup label="截止日期">
      <PickerField
        value={day.value}
        placeholder="不设截止"
        icon={[]}
        onTap={onTap}
        onClear={clear}
        testId="day"
      />
    </FieldGroup>
  );
  showView(<Day />);
  // The label's `for` holds the button's id, shared through the field name context, so the browser
  // passes the tap on.
  await userEvent.click(page.getByText('截止日期'));
  expect(onTap).toHaveBeenCalledOnce();
  expect(page.getByTestId('day-clear').elements()).toEqual([]);
  day.value = '11.23 周六';
  await userEvent.click(page.getByRole('button', { name: '清除' }));
  await expect.element(page.getByTestId('day')).toHaveTextContent('不设截止');
});
