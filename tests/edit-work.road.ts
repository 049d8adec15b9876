/*
 * Edits a work as its owner, then searches for the tag just added and expects this one work. Place
 * and turn are each confirmed on the screen before the tag is entered, and the search begins only
 * after the edit is saved and the work closed.
 */
import { expect, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

const imageId = '202609180028';

test('a work is found by a tag that its owner has just added; its place and its turn are saved before', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ path: `?link=https://www.tavlo.test/artwork/${imageId}` });
  const on = (id: string | RegExp) => seen(page, id);
  const tap = (id: string | RegExp) => on(id).first().tap();
  await tap('detail-expand');
  await tap('admin-edit');
  await tap('edit-place-clear');
  await on('edit-place-input').fill('西湖');
  // The digit keeps the match off edit-place-clear and edit-place-input, which begin alike.
  await tap(/^edit-place-\d/);
  await on('edit-place-chosen').waitFor();
  await tap('edit-rotate-right');
  // The turn reports its own save here, ahead of the tap on tag-edit-save.
  await on('tag-edit-status').getByText('图片已旋转并保存').waitFor();
  await tap(/^edit-tag-add-/);
  await on(/^tag-add-name-/).fill('红拂女');
  await tap(/^tag-add-submit-/);
  await on(/^selected-tag-/)
    .getByText('红拂女')
    .waitFor();
  await tap('tag-edit-save');
  await on('snack-message').getByText('已保存').waitFor();
  await page.getByText('西湖').first().waitFor();

  await tap('detail-close');
  await tap('tab-search');
  await on('search-grid').waitFor();
  await on('search-query').fill('红拂女');
  await on('search-query').press('Enter');
  const found = on(/^masonry-/);
  await expect.poll(() => found.count()).toBe(1);
  expect(await found.getAttribute('data-testid')).toBe(`masonry-${imageId}`);
});
