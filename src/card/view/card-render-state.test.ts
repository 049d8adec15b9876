/*
 * Tests how `CardRenderState` asks for the drawn pictures of a card and saves them to the album.
 * `openCode` builds an app with a stubbed network and album, loads the state and returns what the
 * phone requested and saved. Messages to the user end up in `said`, which is shared by all the
 * tests and emptied before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SaveResult } from '../../platform/dependencies.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { CardRenderState, cardQrOf } from './card-render-state.ts';

// Vitest lifts this call above the imports. `said` is declared further down, which works because
// it is read when a message is shown, not when the mock is set up.
vi.mock('../../ui/layers/messages.tsx', () => ({
  showSnackMessage: (text: string) => void said.push(text),
}));
const said: string[] = [];
// Emptied in place, since the mock above pushes to this same array.
beforeEach(() => void said.splice(0));

const path = '/api/app/v1/render/card-qr';
/**
 * Sizes arrive as text, with a fraction or not at all; the state should hold 1080, 1920 and 0 for
 * them.
 */
const images = [{ url: `${path}/1`, width: '1080', height: 1920.9 }, { url: `${path}/2` }];

async function openCode({
  userId = 12,
  result = 'saved' as SaveResult,
  picture = { text: 'png' } as TestAnswer,
}) {
  // The render path gets the list of pictures, and any other request gets `picture`, so a test can
  // let the download alone fail.
  const { app, phone } = await testApp(({ url }) =>
    url.pathname === path ? { json: { ok: true, images } } : picture,
  );
  const saved: string[] = [];
  app.deps.systemServices.saveImage = async (_bytes, name, mime) => {
    saved.push(`${name} ${mime}`);
    return result;
  };
  const state = new CardRenderState(app, cardQrOf('lin', userId));
  await state.load();
  return { state, phone, saved };
}

test.each([
  [12, '?username=lin&user_id=12'],
  [0, '?username=lin'],
])('the code of user %i', async (userId, query) => {
  const { state, phone } = await openCode({ userId });
  expect(phone.requests[0]?.url.search).toBe(query);
  expect(state.images.value).toEqual([
    { url: `${path}/1`, width: 1080, height: 1920 },
    { url: `${path}/2`, width: 0, height: 0 },
  ]);
});

test('two taps save one picture, under its number', async () => {
  const { state, saved } = await openCode({});
  const second = state.images.value![1]!;
  // The second call starts while the first is still busy, so it returns without a file or a
  // message. Index 1 gives the name `tavlo-card-2`, as names count from 1.
  await Promise.all([state.saveImage(second, 1), state.saveImage(second, 1)]);
  expect([saved, said]).toEqual([['tavlo-card-2.png image/png'], ['已保存到相册']]);
});

// The first two messages depend on the album's answer. In the third case the download fails before
// anything is saved, so the text comes from the state's own error.
test.each([
  ['the album is closed to the app', { result: 'denied' as const }, '没有相册权限，无法保存'],
  ['the phone can not save it', { result: 'failed' as const }, '保存失败，请稍后重试'],
  ['the picture does not come', { picture: { status: 500, text: '' } }, '图片加载失败。'],
])('%s', async (_name, options, message) => {
  const { state } = await openCode(options);
  await state.saveImage(state.images.value![0]!, 0);
  expect(said).toEqual([message]);
});
