/*
 * Builds the routes through which owners alter or remove their works. The handlers that change a
 * work get it from `edited`, which passes the path id and the caller's id to `works.editable`,
 * then write straight to the object that comes back. Replies are built after the change, so they
 * show the new state. Picture changes go through `marked` and `turned`, whose result replaces
 * `work.picture`.
 */
import { badRequest, type Call, get, type Json, post, put, type Route, remove } from '../core/area.ts';
import { openAddress, withdrawFile, withoutTraces } from '../core/picture-files.ts';
import { readFlag, wholeOf } from '../core/read-fields.ts';
import { describePose } from './describe-work.ts';
import type { WorkDesk } from './desk.ts';
import { marked, turned } from './picture.ts';
import { readTags } from './read-tags.ts';
import type { Work } from './work.ts';

/** What owners change about their works. */
export const editRoutes = (desk: WorkDesk): Route[] => {
  const { works, accounts } = desk;
  const { store } = desk.context;

  const edited = ({ params, userId }: Call): Work => works.editable(params.id ?? '', userId);
  // Both lighting routes end here, the removal with an empty address. The old file has to be
  // withdrawn before the assignment, because `lightingUrl` is the only thing here that tells which
  // file it was.
  const setLighting = (work: Work, address: string): Json => {
    withdrawFile(store, work.lightingUrl);
    work.lightingUrl = address;
    return { lighting_url: address };
  };

  return [
    put('/api/image/:id', (call) => {
      const work = edited(call);
      const { body, userId } = call;
      work.tags = readTags(store, body.tags);
      if (body.watermark !== undefined) {
        const maker = accounts.get(userId);
        const kind = maker.preferences.watermark === 'id' ? 'id' : 'nickname';
        const isWanted = readFlag(body, 'watermark');
        // The picture is replaced only when the wish differs from its present state. Sending true
        // for a marked work therefore keeps its mark, even if the maker's preference has since
        // moved from nickname to id.
        if (isWanted !== Boolean(work.picture.mark)) {
          work.picture = marked(work.picture, maker, isWanted ? kind : 'none');
        }
      }
      if (body.is_ai_artwork !== undefined) {
        work.isAi = readFlag(body, 'is_ai_artwork');
        // When the maker says that no AI was at work, the AI label in the file goes too.
        work.hasAiLabel = work.isAi && work.hasAiLabel === true;
      }
      return { image: desk.describeDetail(work, userId) };
    }),

    remove('/api/image/:id', ({ params, userId }) => {
      works.remove(works.own(params.id ?? '', userId));
      return {};
    }),

    post('/api/image/:id/rotate', (call) => {
      const work = edited(call);
      const degrees = wholeOf(call.body.degrees);
      if (degrees !== 90 && degrees !== -90) throw badRequest('图片只能左转或右转 90°。');
      work.picture = turned(work.picture, degrees);
      return { image: desk.describeDetail(work, call.userId), processing: false };
    }),

    get('/api/image/:id/shooting-params', (call) => ({ public: edited(call).areParamsPublic })),
    put('/api/image/:id/shooting-params', (call) => {
      const work = edited(call);
      work.areParamsPublic = readFlag(call.body, 'public');
      return { public: work.areParamsPublic };
    }),

    post('/api/image/:id/lighting', async (call) => {
      const file = call.files.find((one) => one.field === 'file');
      if (!file) throw badRequest('请选择一张灯位图。');
      const { bytes, ending } = await withoutTraces(file);
      // Arguments are evaluated from left to right, so if `edited` throws, no bytes have been
      // stored yet.
      return setLighting(edited(call), openAddress(store.keepBytes(bytes, ending)));
    }),
    remove('/api/image/:id/lighting', (call) => setLighting(edited(call), '')),

    remove('/api/image/:id/pose', (call) => {
      edited(call).pose = null;
      return { ...describePose(null), pose_updated_at: null, pose_model_name: null };
    }),
  ];
};
