/*
 * Checks in a browser what moves behind a card: the button that offers the film in low data mode,
 * and the animations of the night sky. `showMotion` opens the whole card page on a service that
 * answers with one card.
 */
import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { showView } from '../../ui/test-view.ts';
import { CreatorCardPage } from './card-page.tsx';

async function showMotion(motion: object, { lowData = false, isTestRun = false } = {}) {
  const card = { owner: { username: 'lin' }, theme: { motion } };
  const { app, phone } = await testApp(() => ({ json: { ok: true, card } }));
  // Set before the page is drawn, because the effect that starts the animations reads it then.
  Object.assign(phone.deps, { isTestRun });
  Object.assign(app, { lowDataMode: signal(lowData) });
  showView(
    <AppScopeContext.Provider value={app}>
      <CreatorCardPage address={{ username: 'lin', code: '', source: 'site' }} onClose={() => {}} />
    </AppScopeContext.Provider>,
  );
  // Without this wait, a check that the button is absent would also pass before the card has
  // loaded.
  await expect.element(page.getByTestId('card-view')).toBeVisible();
}

const film = { type: 'video', video_url: '/film.webm' };
const badge = page.getByTestId('card-motion-play');

test('where data are saved, a film behind a card waits until it is asked for', async () => {
  await showMotion(film, { lowData: true });
  await badge.click();
  await expect.element(badge).not.toBeInTheDocument();
});

test('elsewhere nothing is offered', async () => {
  await showMotion(film);
  await expect.element(badge).not.toBeInTheDocument();
});

test.each([
  ['moves', false, 2],
  ['stands still while the app is tested', true, 0],
])('a night sky %s', async (_name, isTestRun, count) => {
  await showMotion({ type: 'stars' }, { isTestRun });
  const sky = page.getByTestId('card-motion-stars').element();
  // The animations run on the sky's two children, one each, so only `subtree` finds them.
  await expect.poll(() => sky.getAnimations({ subtree: true }).length).toBe(count);
});
