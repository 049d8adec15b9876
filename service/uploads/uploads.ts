/*
 * Wires the upload area together: one `UploadDesk` and one `FinishedUploads` are made for each
 * call of `createUploads`, and the route groups share that desk. A request to publish passes the
 * desk's admission first and then runs inside `finished`, which the idempotency route asks by key.
 * `forget` hands the same test on to the three stores listed in it.
 */
import { type CreateArea, get, post } from '../core/area.ts';
import { archiveFor } from './archive.ts';
import { uploadConfig } from './config.ts';
import { UploadDesk } from './desk.ts';
import { draftRoutes } from './draft-routes.ts';
import { FinishedUploads } from './finished-uploads.ts';
import { libraryPage } from './library-page.ts';
import { poseRoutes } from './pose.ts';
import { publish } from './publish.ts';
import { similarityRoutes } from './similar/similarity-routes.ts';
import { ticketRoutes } from './tickets.ts';
import { videoRoutes } from './video/video-routes.ts';

/** Everything from drafts with their suggestions to the published work. */
export const createUploads: CreateArea = (context) => {
  const desk = new UploadDesk(context);
  const finished = new FinishedUploads(context);
  return {
    switches: { native_upload: true, native_upload_tools: true },
    forget: (hasLeft) => {
      for (const kept of [desk.drafts, desk.storing, finished]) kept.forget(hasLeft);
    },
    routes: [
      get('/api/app/v1/upload/config', ({ userId }) => uploadConfig(desk, userId)),
      get('/api/upload/original-archive/eligibility', ({ userId }) => archiveFor(desk.members, userId)),
      ...ticketRoutes(desk),
      ...draftRoutes(desk),
      ...libraryPage(desk),
      ...poseRoutes(desk),
      ...videoRoutes(desk),
      ...similarityRoutes(desk),

      post('/api/upload', (call) => {
        // Admission stands outside `once`, so a call that it refuses by throwing reaches neither
        // `finished` nor `publish`.
        desk.admit(call);
        return finished.once(call, () => publish(desk, call));
      }),
      get('/api/upload-idempotency', ({ userId, query }) => ({
        items: finished.find(userId, (query.get('keys') ?? '').split(',').filter(Boolean)),
      })),
      get('/api/image/:id/storage-status', ({ params: { id = '' }, userId }) => {
        const status = desk.storing.statusOf(id, userId);
        if (status) return status;
        // Reached only if `storing` has no status for the work. The result is dropped, so the
        // lookup matters only through its failure: if it throws, the client doesn't get "ready".
        desk.works.get(id, userId);
        return { status: 'ready', error_code: '' };
      }),
    ],
  };
};
