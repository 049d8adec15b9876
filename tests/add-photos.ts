import type { Page } from 'playwright';
import { seen } from './tavlo.ts';

interface Photo {
  readonly name: string;
  readonly mimeType: string;
  readonly buffer: Buffer;
}

/** Opens the upload page from the tab bar and picks these, whatever it asks on the way. */
export async function addPhotos(page: Page, photos: readonly Photo[]): Promise<void> {
  const on = (id: string) => seen(page, id);
  page.once('filechooser', (picker) => void picker.setFiles([...photos]));
  await on('tab-upload').tap();
  // The question about settings comes before the picker or after it, as soon as the service has asked for it.
  const question = on('first-upload-confirm');
  const ways = question.or(on('upload-pick-gallery'));
  for (const list = on('upload-list'); !(await list.isVisible()); ) {
    await ways.or(list).first().waitFor();
    if (await list.isVisible()) break;
    await ways.first().tap();
    await question.waitFor({ state: 'hidden' });
  }
}

/**
 * The app asks early what uploads need, its drafts last. Who taps before that has the picker for photos at once, and
 * questions and other ways come after it.
 */
export const uploadsAreReady = (page: Page) =>
  page.waitForFunction(() =>
    performance.getEntriesByType('resource').some(({ name }) => name.includes('/upload-drafts')),
  );
