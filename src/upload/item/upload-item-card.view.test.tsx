/*
 * Runs the real upload list in a browser against a test service. One test taps twice on a button
 * that makes the next picture's card appear in the same place, and checks that only the first
 * picture is affected. The other selects the last of seven pictures and checks that its thumbnail
 * is scrolled into view. Both start from `openBatch`, which returns once the pictures are ready.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { uprightPhoto } from '../../images/pixels/test-photo.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import { showView, tapTwice } from '../../ui/test-view.ts';
import { TestUploadService, testTags } from '../queue/test-uploads.ts';
import { uploadQueueOf } from '../queue/upload-queue-of.ts';
import { UploadList } from '../screen/batch-upload-screen.tsx';
import { BatchUploadState } from '../screen/batch-upload-state.ts';
import { UploadConfig } from '../upload-config.ts';

const on = (id: string) => page.getByTestId(id);

/** The page's list with `count` pictures, uploaded and ready to be published. */
async function openBatch(count: number) {
  // A fixed, phone-sized page: the row of seven thumbnails and the positions of the taps depend on
  // its width.
  await page.viewport(360, 740);
  onTestFinished(() => layers.closeAll());
  const { app, phone } = await testApp(new TestUploadService().answer);
  await phone.storage.write('draft_owner_v1', '1');
  const queue = uploadQueueOf(app);
  // The batch gets its configuration and tags before the files are added below.
  queue.batch.prepare(new UploadConfig({ tools: {} }), testTags, true);
  const screen = new BatchUploadState(app, () => {});
  onTestFinished(() => screen.close());
  const blob = await uprightPhoto(160, 120);
  queue.addPickedFiles(Array.from({ length: count }, (_, index) => ({ name: `${index}.jpg`, blob })));
  showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <FeaturePage title="上传" onBack={() => {}}>
          <UploadList screen={screen} />
        </FeaturePage>
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  // An error message takes the place of the stage, so a failed upload shows its reason in the
  // test's output. The set folds equal entries: three ready pictures give just one `ready`.
  const stages = () => new Set(queue.items.value.map(({ now }) => now.errorMessage || now.stage));
  await expect.poll(stages).toEqual(new Set(['ready']));
  return { queue, screen };
}

// Removing takes u1 out of the list, while submitting leaves it there as sent. If the second tap
// got through, u2 would be missing or sent as well.
test.each([
  ['upload-remove', ['u2 ready', 'u3 ready']],
  ['upload-submit', ['u1 sent', 'u2 ready', 'u3 ready']],
])('a double tap on %s means one picture, not the next one too', async (button, left) => {
  const { queue } = await openBatch(3);
  queue.tags.toggleItemTag(queue.items.value[0]!, 11);
  await expect.element(on(button)).toBeEnabled();
  // A new card ignores taps for a moment.
  await new Promise((done) => setTimeout(done, 500));
  // The point is measured once and both taps use it, so the second one lands on whatever card is
  // there by then.
  const { x, y, width, height } = on(button).element().getBoundingClientRect();
  await tapTwice([x + width / 2, y + height / 2]);
  await expect.element(on('upload-item-u2')).toBeVisible();
  // Gives a wrongly accepted second tap time to take effect before the states are read.
  await new Promise((done) => setTimeout(done, 100));
  const states = queue.items.value.map(({ id, now }) => `${id} ${now.submitRequested ? 'sent' : now.stage}`);
  expect(states).toEqual(left);
});

test('in a long row the picture that comes next is in sight', async () => {
  const { queue, screen } = await openBatch(7);
  // Index 6 is the seventh and last picture, the one farthest from the start of the row.
  screen.select(queue.items.value[6]);
  const edges = () => {
    const { left, right } = on('upload-thumb-6').element().getBoundingClientRect();
    return left >= 0 && right <= innerWidth;
  };
  // Polled, because the row may need some frames to scroll.
  await expect.poll(edges).toBe(true);
});
