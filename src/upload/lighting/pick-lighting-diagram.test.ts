/*
 * Checks that a gallery call without a result leads back to the source sheet, and that the second
 * round returns the chosen file.
 */
import { expect, test, vi } from 'vitest';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { testPhoto } from '../queue/test-uploads.ts';
import { UploadConfig, UploadToolSwitches } from '../upload-config.ts';
import { pickLightingDiagram } from './pick-lighting-diagram.tsx';

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory uses this array.
 */
const gallery = vi.hoisted((): unknown[] => []);
vi.mock('../gates/pick-gallery-images.ts', () => ({ pickGalleryImages: async () => gallery.shift() }));

test('where the question for the photos has used up the tap, the choice is offered again', async () => {
  const { app } = await testApp();
  const sources = ['file', 'file'];
  vi.spyOn(layers, 'open').mockImplementation(async () => sources.shift() as undefined);
  gallery.push(undefined, [testPhoto('lamp.jpg')]);
  const tools = new UploadToolSwitches(new UploadConfig(), true);
  expect(await pickLightingDiagram(app, [], tools)).toMatchObject({ fileName: 'lamp.jpg' });
  // An empty list proves that the sheet was opened twice.
  expect(sources).toEqual([]);
});
