/*
 * Drives `ReferenceCompareState` with queue items in a test app, and checks what it keeps from
 * picture to picture, how it follows changes in the work store, and what it answers when an
 * analysis is wanted. Messages and dialogs are replaced by mocks that note their texts in one
 * list.
 */
import { expect, test, vi } from 'vitest';
import { worksOf } from '../../artwork/work-store.ts';
import { testApp } from '../../test-app.ts';
import { readQueueItem } from '../reference-queue.ts';
import { ReferenceCompareState } from './reference-compare-state.ts';

/**
 * `vi.mock` is moved above the imports, so the list that its factories use has to be created up
 * there too.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));
// Resolves to `undefined`, which is falsy like a refusal: only the label of the offered button is
// noted.
vi.mock('../../ui/layers/dialogs.tsx', () => ({
  showConfirmDialog: async ({ confirmLabel }: { confirmLabel: string }) => void said.push(confirmLabel),
}));

const diagram = { has_lighting: true, lighting_url: '/diagram' };

test('a diagram belongs to its own picture, the mirror to all', async () => {
  const { app } = await testApp();
  const items = [diagram, diagram, { ...diagram, lighting_url: '' }, { lighting_url: '/diagram' }];
  const state = new ReferenceCompareState(app, items.map(readQueueItem), 0);
  state.toggleMirror();
  state.toggleLighting();
  const seen = [state.showsLighting.value];
  // Each press notes whether a diagram shows and whether there is one. The second picture gives
  // false and true: it has a diagram, but only the first one's was opened. The third lacks an
  // address and the fourth `has_lighting`. The fourth press finds no further picture, so the place
  // stays 3.
  for (const _ of items) {
    state.row.press('ArrowRight');
    seen.push(state.showsLighting.value, state.diagram.value !== '');
  }
  expect(seen).toEqual([true, false, true, false, false, false, false, false, false]);
  expect([state.place.value, state.isMirrored.value]).toEqual([3, true]);
});

test('an analysis made on the work’s page meanwhile counts, and a like given there stays', async () => {
  const { app } = await testApp();
  const state = new ReferenceCompareState(app, [readQueueItem({ image_id: 7, is_liked: false })], 0);
  expect(state.work.poseGuidance).toBeUndefined();
  const works = worksOf(app.api);
  const work = works.ofId('7');
  await works.changing(work, async () => work.react({ liked: true }));
  // This answer brings the pose but says nothing of likes, so the like from before must survive
  // it.
  works.put({ image_id: 7, pose: { summary: '转身' } }, works.asking, { isDetail: true });
  expect([state.work, state.work.poseGuidance?.summary, state.work.liked.value]).toEqual([
    work,
    '转身',
    true,
  ]);
});

// Rights that are told but lack `can_pose_generate` rule the offer out; rights that are missing
// altogether don't.
test.each([
  ['the own work', { capabilities: { can_pose_generate: true } }, '去详情'],
  ['a work whose rights the queue does not tell', {}, '去详情'],
  ['a picture that was taken down', { image_url: '' }, '这张图不可见。'],
  ['a work of somebody else', { capabilities: { can_like: true } }, '这张图还没有动作分析。'],
])('an analysis is offered where it can be made: %s', async (_, item, answer) => {
  const { app } = await testApp();
  const state = new ReferenceCompareState(app, [readQueueItem({ image_id: 7, ...item })], 0);
  // The list outlives each case, so earlier answers have to go first.
  said.length = 0;
  await state.offerAnalysis(state.work);
  expect(said).toEqual([answer]);
});

test('a zoomed picture is mirrored where it is looked at, and a diagram never', async () => {
  const { app } = await testApp();
  const state = new ReferenceCompareState(app, [readQueueItem(diagram)], 0);
  const { zoom } = state.row;
  zoom.layOut({ width: 100, height: 100 });
  zoom.zoomBy(2, { x: 0, y: 0 });
  state.toggleMirror();
  // Doubling at the corner of a 100 by 100 area moves the picture by 50 both ways. Mirroring flips
  // only x, to -50, which keeps the same part in view.
  expect(zoom.placement.value).toEqual({ scale: 2, x: -50, y: 50 });
  state.toggleLighting();
  zoom.zoomBy(2, { x: 0, y: 0 });
  state.toggleMirror();
  // The scale is 2 and not 4, as the diagram starts unzoomed, and x keeps its sign.
  expect(zoom.placement.value).toEqual({ scale: 2, x: 50, y: 50 });
});
