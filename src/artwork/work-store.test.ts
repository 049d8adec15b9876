/*
 * Checks how a store of works merges records with the same `image_id` that reach it at different
 * times. Each `put` hands over a record with a value of `asking`, read when the record was asked
 * for, and the order of those readings decides between records, not the order of the calls. A
 * record marked `isDetail` also counts by what it leaves out, while a plain one counts by what it
 * names. The tests keep the work from an early call and read it again after later ones, so they
 * rely on the store updating that same object.
 */
import { expect, test } from 'vitest';
import { Session } from '../net/session.ts';
import { WorkStore } from './work-store.ts';

test('answers may come in another order than their questions', () => {
  const works = new WorkStore({ session: new Session() });
  // Read from left to right before any `put`, so `first` is the oldest question though its answer
  // is put last.
  const [first, second, third] = [works.asking, works.asking, works.asking];
  const work = works.put({ image_id: 'a', has_lighting: true }, third);
  works.put({ image_id: 'a', has_lighting: true, lighting_url: '/new' }, second, { isDetail: true });
  // `/o` is refused too: the newer detail named no `original_url`, and that counts as having none.
  works.put({ image_id: 'a', has_lighting: false, lighting_url: '', original_url: '/o' }, first, {
    isDetail: true,
  });
  expect([work.hasLighting.value, work.lightingUrl, work.originalUrl]).toEqual([true, '/new', '']);
});

test('what a new detail names no more is gone; a list that knows of fewer rights takes none away', () => {
  const works = new WorkStore({ session: new Session() });
  const listed = { image_id: 'a', thumb_url: '/a', review_pending: true, capabilities: { can_like: true } };
  const work = works.put(listed, works.asking);
  const detail = { image_id: 'a', thumb_url: '/a', capabilities: { can_delete: true, can_pose_view: true } };
  const analysed = { ...detail, pose: { summary: '转身' }, shooting_params: { lines: ['50mm'] } };
  works.put(analysed, works.asking, { isDetail: true });
  expect([work.reviewPending.value, work.poseGuidance?.summary]).toEqual([false, '转身']);
  // `can_delete: false` in a plain record doesn't undo the detail's `true`, and the missing
  // `shooting_params` leave its lines in place.
  works.put({ ...listed, review_pending: false, capabilities: { can_delete: false } }, works.asking);
  expect([work.can('can_delete'), work.shootingParams?.lines]).toEqual([true, ['50mm']]);
  works.put({ ...detail, capabilities: {} }, works.asking, { isDetail: true });
  expect([work.poseGuidance, work.shootingParams, work.can('can_delete')]).toEqual([
    undefined,
    undefined,
    false,
  ]);
});

test('a record that speaks of no rights takes none away', () => {
  const works = new WorkStore({ session: new Session() });
  const work = works.put({ image_id: 'a', capabilities: { can_like: true } }, works.asking);
  works.put({ image_id: 'a', thumb_url: '/a' }, works.asking);
  expect(work.can('can_like')).toBe(true);
});

test('the details that a guest was told hold back nothing of what a user is told', () => {
  const tokens = { session: new Session() };
  const works = new WorkStore(tokens);
  const work = works.put({ image_id: 'a', thumb_url: '/guest' }, works.asking, { isDetail: true });
  tokens.session.end();
  // The store was given `tokens`, not the session, so the new session reaches it through the same
  // object.
  tokens.session = new Session();
  // A record from a queue counts as older than everything else that is known.
  works.put({ image_id: 'a', thumb_url: '/queue' }, { ...works.asking, moment: 0 });
  expect(work.thumbUrl.value).toBe('/queue');
});

test('a list that was asked for before an edit brings nothing back', () => {
  const works = new WorkStore({ session: new Session() });
  const listed = { image_id: 'a', thumb_url: '/old', like_count: 3, capabilities: { is_own: true } };
  const work = works.put(listed, works.asking);
  const before = works.asking;
  works.mergedWithEdit(work, { thumb_url: '/turned', is_liked: true, capabilities: {} });
  expect([work.thumbUrl.value, work.liked.value, work.can('is_own')]).toEqual(['/turned', false, true]);
  // Fields are weighed one by one: the edit named `thumb_url`, so `/old` loses, but it didn't name
  // `like_count`, so 4 replaces 3.
  works.put({ ...listed, like_count: 4 }, before);
  expect([work.thumbUrl.value, work.likeCount.value]).toEqual(['/turned', 4]);
  works.put({ ...listed, thumb_url: '/turned-again' }, works.asking);
  expect(work.thumbUrl.value).toBe('/turned-again');
});

test('a work that was not to be found is back once a reply that was asked for later names it', () => {
  const works = new WorkStore({ session: new Session() });
  const before = works.asking;
  const work = works.ofId('a');
  work.delete();
  works.put({ image_id: 'a' }, before);
  expect(work.gone.value).toBe(true);
  // Even a record with `taken_down` brings the work back, as it was asked for after the deletion.
  works.put({ image_id: 'a', taken_down: true }, works.asking);
  expect(work.gone.value).toBe(false);
});
