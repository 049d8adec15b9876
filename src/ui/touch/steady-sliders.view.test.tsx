/*
 * Drags a finger from a slider in a scrolling form, first upwards and then sideways, and compares
 * the slider with the signal behind it. The upward drag must scroll the form and leave both at 80;
 * the sideways one must change the value.
 */
import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { SliderRow } from '../inputs/slider-row.tsx';
import { LayerHost } from '../layers/layers.tsx';
import { dragFinger, showView } from '../test-view.ts';

test('a finger that scrolls leaves the sliders on its way as they are, and one that slides does not', async () => {
  const value = signal(80);
  const Margin = () => (
    <SliderRow
      label="外边距"
      min={0}
      max={100}
      value={value.value}
      onChange={(next) => {
        value.value = next;
      }}
    />
  );
  showView(
    <div style={{ position: 'fixed', inset: 0 }}>
      <LayerHost>
        <div style={{ height: '100%', overflowY: 'auto' }} data-testid="form">
          <div style={{ height: '400px' }} />
          <Margin />
          <div style={{ height: '2000px' }} />
        </div>
      </LayerHost>
    </div>,
  );
  const slider = page.getByRole('slider').element() as HTMLInputElement;
  const { left, top, width, height } = slider.getBoundingClientRect();
  // At 30 % of the width, far from the value of 80, a touch alone would make the slider jump.
  const [x, y] = [left + width * 0.3, top + height / 2];
  await dragFinger([x, y], [x, y - 200]);
  const form = page.getByTestId('form').element();
  expect(form.scrollTop).toBeGreaterThan(100);
  // Both are checked because setting back the input alone would leave the signal at the value of
  // the jump.
  expect([value.value, slider.value]).toEqual([80, '80']);

  // The slider has to be back where it was measured, as the next drag uses the same coordinates.
  form.scrollTop = 0;
  await dragFinger([x, y], [left + width * 0.5, y]);
  expect(Math.abs(value.value - 50)).toBeLessThan(5);
});
