/*
 * Serves the steps from a film to its pictures: the upload returns a token, the analysis trades it
 * for a second token with a list of frame addresses, and each frame is fetched by its number. One
 * `Videos` object holds the state and matches the user on each later request. Deleting the
 * analysis removes the frames but keeps the film; deleting the upload removes both.
 */
import { badRequest, get, post, RawReply, type Route, remove } from '../../core/area.ts';
import type { UploadDesk } from '../desk.ts';
import { hasFfmpeg } from './ffmpeg.ts';
import { Videos } from './videos.ts';

const mostVideoBytes = 500 * 1024 * 1024;
const analysisPath = '/api/video/analysis';

/** The config of the video tool. The switch `video_entry` hides it from the upload page. */
export const videoTool = ({ video_entry: isWanted = true }: Readonly<Record<string, unknown>>) => ({
  enabled: hasFfmpeg,
  entry_enabled: hasFfmpeg && isWanted === true,
  suffixes: ['.mp4', '.mov', '.m4v'],
  max_bytes: mostVideoBytes,
});

/** Takes pictures from a film: clients upload it whole, and then fetch the frames one by one. */
export const videoRoutes = (desk: UploadDesk): Route[] => {
  const videos = new Videos(desk.context);
  // The routes exist even without ffmpeg. An analysis then ends as `video_unreadable`, because
  // `runProgram` throws.
  if (!hasFfmpeg)
    desk.context.log('Uploads offer no pictures from videos: ffmpeg is missing. Install it and start again.');
  return [
    post('/api/video/upload', (call) => {
      desk.admit(call);
      const file = call.files.find((one) => one.field === 'video');
      // Covers a missing field as well as a file of zero bytes.
      if (!file?.size) throw badRequest('请选择一个视频。');
      if (file.size > mostVideoBytes) throw badRequest('视频太大，单个不能超过 500 MB。', 'file_too_large');
      return { upload_token: videos.add(call.userId, file) };
    }),
    post('/api/video/analyze', async ({ body, userId }) => {
      const { token, times } = await videos.analyse(userId, body.upload_token);
      // Places count from 0 but frames from 1, so the first address ends in `/frames/1` and leads
      // to `1.jpg`.
      const items = times.map((time, place) => ({
        url: `${analysisPath}/${token}/frames/${place + 1}`,
        time,
      }));
      return { token, items };
    }),
    get(`${analysisPath}/:token/frames/:place`, ({ params, userId }) => {
      // Text that is no number becomes `NaN`; as there is no `NaN.jpg`, the reply is 404.
      const file = videos.frame(userId, params.token, Number(params.place));
      return new RawReply(200, { 'content-type': 'image/jpeg', 'cache-control': 'no-store' }, file);
    }),
    remove(`${analysisPath}/:token`, async ({ params, userId }) => {
      await videos.removeAnalysis(userId, params.token);
      return {};
    }),
    remove('/api/video/upload/:token', async ({ params, userId }) => {
      await videos.removeUpload(userId, params.token);
      return {};
    }),
  ];
};
