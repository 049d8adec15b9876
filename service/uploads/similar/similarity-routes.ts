import { get, notFound, post, type Route } from '../../core/area.ts';
import { textsOf } from '../../core/values.ts';
import type { UploadDesk } from '../desk.ts';
import { SimilarityChecks } from './similarity-checks.ts';

const path = '/api/upload-similarity';

/** Checks whether drafts were uploaded before. Clients start a check, and then ask how far it is. */
export const similarityRoutes = (desk: UploadDesk): Route[] => {
  const checks = new SimilarityChecks(desk);
  return [
    post(path, ({ body, userId }) => ({ token: checks.start(userId, textsOf(body.draft_ids)) })),
    get(`${path}/:token`, ({ params, userId }) => {
      const status = checks.find(userId, params.token);
      if (!status) throw notFound('这次检查已经结束，请重新检查。');
      return { ...status, message: '' };
    }),
  ];
};
