/*
 * The picking helper hands both choices to the injected image picker and returns its promise
 * untouched, so a rejection reaches the caller.
 */
import type { AppScope } from '../../app-scope.ts';
import type { PickedImage } from '../../platform/dependencies.ts';

export const openImageViewer = (app: AppScope, target: unknown): void => void [app, target];
export const pickImagesWithCameraPermission = (
  app: Pick<AppScope, 'deps'>,
  fromCamera: boolean,
  multiple: boolean,
): Promise<PickedImage[]> => app.deps.pickImages({ fromCamera, multiple });
