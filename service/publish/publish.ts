import { type CreateArea, get } from '../core/area.ts';
import { editorSettings } from './editor-settings.ts';

/** The publishing assistant with its editor. */
export const createPublish: CreateArea = () => ({
  switches: { native_publish_edit: true },
  routes: [
    get('/api/app/v1/publish/config', () => ({
      limits: { max_images: 9, note_max: 100 },
      edit: editorSettings,
    })),
  ],
});
