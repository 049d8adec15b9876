/*
 * Answers a picture and its tag ids with posing instructions, and charges credits for them. The
 * route turns the ids into lines of tag names and holds credits, then guide builds the answer from
 * those lines and the tables of texts. Settling comes last, as it needs the task that the hold
 * returned. The wording follows from the tags alone, not from what the picture shows.
 */
import { creditsOf } from '../billing/credits.ts';
import { tagLine, tagsOf } from '../catalog/tags.ts';
import { badRequest, type Json, post, type Route } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import { textOf } from '../core/values.ts';
import type { UploadDesk } from './desk.ts';
import { readPhoto } from './read-photo.ts';

/** Instructions for each pose, from the feet up. */
const guidance: Readonly<Record<string, readonly string[]>> = {
  正面: ['双脚前后错开，重心放在后脚。', '肩膀放松，双手轻轻交叠在身前。', '下巴收一点，平视镜头。'],
  侧身: ['身体转向一侧，前脚脚尖朝外。', '靠近镜头的手臂离开腰线。', '只把脸转回镜头三分之一。'],
  回眸: ['先背对镜头向前走两步。', '上半身不动，从肩膀开始回头。', '视线越过肩头停一拍。'],
  席地: ['坐在地上，一条腿收起，一条腿放平。', '一只手撑在身后，背挺直。', '下巴微抬，看向光来的方向。'],
  椅子: ['只坐椅面的前三分之一。', '膝盖并拢偏向一侧。', '双手搭在膝上，肩膀放低。'],
  台阶: ['坐在台阶一侧，双脚踩不同的两级。', '手肘轻搭在高的那条腿上。', '身体前倾一点，看向镜头。'],
  奔跑: ['从画面外起跑，跑三步经过标记点。', '手臂摆开，抓住裙摆或衣角。', '笑着看向前方，不看脚下。'],
  转身: ['双脚站稳，先把重心移到轴心脚。', '甩动衣摆，身体转半圈。', '转到侧面时看镜头。'],
  跳跃: ['屈膝下蹲，手臂向后。', '向上跳时收起小腿。', '到最高点再打开双手。'],
};
const general = ['先站稳，再加手部动作。', '肩膀放松，看向镜头旁边。'];

/** Advice for the photographer, by kind of scene. */
const notes: Readonly<Record<string, string>> = {
  室内: '靠近窗边，用侧光拍出轮廓。',
  自然: '机位放低，给天空和地面留出层次。',
  城市: '用长一点的焦段压住背景里的行人。',
  漫展: '找一面干净的墙，离背景至少两米。',
};

/** Builds the instructions from the picture's tags. */
function guide(lines: readonly (readonly string[])[]): Json {
  const below = (root: string) => lines.filter(([name]) => name === root);
  // The last name of a line is the most specific: a line from 姿势 to 回眸 gives 回眸.
  const poses = below('姿势').map((line) => line.at(-1)!);
  const [scene = []] = below('场景');
  // Poses without an entry in the table stay in the summary but add no steps. If none is left, the
  // general steps are used.
  const known = poses.filter((pose) => guidance[pose]);
  const place = scene.at(-1);
  return {
    pose_summary: poses.length > 0 ? `${poses.join('、')}${place ? `，在${place}` : ''}` : '自然站姿',
    guidance_start: place ? `先在${place}里找好站位，再开始动作。` : '先找好站位，再开始动作。',
    guidance_steps: (known.length > 0 ? known.flatMap((pose) => guidance[pose]!) : general).map(
      (text, index) => ({ text: `${index + 1}. ${text}` }),
    ),
    photographer_note: scene.map((name) => notes[name]).find(Boolean) ?? '',
    warning: poses.includes('跳跃') || poses.includes('台阶') ? '注意脚下，确认地面不滑。' : '',
  };
}

/** Plays the AI that describes a pose, for credits. The same picture with the same tags is charged once. */
export const poseRoutes = ({ context }: UploadDesk): Route[] => [
  post('/api/pose/analyze', async ({ body, files, userId }) => {
    const picture = files.find(({ field }) => field === 'image');
    if (!picture) throw badRequest('请选择一张图片。');
    // The result isn't needed. Reading throws for an empty, oversized, unsupported or truncated
    // file, here before any credits are held.
    await readPhoto(picture);
    const ids = [
      ...new Set(
        textOf(body.tag_ids)
          .split(',')
          .flatMap((id) => wholeOf(id) ?? []),
      ),
    ];
    const tags = tagsOf(context.store);
    const lines = ids.map((id) => tagLine(tags, id).map(({ name_zh }) => name_zh));
    const credits = creditsOf(context);
    // Sorting makes the key the same for any order of the ids. It changes the array in place, but
    // the lines were built before and keep the order sent.
    const key = `${picture.hash} ${ids.sort((one, other) => one - other)}`;
    const task = credits.hold(userId, 'pose_analysis', key);
    const pose = guide(lines);
    // Two different tags cost 4 + 2 = 6. Repeated ids were dropped by the Set and add nothing.
    credits.settle(task, 4 + ids.length);
    return { pose };
  }),
];
