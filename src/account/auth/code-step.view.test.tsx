/*
 * Checks in a real browser that the verify button of CodeForm moves the focus instead of
 * submitting while no code is typed, and submits once there is one.
 */
import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showView } from '../../ui/test-view.ts';
import { CodeForm } from './code-step.tsx';

test('without a code the button leads to the boxes, and no try is lost', async () => {
  const onVerify = vi.fn();
  showView(<CodeForm code={signal('')} busy={false} onVerify={onVerify} testId="verify" />);
  const verify = page.getByTestId('verify');
  await userEvent.click(verify);
  await expect.element(page.getByTestId('auth-code')).toHaveFocus();
  expect(onVerify).not.toHaveBeenCalled();
  // The keys go to whatever has the focus, so these digits arrive only because the first tap led
  // there.
  await userEvent.keyboard('123456');
  await userEvent.click(verify);
  expect(onVerify).toHaveBeenCalledOnce();
});
