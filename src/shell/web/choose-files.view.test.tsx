/*
 * Runs `chooseFilesForPage` in a browser with the real sheet for the source, and records the
 * options that reach the file picker. Where a case names a button, the sheet is answered with a
 * click; the other cases must get to the picker without a question.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { FilePickerOptions } from '../../platform/dependencies.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { showView } from '../../ui/test-view.ts';
import { chooseFilesForPage } from './choose-files.ts';

// Waits until no layer is left, so that a sheet from one test can't get in the way of the next.
afterEach(() => vi.waitUntil(() => layers.layers.length === 0));

/**
 * Blanks and capitals must make no difference, as entries are trimmed and put in lower case before
 * they are matched.
 */
const images = { acceptTypes: ['image/png', ' .JPG'] };
const videos = { acceptTypes: ['.mp4', ' .MOV '] };

// Each case gives its name, the request, the sheet's button or undefined, and the expected
// options. With the camera `multiple` is dropped.
test.each([
  ['videos', videos, undefined, { accept: 'video/*', capture: false }],
  ['a new video', { ...videos, capture: true }, undefined, { accept: 'video/*', capture: true }],
  [
    'a new picture or video',
    { acceptTypes: ['image/*', 'video/*'], capture: true },
    undefined,
    { accept: 'image/*', capture: true },
  ],
  ['images', { ...images, multiple: true }, 'source-gallery', { accept: 'image/*', multiple: true }],
  [
    'images, from the camera',
    { ...images, multiple: true },
    'source-camera',
    { accept: 'image/*', capture: true },
  ],
  ['anything', { acceptTypes: [' '] }, 'source-gallery', { accept: 'image/*,video/*', multiple: false }],
  [
    'a document',
    { acceptTypes: ['.pdf'] },
    'source-gallery',
    { accept: 'image/*,video/*,.pdf', multiple: false },
  ],
])('a page asks for %s', async (_, request, choice, expected) => {
  // The host draws the layers, so it must be there before the sheet's button can be clicked.
  showView(<LayerHost>.</LayerHost>);
  const asked: FilePickerOptions[] = [];
  const file = new File(['x'], 'x.png');
  const pickFiles = async (options: FilePickerOptions) => {
    asked.push(options);
    return [file];
  };
  // The request is spread last, so that its own values win over the defaults.
  const chosen = chooseFilesForPage({ pickFiles }, { multiple: false, capture: false, ...request });
  if (choice) await page.getByTestId(choice).click();
  expect(await chosen).toEqual([file]);
  expect(asked).toEqual([expected]);
});

test('nothing is picked when the question is put away', async () => {
  // Rejects, so that a call of the picker would fail the test.
  const pickFiles = () => Promise.reject(new Error('not asked for'));
  const chosen = chooseFilesForPage({ pickFiles }, { acceptTypes: [], multiple: false, capture: false });
  layers.back();
  expect(await chosen).toEqual([]);
});
