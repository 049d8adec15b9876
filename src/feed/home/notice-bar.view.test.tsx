/*
 * Measures the laid-out bar inside a box of 700px: the element after it must begin less than 100px
 * down.
 */
import { expect, test } from 'vitest';
import { showView } from '../../ui/test-view.ts';
import { HomeNoticeBar } from './notice-bar.tsx';

test('what follows the notices on the page stands right below them', () => {
  const place = showView(
    <div style={{ height: '700px' }}>
      <HomeNoticeBar notices={[{ title: '明天维护' }]} />
      <i />
    </div>,
  );
  expect(place.querySelector('i')!.getBoundingClientRect().top).toBeLessThan(100);
});
