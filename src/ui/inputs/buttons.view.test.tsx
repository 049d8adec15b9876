/*
 * Tests the buttons in a real browser, because focus, Enter in a form and line height depend on
 * it. Signals stand for the state of a page: a component reads them while drawing, so setting one
 * redraws the button.
 */
import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showView } from '../test-view.ts';
import { ActionPillButton, FilledButton } from './buttons.tsx';

test('a busy button keeps its name and size, ignores presses, and gets the focus back', async () => {
  const busy = signal(false);
  const onTap = vi.fn(() => {
    busy.value = true;
  });
  const Save = () => <FilledButton label="保存" busy={busy.value} onTap={onTap} />;
  showView(<Save />);
  // Still finds the busy button, whose label is then set as its aria-label.
  const save = page.getByRole('button', { name: '保存' });
  const size = () => [save.element().clientWidth, save.element().clientHeight];
  const before = size();
  save.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(save).toBeDisabled();
  expect(size()).toEqual(before);
  // Pressed while the button is disabled; the single call counted at the end shows that it did
  // nothing.
  await userEvent.keyboard('{Enter}');
  busy.value = false;
  await expect.element(save).toHaveFocus();
  expect(onTap).toHaveBeenCalledOnce();
});

test('Enter in a field presses the button of its form, unless it has no action', async () => {
  const onTap = vi.fn();
  const canSend = signal(false);
  // With its submit button disabled, the browser does not send the form on Enter. Once enabled,
  // Enter clicks the button, and Pressable stops the page load.
  const Form = () => (
    <form>
      <input />
      <FilledButton label="登录" submit onTap={canSend.value ? onTap : undefined} />
    </form>
  );
  showView(<Form />);
  await userEvent.click(page.getByRole('textbox'));
  await userEvent.keyboard('{Enter}');
  expect(onTap).not.toHaveBeenCalled();
  canSend.value = true;
  // Waits for the redraw, or Enter could come too early.
  await expect.element(page.getByRole('button')).toBeEnabled();
  await userEvent.keyboard('{Enter}');
  expect(onTap).toHaveBeenCalledOnce();
});

test('a long label takes two lines at most, and grows the button with the text', async () => {
  const place = showView(<ActionPillButton label={'很长的名称'.repeat(20)} onTap={() => {}} />);
  place.style.width = '200px';
  // The last child is the text, also when an icon stands before it.
  const label = page.getByRole('button').element().lastElementChild!;
  const lines = label.clientHeight / Number.parseFloat(getComputedStyle(label).lineHeight);
  expect(Math.round(lines)).toBe(2);
  expect(place.scrollWidth).toBe(200);
});

test('a button whose action is taken away while it runs gets the focus back too', async () => {
  const isIdle = signal(true);
  const start = () => {
    isIdle.value = false;
  };
  const Create = () => <FilledButton label="生成" onTap={isIdle.value ? start : undefined} />;
  showView(<Create />);
  const create = page.getByRole('button', { name: '生成' });
  create.element().focus();
  await userEvent.keyboard('{Enter}');
  // The browser must have taken the focus away first; otherwise the button would simply have kept
  // it, and the test would prove nothing.
  await expect.poll(() => document.activeElement).toBe(document.body);
  isIdle.value = true;
  await expect.element(create).toHaveFocus();
});
