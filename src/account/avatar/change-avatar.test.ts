/*
 * Runs changeAvatar twice with faked sheets and a faked picker, first coming back from the camera
 * without a picture and then with one.
 */
import { expect, test, vi } from 'vitest';
import type { AppDependencies, PickedImage } from '../../platform/dependencies.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { changeAvatar } from './change-avatar.ts';

/**
 * Mocks are moved above the imports, so the array they write to must be hoisted too.
 */
const said = vi.hoisted((): string[] => []);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));

test('the camera takes pictures also where the site may not use it, and after turning back from it', async () => {
  const { app, phone } = await testApp();
  const photo = { name: 'photo.jpg', blob: new Blob(['photo']) } as PickedImage;
  const pickImages = vi.fn(async (): Promise<PickedImage[]> => []);
  Object.assign(phone.deps, {
    queryPermission: async () => 'denied',
    pickImages,
  } satisfies Partial<AppDependencies>);
  const open = vi.spyOn(layers, 'open');
  const takePicture = async () => {
    open.mockResolvedValueOnce(true).mockResolvedValueOnce(undefined);
    await changeAvatar(app, new AbortController().signal);
  };
  await takePicture();
  // The first run ends before cropping and leaves its second answer queued. Unless that is
  // dropped, the next run would take it as a closed source sheet and stop.
  open.mockReset();
  pickImages.mockResolvedValue([photo]);
  await takePicture();
  expect(pickImages.mock.calls).toEqual(Array(2).fill([{ fromCamera: true, multiple: false }]));
  // The first sheet asks for camera or gallery, the second one crops the picture.
  expect([open.mock.calls.length, said]).toEqual([2, []]);
});
