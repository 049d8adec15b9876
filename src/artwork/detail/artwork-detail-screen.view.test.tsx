/*
 * Drives the page of a work in a real browser, with fingers, taps and measured positions, because
 * layout and pointer events decide the results here. Each test opens the page over a few works
 * with a service that answers from a function, moves fingers or puts new data into the store, and
 * then polls until the picture, the sheet or the menu has settled.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { dragFinger, moveFingers, showView } from '../../ui/test-view.ts';
import type { JsonObject } from '../../values/json.ts';
import { worksOf } from '../work-store.ts';
import { ArtworkDetailScreen } from './artwork-detail-screen.tsx';

const usual = (id: string): JsonObject => ({
  image_id: id,
  image_url: `/${id}.webp`,
  like_count: 3,
  capabilities: { can_like: true },
});

/** The page over works with these ids, at the width of a small phone. */
async function openPage(ids: string, detailOf: (id: string) => TestAnswer | Promise<TestAnswer>) {
  // The size is fixed because the tests compare exact pixels, such as 360 for the width of the
  // picture.
  await page.viewport(360, 740);
  onTestFinished(() => layers.closeAll());
  const { app } = await testApp(({ url }) => {
    // "/api/image/a/detail" splits into "", "api", "image", "a" and "detail"; the first three are
    // skipped. What is not a request for details gets the answer to a like.
    const [, , , id, what] = url.pathname.split('/');
    return what === 'detail' ? detailOf(id!) : { json: { ok: true, is_liked: true, like_count: 4 } };
  });
  const works = worksOf(app.api);
  // One letter makes one work, so "abc" gives three. They are known by id alone until the page has
  // loaded their details.
  const images = [...ids].map((id) => works.ofId(id));
  const close = vi.fn();
  const list = { images, initialIndex: 0, source: 'search', query: {} } as const;
  showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <ArtworkDetailScreen {...list} onClose={close} />
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  return { images, works };
}

const known = (id: string): TestAnswer => ({ json: { ok: true, image: usual(id) } });
const on = (id: string) => page.getByTestId(id);
const placeOf = (id: string) => on(id).element().getBoundingClientRect();
const isAt = (position: string) => expect.element(on('detail-counter')).toHaveTextContent(position);
/**
 * The layer is moved sideways during a swipe and its animation; its left edge is back at 0 when
 * both are over.
 */
const atRest = () => expect.poll(() => placeOf('detail-stage-layer').left).toBe(0);

test('the picture follows a finger, also when it lies on its side, and only one finger at a time', async () => {
  await openPage('abc', known);
  await expect.element(on('stage-a')).toBeVisible();
  await on('detail-more').click();
  await on('menu-rotate').click();
  // Just after a menu closes, taps are ignored for a moment.
  const stage = on('detail-stage').element();
  await expect.poll(() => stage.contains(document.elementFromPoint(300, 300))).toBe(true);
  const { width, height } = placeOf('stage-a');
  expect([width, height]).toEqual([360, 696]);

  // Notes each sideways shift while the finger is down, since the position after the gesture would
  // not show whether the picture had followed.
  const seen: number[] = [];
  const layer = on('detail-stage-layer').element() as HTMLElement;
  const watch = new MutationObserver(() => void seen.push(Number.parseFloat(layer.style.translate)));
  watch.observe(layer, { attributeFilter: ['style'] });
  await moveFingers(
    [[300, 300]],
    [[250, 304]],
    [[200, 310]],
    [
      [200, 310],
      [100, 400],
    ],
    [[100, 310]],
  );
  watch.disconnect();
  // From 300 the finger goes to 250 and 200, so the shifts are -50 and -100. What comes after the
  // second finger has joined is left out of the comparison; the counter below shows that this
  // gesture does not turn the page.
  expect(seen.slice(0, 2)).toEqual([-50, -100]);
  await atRest();
  await isAt('1 / 3');
  // 120 pixels to the left lead to the next work, and the same distance to the right leads back.
  await dragFinger([300, 300], [180, 310]);
  await isAt('2 / 3');
  await atRest();
  await dragFinger([60, 300], [180, 310]);
  await isAt('1 / 3');
});

test('a finger whose ground is taken away, and that leaves the picture, is forgotten', async () => {
  // The details of the first work never arrive by request, so its stage still shows the progress
  // bar when the finger comes down.
  const { works } = await openPage('ab', (id) => (id === 'a' ? new Promise(() => {}) : known(id)));
  await expect.element(page.getByRole('progressbar')).toBeInTheDocument();
  // Puts the picture in at the very moment of the touch, so that the element under the finger is
  // replaced and can't report the end of the gesture.
  const arrive = () => void works.put(usual('a'), works.asking);
  on('detail-stage').element().addEventListener('pointerdown', arrive, { once: true });
  await moveFingers([[180, 350]], [[180, 400]], [[180, 500]], [[180, 600]], [[180, 730]]);
  await expect.element(on('stage-a')).toBeVisible();
  // If the first finger still counted, this one would be taken for a second and the page would not
  // turn.
  await moveFingers([[300, 300]], [[240, 300]], [[180, 300]]);
  await isAt('2 / 2');
});

test('the sheet follows a finger and settles by its speed; the tap that ends a drag does nothing', async () => {
  const { images } = await openPage('a', known);
  await expect.element(on('detail-mbar-like')).toBeVisible();
  // Measured 44 pixels below the sheet's upper edge: 696 when it is closed, 178 when it is open.
  const top = () => Math.round(placeOf('detail-sheet').top + 44);
  expect([top(), on('detail-full').elements().length]).toEqual([696, 0]);
  // Beginning on the like button, quickly and not far.
  const { x, y } = placeOf('detail-mbar-like');
  // Up by 140 pixels, with the finger both beginning and ending its way in the column of the like
  // button. The check of `liked` below shows that no tap came of it.
  await dragFinger([x + 20, y + 20], [x + 20, y - 120]);
  await expect.poll(top).toBe(178);
  expect(images[0]!.liked.value).toBe(false);
  // Slowly, and not far enough.
  await dragFinger([180, 170], [180, 300], 300);
  await expect.poll(top).toBe(178);
  // 390 pixels down close the sheet, whereas the 130 pixels before let it spring back to 178.
  await dragFinger([180, 170], [180, 560], 300);
  await expect.poll(top).toBe(696);
  await expect.poll(() => on('detail-full').elements().length).toBe(0);
  await on('detail-mbar-like').click();
  await expect.poll(() => images[0]!.likeCount.value).toBe(4);
  await on('detail-handle').click();
  await expect.poll(top).toBe(178);
});

test('the open menu follows what arrives', async () => {
  const { works } = await openPage('a', known);
  await on('detail-more').click();
  await expect.element(on('menu-hd')).toHaveFocus();
  expect(on('menu-original').elements()).toHaveLength(0);
  const detail = { ...usual('a'), original_viewable: true, original_url: '/o' };
  // Arrives as details while the menu is open: the new entry must show up without taking the focus
  // from the first one.
  works.put(detail, works.asking, { isDetail: true });
  await expect.element(on('menu-original')).toBeVisible();
  await expect.element(on('menu-hd')).toHaveFocus();
});

test('a work whose picture is still being made can be asked for again, and deleted', async () => {
  // Has no `image_url`, so the stage reports a failure although the request itself went well. The
  // right to delete must work all the same.
  const owned = { image_id: 'a', capabilities: { can_delete: true } };
  const { works } = await openPage('a', () => ({ json: { ok: true, image: owned } }));
  await expect.element(page.getByText('图片加载失败。')).toBeVisible();
  await on('detail-handle').click();
  await expect.element(on('admin-delete')).toBeInTheDocument();
  works.put(usual('a'), works.asking);
  await expect.element(on('stage-a')).toBeVisible();
});
