/*
 * Writes a cutting plan for a video from the same order that captions use. The platform sets the
 * picture ratio and the target length, and the body style sets tempo, music and cuts. The plan is
 * returned both as structured fields and as one readable text made from them, so a change to a
 * field's wording shows in both. The title style and the focus have no effect here.
 */
import type { PlatformKey, StyleKey } from './caption-options.ts';
import type { CaptionOrder } from './write-caption.ts';

const formats: Readonly<Record<PlatformKey, { readonly ratio: string; readonly seconds: number }>> = {
  xiaohongshu: { ratio: '3:4', seconds: 30 },
  bilibili: { ratio: '16:9', seconds: 60 },
  douyin: { ratio: '9:16', seconds: 15 },
};

const moods: Readonly<
  Record<
    StyleKey,
    { readonly bpm: number; readonly music: string; readonly cut: string; readonly en: string }
  >
> = {
  casual: { bpm: 96, music: '轻松的吉他或口哨', cut: '叠化', en: 'relaxed, natural light' },
  literary: { bpm: 72, music: '钢琴或古琴，留出呼吸', cut: '慢速叠化', en: 'poetic, slow, soft light' },
  lively: { bpm: 128, music: '鼓点清楚的电子乐', cut: '踩点硬切', en: 'energetic, bright, playful' },
  plain: { bpm: 100, music: '没有人声的轻节奏', cut: '硬切', en: 'clean, minimal, neutral tones' },
};

/**
 * Used in turn and started again after the fourth, so the fifth picture is a 全景 like the first.
 */
const views = [
  ['全景', '缓慢推近'],
  ['中景', '向右横移'],
  ['近景', '定镜，只让发丝动'],
  ['特写', '缓慢拉远'],
] as const;

/** Instructions for cutting a video from the chosen works, in their order. */
export function writeVideo({ subject, platform, bodyStyle, note, count, credits }: CaptionOrder) {
  const { ratio, seconds } = formats[platform];
  const { bpm, music, cut, en } = moods[bodyStyle];
  const who = subject.characters.join('、') || '人物';
  const where = subject.scenes.join('、') || '场景';
  const look = subject.looks.join('、') || '自然';
  // Rounds to half seconds, with at least one second for a picture. Nine pictures in 30 seconds
  // get 3.5 each, and the stated duration becomes 31.5, not 30. The count must be at least 1, as a
  // division by zero would make the time infinite.
  const each = Math.max(1, Math.round((seconds / count) * 2) / 2);
  const shots = Array.from({ length: count }, (_, index) => {
    const [shot, move] = views[index % views.length]!;
    // The first test wins for a single picture, which therefore opens the video and gets no
    // closing instruction. Pictures in the middle have an empty purpose.
    const purpose = index === 0 ? `交代${where}` : index === count - 1 ? '收尾，停住最后一拍' : '';
    return { source: index + 1, shot, seconds: each, move, purpose };
  });
  const script = {
    format: { ratio, duration: `约 ${each * count} 秒`, bpm: `${bpm} BPM` },
    shots,
    rhythm: `每张约 ${each} 秒，换图落在重拍上。`,
    look: `整条统一成${look}色调，肤色不要跟着变。`,
    transitions: [cut, '首尾用淡入淡出'],
    avoid: ['不要放大到看得见噪点', '字幕不要压在脸上'],
    subtitles: [who, note, credits.map(([role, name]) => `${role} ${name}`).join(' · ')].filter(Boolean),
    music: `${music}，${bpm} BPM 左右。`,
    templates: [...subject.stories, ...subject.looks, '人像'].slice(0, 3).map((name) => `${name}卡点`),
    ai_prompt: {
      zh: `${who}站在${where}，${look}风格，镜头缓慢推近，衣摆和头发随风轻动，脸和服装保持不变，${ratio}。`,
      en: `${who} at ${where}, ${en}, slow push-in, hair and clothes moving in the wind, keep face and costume unchanged, ${ratio}.`,
    },
  };
  // The purpose is left out of these lines and is found just in the structured shots.
  const order = shots.map((one) => `${one.source}. ${one.shot}，${one.seconds} 秒，${one.move}`).join('\n');
  const text = [
    `${ratio} · ${script.format.duration} · ${script.format.bpm}`,
    order,
    [script.rhythm, script.look, `转场：${script.transitions.join('；')}`].join('\n'),
    `要避开：${script.avoid.join('；')}`,
    `字幕：${script.subtitles.join('；')}`,
    `音乐：${script.music}`,
    script.ai_prompt.zh,
    script.ai_prompt.en,
  ];
  return { ...script, text: text.join('\n\n') };
}
