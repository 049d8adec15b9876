/*
 * Checks that the spinner moves by polling its computed rotation, which reads 'none' as long as no
 * rotation is set.
 */
import { expect, test } from 'vitest';
import { showView } from '../test-view.ts';
import { Spinner } from './spinner.tsx';

test.each([false, true])('a spinner turns, also one that comes late: %s', async (late) => {
  const place = showView(<Spinner late={late} testId="ring" />);
  const ring = place.querySelector('[data-testid="ring"]')!;
  await expect.poll(() => getComputedStyle(ring).rotate).toMatch(/deg$/);
});
