/*
 * Opens a creator card in a real browser with different intros and checks that the intro never
 * keeps a visitor from the card: it ends by itself, also when its media fail, and it can be
 * skipped. openCard sets up the service, the pictures and the film for each test and returns a
 * function that closes the card.
 */
import { signal } from '@preact/signals';
import { render } from 'preact';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import waves from '../../../service/cards/films/waves.webm?url';
import { AppScopeContext } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { connectImages } from '../../ui/pictures/images.tsx';
import { showView } from '../../ui/test-view.ts';
import type { JsonObject } from '../../values/json.ts';
import { CreatorCardPage } from '../view/card-page.tsx';

const drawing =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="4" height="3"><rect width="4" height="3"/></svg>';

interface Media {
  /** The picture, once it has come. */
  readonly picture?: () => Promise<string>;
  /**
   * The address that the player gets, whatever source the intro names.
   */
  readonly film?: string;
}

/** A card that opens with this, for a visitor who comes for the first time. */
async function openCard(intro: JsonObject, { picture = async () => drawing, film = waves }: Media = {}) {
  const card = { owner: { username: 'lin', display_name: '林夏' }, intro };
  const { app, phone } = await testApp(({ url }) =>
    url.pathname.endsWith('/card') ? { json: { ok: true, card } } : { json: { ok: true } },
  );
  // mediaAddress ignores its argument, so a test picks a playable or a broken film without
  // touching the intro.
  Object.assign(phone.deps, { isTestRun: false, mediaAddress: () => film });
  // Stays undefined until load has the picture; when picture rejects, it is never set.
  let address: string | undefined;
  connectImages({
    addressInMemory: () => address,
    load: async () => {
      address = await picture();
    },
    retain: () => {},
    release: () => {},
    drop: () => {},
    resolveLink: (link) => app.api.hosts.parseTrustedUrl(link),
    isGuest: signal(false),
    lowDataMode: signal(false),
  });
  const place = showView(
    <AppScopeContext.Provider value={app}>
      <CreatorCardPage address={{ username: 'lin', code: '', source: 'site' }} onClose={() => {}} />
    </AppScopeContext.Provider>,
  );
  // Only asks that the card is in the document, since the intro may still lie over it.
  await expect.element(page.getByTestId('card-view')).toBeInTheDocument();
  // Unmounting is how a test closes the card.
  return () => render(null, place);
}

const layer = page.getByTestId('card-media-intro-layer');
const photo = { type: 'photo', src: '/a.jpg' };
const film = { type: 'video', src: '/a.webm' };

// Each row changes one thing. In the last one the film itself could be played, so only its foreign
// address can stand in the way.
test.each([
  ['a photo has been seen', photo, {}],
  ['a photo cannot be had', photo, { picture: () => Promise.reject(new Error('gone')) }],
  ['a photo is none', photo, { picture: async () => 'data:image/png,no' }],
  ['a film cannot be played', film, { film: 'data:video/webm,no' }],
  ['a film lies where none may', { ...film, src: 'https://elsewhere.example/a.webm' }, {}],
])('the card is there after %s', async (_name, intro, media) => {
  await openCard(intro, media);
  // The layer must be seen first; otherwise an intro that never began would pass as one that
  // ended.
  await expect.element(layer).toBeInTheDocument();
  await vi.waitUntil(() => layer.query() === null, 3000);
});

test('whoever skips has the card at once, also while nothing has come yet', async () => {
  // This promise never settles, so the picture stays on its way for the whole test.
  await openCard(photo, { picture: () => new Promise(() => {}) });
  await page.getByTestId('card-intro-skip').click();
  const cover = page.getByTestId('card-media-intro').element();
  // The cover may still be in the document after the skip, but must let taps through.
  expect(getComputedStyle(cover).pointerEvents).toBe('none');
  const back = page.getByTestId('card-back').element();
  const { x, y, width, height } = back.getBoundingClientRect();
  // Asks the browser what lies at the middle of the back button: anything still on top would be
  // found instead.
  expect(back.contains(document.elementFromPoint(x + width / 2, y + height / 2))).toBe(true);
});

test('whoever skips the entrance of the parts can use them at once', async () => {
  await openCard({ type: 'layout' });
  // An inert ancestor blocks taps and focus for everything inside it, so the bar is usable once
  // there is none.
  const isBarAtRest = () => page.getByTestId('card-back').element().closest('[inert]') === null;
  await expect.element(page.getByTestId('card-intro-skip')).toBeInTheDocument();
  expect(isBarAtRest()).toBe(false);
  await page.getByTestId('card-intro-skip').click();
  await vi.waitUntil(isBarAtRest);
  expect(page.getByTestId('card-intro-skip').query()).toBeNull();
});

test('a card that closes while its film plays leaves no player behind', async () => {
  const close = await openCard(film);
  await expect.element(page.getByTestId('card-video-playing')).toBeInTheDocument();
  // Kept in a variable because the document no longer has the element after the close.
  const video = document.querySelector('video')!;
  expect([video.paused, video.videoWidth > 0]).toEqual([false, true]);
  close();
  // Being paused isn't enough: HAVE_NOTHING shows that the player has also let go of the film's
  // data.
  expect([video.paused, video.readyState]).toEqual([true, HTMLMediaElement.HAVE_NOTHING]);
});
