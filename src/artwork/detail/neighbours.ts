import type { AppScope } from '../../app-scope.ts';
import type { Work } from '../../images/work.ts';
import type { PickedImage } from '../../platform/dependencies.ts';

export const openImageViewer = (app: AppScope, target: unknown): void => void [app, target];
export const openArtworkEditor = async (app: AppScope, work: Work): Promise<void> => app.openPath(work.path);
export const pickImagesWithCameraPermission = (
  app: Pick<AppScope, 'deps'>,
  fromCamera: boolean,
  multiple: boolean,
): Promise<PickedImage[]> => app.deps.pickImages({ fromCamera, multiple });
