/*
 * Clicks a card with a button inside by mouse and by keyboard, and records which action ran in
 * which order.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ActionPillButton } from '../inputs/buttons.tsx';
import { showView } from '../test-view.ts';
import { CardBox } from './cards.tsx';

test('a card opens wherever it is tapped but on its own button, and both are there for a keyboard', async () => {
  const done: string[] = [];
  showView(
    <CardBox label="春日祭" onTap={() => done.push('open')} testId="card">
      <ActionPillButton label="归档" compact onTap={() => done.push('archive')} />
      <h3>春日祭</h3>
    </CardBox>,
  );
  await userEvent.click(page.getByRole('heading'));
  await userEvent.click(page.getByRole('button', { name: '归档' }));
  expect(done).toEqual(['open', 'archive']);
  await userEvent.click(document.body);
  // Enter on the card's own button also bubbles to the card's click handler, which skips it as a
  // control, so 'open' comes once.
  await userEvent.keyboard('{Tab}{Enter}{Tab}{Enter}');
  expect(done.slice(2)).toEqual(['open', 'archive']);
  expect(page.getByTestId('card').element().closest('button, [role=button]')).toBeNull();
});
