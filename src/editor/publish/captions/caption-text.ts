/*
 * Turns the JSON of a generated caption or of video instructions into plain text for showing and
 * copying. Captions become one string with blank lines between the parts. Video instructions
 * become a fixed list of heading and text pairs; a heading stays in the list even if its text is
 * empty, so the caller has to cope with empty texts.
 */
import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  type JsonObject,
  textOrEmpty,
} from '../../../values/json.ts';

export const hashtagLine = ({ hashtags }: JsonObject): string =>
  asStringList(hashtags)
    .map((tag) => `#${tag}`)
    .join(' ');

/**
 * Empty parts are dropped before joining, so no joiner is doubled: 'a', '' and 'b' give one gap
 * between a and b, not two.
 */
const joined = (parts: readonly unknown[], joiner: string): string =>
  parts.map(textOrEmpty).filter(Boolean).join(joiner);

/** The whole post as text: the first title, the body, the credits and the hashtags. */
export const captionCopyText = (caption: JsonObject): string =>
  joined([asStringList(caption.titles)[0], caption.body, caption.credits_line, hashtagLine(caption)], '\n\n');

const listed = (items: unknown): string =>
  asStringList(items)
    .map((item) => `· ${item}`)
    .join('\n');

function shotText({ source, shot, seconds, move, purpose }: JsonObject, index: number): string {
  const head = `${index + 1}. 第 ${textOrEmpty(source)} 张 · ${textOrEmpty(shot)} · ${textOrEmpty(seconds)} 秒`;
  const why = textOrEmpty(purpose);
  // An empty purpose takes its brackets with it, as `why && …` is then the empty string.
  return `${head}\n${textOrEmpty(move)}${why && `（${why}）`}`;
}

/** The instructions for cutting a video, as headings with their texts. */
export function videoSections(video: JsonObject): readonly (readonly [title: string, text: string])[] {
  const { ratio, duration, bpm } = asJsonMap(video.format);
  const { zh, en } = asJsonMap(video.ai_prompt);
  // Joined first, so that an empty list becomes an empty string and its label is left out below as
  // well.
  const transitions = asStringList(video.transitions).join('；');
  const templates = asStringList(video.templates).join('、');
  return [
    ['画幅与时长', joined([ratio, duration, bpm], '　·　')],
    ['镜头顺序', asJsonMapList(video.shots).map(shotText).join('\n')],
    ['节奏、调色与转场', joined([video.rhythm, video.look, transitions && `转场：${transitions}`], '\n')],
    ['要避开', listed(video.avoid)],
    ['字幕', listed(video.subtitles)],
    ['音乐与模板', joined([video.music, templates && `模板搜索词：${templates}`], '\n')],
    ['图生视频提示词', joined([zh, en], '\n\n')],
  ];
}
