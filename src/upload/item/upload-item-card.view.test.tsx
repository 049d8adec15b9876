import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { uprightPhoto } from '../../images/pixels/test-photo.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { showView, tapTwice } from '../../ui/layers/show-view.ts';
import { TestUploadService, testTags } from '../queue/test-uploads.ts';
import { uploadQueueOf } from '../queue/upload-queue-of.ts';
import { BatchUploadState } from '../screen/batch-upload-state.ts';
import { UploadConfig } from '../upload-config.ts';
import { UploadItemCard } from './upload-item-card.tsx';

const on = (id: string) => page.getByTestId(id);

function SelectedCard({ screen }: { screen: BatchUploadState }) {
  const item = screen.selected.item.value;
  return item ? <UploadItemCard key={item.id} screen={screen} item={item} /> : null;
}

async function openCard(count: number) {
  await page.viewport(360, 740);
  onTestFinished(() => layers.closeAll());
  const { app, phone } = await testApp(new TestUploadService().answer);
  await phone.storage.write('tavlo_draft_owner_v1', '1');
  const queue = uploadQueueOf(app);
  queue.prepare(new UploadConfig({ tools: {} }), testTags, true);
  const screen = new BatchUploadState(app, () => {});
  onTestFinished(() => screen.close());
  const blob = await uprightPhoto(160, 120);
  queue.addPickedFiles(Array.from({ length: count }, (_, index) => ({ name: `${index}.jpg`, blob })));
  showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <SelectedCard screen={screen} />
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  const stages = () => new Set(queue.items.value.map(({ now }) => now.errorMessage || now.stage));
  await expect.poll(stages, { timeout: 15_000 }).toEqual(new Set(['ready']));
  return { queue, screen };
}

test('a double tap takes one picture out of the queue, not the next one too', async () => {
  const { queue } = await openCard(3);
  await expect.element(on('upload-remove')).toBeEnabled();
  const { x, y, width, height } = on('upload-remove').element().getBoundingClientRect();
  await tapTwice([x + width / 2, y + height / 2]);
  await expect.poll(() => queue.items.value.length).toBe(2);
  await expect.element(on('upload-item-u2')).toBeVisible();
  await new Promise((done) => setTimeout(done, 100));
  expect(queue.items.value.map(({ id }) => id)).toEqual(['u2', 'u3']);
});
