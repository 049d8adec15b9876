/*
 * Puts the caption routes together with one route that serves the caption options and the editor
 * settings in a single answer, and passes the forgetting of users on to the captions.
 */
import { type CreateArea, get } from '../core/area.ts';
import { captionOptions } from './caption-options.ts';
import { captionRoutes, forgetCaptions } from './caption-routes.ts';
import { editorSettings } from './editor-settings.ts';

/** The publishing assistant and the photo editor's settings. */
export const createPublish: CreateArea = (context) => ({
  switches: { native_publish_edit: true },
  forget: (hasLeft) => forgetCaptions(context, hasLeft),
  routes: [
    get('/api/app/v1/publish/config', () => ({ ...captionOptions, edit: editorSettings })),
    ...captionRoutes(context),
  ],
});
