/*
 * Renders the tab bar in a box 200 pixels wide and checks by measured positions that the open tab
 * stays inside after its number has arrived.
 */
import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { type AppScope, AppScopeContext } from '../../app-scope.ts';
import { showView } from '../../ui/test-view.ts';
import type { ProfileRecord } from './profile-record.ts';
import type { ProfileState } from './profile-state.ts';
import { ProfileTabBar } from './profile-tab-bar.tsx';

test('a tab that was opened by a link is in sight, however large the text and late its number', async () => {
  // Undefined at first, so the favourites tab is drawn without a number and grows later.
  const works = signal<unknown[]>();
  const state = {
    isOwnView: signal(true),
    shown: signal({ name: 'favorites' }),
    favorites: { works },
    orderedTabs: signal(['works', 'history', 'favorites']),
  } as unknown as ProfileState;
  const place = showView(
    <AppScopeContext.Provider value={{} as AppScope}>
      <div style={{ width: '200px' }}>
        <ProfileTabBar state={state} profile={{ counts: { works: 27 } } as ProfileRecord} />
      </div>
    </AppScopeContext.Provider>,
  );
  const tab = place.querySelector('[data-testid=profile-tab-favorites]')!;
  // An array with a length but no elements is enough, as the bar reads only the length.
  works.value = Array(1200);
  // The layout effect runs in the same commit that writes the number, so the row has scrolled once
  // the text is there.
  await expect.poll(() => tab.textContent).toContain('1200');
  expect(tab.getBoundingClientRect().right).toBeLessThanOrEqual(place.getBoundingClientRect().left + 200);
});
