/*
 * Opens the resume dialog over a test service and changes the drafts behind it: first one is
 * readable, then it is unreadable, then none is left. Each `redetect` carries the change into the
 * open dialog, which must stay for the first two states and answer by itself after the third.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { showView } from '../../ui/test-view.ts';
import { TestUploadService, testPhoto } from '../queue/test-uploads.ts';
import { uploadQueueOf } from '../queue/upload-queue-of.ts';
import { uploadSettingsOf } from '../upload-settings-cache.ts';
import { DraftResuming } from './draft-resuming.ts';
import { showUploadResumeDialog } from './upload-resume-dialog.tsx';

test('the question about unfinished uploads goes once they were finished elsewhere', async () => {
  const service = new TestUploadService();
  const { app } = await testApp(service.answer);
  const queue = uploadQueueOf(app);
  await queue.api.createDraft(testPhoto('a.jpg'));
  const drafts = new DraftResuming(queue, uploadSettingsOf(app));
  await drafts.redetect();
  showView(<LayerHost>{null}</LayerHost>);
  onTestFinished(() => layers.closeAll());
  // Not awaited yet: the promise stays pending while the dialog is open, and the next steps need
  // it open.
  const answer = showUploadResumeDialog(drafts, '');
  await expect.element(page.getByTestId('upload-resume-message')).toHaveTextContent('还有 1 张图片');
  // The picture is unreadable for a while, so the question stays.
  service.unreadable.add([...service.drafts.keys()][0]!);
  await drafts.redetect();
  await expect.element(page.getByTestId('upload-resume-message')).toHaveTextContent('检测到 1 条');
  service.drafts.clear();
  await drafts.redetect();
  // No button was pressed: with 0 + 0 drafts the dialog's own effect answers.
  expect(await answer).toBe('resume');
});
