/*
 * Lays the marks over a 160 px square at the page's origin and asks the browser which button lies
 * under points near its lower right corner.
 */
import { expect, test } from 'vitest';
import { showView } from '../test-view.ts';
import { WorkTileBadges } from './work-tile-badges.tsx';

test('the heart takes 44 px of its corner, where a finger next to it would open the work', () => {
  showView(
    <div data-tile style={{ position: 'fixed', inset: '0 auto auto 0', width: '160px', height: '160px' }}>
      <WorkTileBadges
        imageId="a"
        hasLighting={false}
        isReviewPending={false}
        isLiked={false}
        onLike={() => {}}
      />
    </div>,
  );
  // Climbs from the drawn heart to its button.
  const hit = (fromCorner: number) =>
    document.elementFromPoint(160 - fromCorner, 160 - fromCorner)?.closest('button')?.ariaLabel;
  expect([hit(1), hit(43), hit(46)]).toEqual(['点赞', '点赞', undefined]);
});
