import { poseSketchUrl } from './diagrams.ts';
import type { Work } from './work.ts';

/** Fields that only single works have, by the works' titles. */
export const specialWorks: Readonly<Record<string, Partial<Work>>> = {
  月下持剑: {
    params: {
      lines: ['Sony A7M4 · 85mm F1.4', '1/200s · f/2.0 · ISO 400'],
      camera: 'Sony A7M4',
      lens: '85mm F1.4',
    },
    pose: {
      summary: '背光剪影，剑尖点地，重心在后脚。',
      steps: ['侧身站在圆形灯箱前，离灯箱两步。', '右手持剑，剑尖轻轻点地。', '下巴收一点，看向剑的方向。'],
      start: '先站稳，再抬剑。',
      note: '对着灯箱测光，人物自然成为剪影。',
      warning: '道具剑不要对着人。',
      sketchUrl: poseSketchUrl,
    },
  },
  落日沙脊: {
    params: { lines: ['1/500s · f/8 · ISO 100'], camera: '', lens: '' },
    areParamsPublic: false,
    isAi: true,
    hasAiLabel: true,
  },
  三月樱: {
    pose: {
      summary: '',
      steps: ['站在花枝下，抬头看最近的一朵。', '一只手扶着枝条，不要用力。'],
      start: '',
      note: '',
      warning: '',
      sketchUrl: '',
    },
  },
  湖面初亮: { isUnmeasured: true },
};
