/*
 * Holds the fixed texts of the articles and announcements, and the types of the blocks that an
 * article's body is built from. Small helpers turn plain strings into blocks, so a text spells out
 * span objects only where it needs marks, links or other settings. All of it is built once, when
 * the module loads, which is why the helpers stand above the arrays that call them. Six short
 * notes at the end of the list are generated: their ids run from 6 down to 1 and their ages from
 * 24 to 69 days.
 */
import { pictureUrl } from '../samples/pictures.ts';
import { yearOfShoots } from './year-of-shoots.ts';

/** A run of text with its marks, or a small picture in the line. */
export interface Span {
  readonly text?: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly strike?: boolean;
  readonly code?: boolean;
  readonly href?: string;
  readonly external?: boolean;
  /**
   * Stands in place of the text: the picture span below has no `text`, so code that reads spans
   * has to allow for its absence.
   */
  readonly img?: { readonly src: string };
}

/**
 * Told apart by `type`. A quote holds blocks and can therefore nest to any depth, while list items
 * hold spans only, so a list cannot contain another list.
 */
export type Block =
  | { readonly type: 'h'; readonly level: number; readonly spans: readonly Span[] }
  | { readonly type: 'p'; readonly spans: readonly Span[] }
  | {
      readonly type: 'list';
      readonly ordered: boolean;
      readonly start?: number;
      readonly items: readonly (readonly Span[])[];
    }
  | { readonly type: 'quote'; readonly blocks: readonly Block[] }
  | { readonly type: 'code'; readonly text: string }
  | { readonly type: 'hr' }
  | { readonly type: 'img'; readonly src: string; readonly alt: string };

export interface Article {
  readonly id: number;
  /**
   * Days before the moment kept as the service's beginning. `Editorial` subtracts them from that
   * moment and does not sort, so the entries must already stand in rising order of this number.
   */
  readonly daysAgo: number;
  readonly title: string;
  readonly summary: string;
  readonly cover: string;
  readonly blocks: readonly Block[];
}

/**
 * Adds before it turns the sum into a string, so `picture(7)` asks for the id '202609180007'. The
 * ids stay far below the largest integer that a number holds exactly.
 */
const picture = (number: number, size?: string) => pictureUrl(String(202609180000 + number), size);
const plain = (text: string): Span[] => [{ text }];
const p = (...spans: (Span | string)[]): Block => ({
  type: 'p',
  spans: spans.map((span) => (typeof span === 'string' ? { text: span } : span)),
});
const h = (text: string, level = 2): Block => ({ type: 'h', level, spans: plain(text) });
const list = (...items: string[]): Block => ({ type: 'list', ordered: false, items: items.map(plain) });

/**
 * Uses every kind of block and every field of a span at least once, with a quote inside a quote
 * and a numbered list that starts at 4. It is thus the article to look at after a change in how
 * blocks are shown.
 */
const backlight: readonly Block[] = [
  p(
    '剪影好看，不是因为黑，而是因为',
    { text: '边缘干净', bold: true },
    '。这篇讲怎么用一只圆形灯箱拍出',
    { text: '《月下持剑》', href: '/artwork/202609180009' },
    '那样的画面。',
  ),
  h('器材'),
  list('一只直径 1.2 米的圆形灯箱', '黑色吸光布，挡住地面反光', '三脚架'),
  h('步骤', 3),
  {
    type: 'list',
    ordered: true,
    items: [
      plain('灯箱放在人物身后两步。'),
      [{ text: '对着灯箱测光，先用 ' }, { text: 'f/2.0 1/200s', code: true }, { text: '。' }],
      plain('让衣摆和剑离开身体，轮廓才清楚。'),
    ],
  },
  {
    type: 'quote',
    blocks: [
      p({ text: '先站稳，再抬剑。', italic: true }),
      { type: 'quote', blocks: [p('道具剑不要对着人。')] },
    ],
  },
  p('没有灯箱，街上的霓虹也能当背景光：'),
  { type: 'img', src: picture(7), alt: '霓虹前的撑伞剪影' },
  {
    type: 'code',
    text: '快门 1/200s\n光圈 f/2.0\nISO  400\n白平衡 5600K，后期再往蓝色推一点，直到人物的边缘和背景分开为止',
  },
  { type: 'hr' },
  h('常见问题', 4),
  {
    type: 'list',
    ordered: true,
    start: 4,
    items: [plain('人物发灰：背景光漏到了前面。'), plain('边缘发虚：人物离灯箱太近。')],
  },
  p(
    { text: '补一只正面灯', strike: true },
    ' 不用补光。更多写法见',
    { text: '使用手册', href: '/manual' },
    '，灯箱的尺寸表在',
    { text: '厂家网站', href: 'https://example.com/softbox', external: true },
    '。',
    { img: { src: picture(8, 'thumb') } },
  ),
];

const short = (text: string, ...points: string[]): readonly Block[] => [p(text), list(...points)];

/** The sample articles, the newest first. */
export const articles: readonly Article[] = [
  {
    id: 12,
    daysAgo: 1,
    title: '一只灯箱拍剪影：从布光到后期',
    summary: '测光、站位和三个最常见的失误。',
    cover: picture(9),
    blocks: backlight,
  },
  {
    id: 11,
    daysAgo: 3,
    title: '漫展两天怎么排单，才不会在第二天下午崩溃',
    summary: '每三单留一段空档，给迟到和换装。',
    cover: picture(11),
    blocks: short('排得满不等于赚得多。', '每三单留 30 分钟空档', '午饭写进排单表', '返图日期当场说清楚'),
  },
  {
    id: 10,
    daysAgo: 6,
    title: '雨天外拍：玻璃、伞和霓虹',
    summary: '雨停以后的二十分钟最好拍。',
    cover: picture(7),
    blocks: short('积水是免费的反光板。', '机身套雨衣', '镜头多带两块布', '先拍全身，妆会先花'),
  },
  {
    id: 9,
    daysAgo: 10,
    title: '给角色选场景：同一片森林的三种拍法',
    summary: '',
    cover: picture(14),
    blocks: short('光从哪边来，角色就是什么性格。', '逆光：轻', '侧光：冷', '顶光：神秘'),
  },
  {
    id: 8,
    daysAgo: 16,
    title: '第一次约拍，合同里要写哪五件事',
    summary: '时间、地点、张数、返图日期和用途。',
    cover: '',
    blocks: short('口头说好的，写下来。', '定金和尾款各多少', '改期怎么算', '照片能不能公开'),
  },
  {
    id: 7,
    daysAgo: 20,
    title: '一年外拍手册：十二个月去哪里、拍什么、带什么',
    summary: '很长，按月份查。每个月都有地点、时间表、参数和最容易出错的地方。',
    cover: picture(12),
    blocks: yearOfShoots,
  },
  ...['春', '夏', '秋', '冬', '室内', '夜晚'].map(
    (season, index): Article => ({
      id: 6 - index,
      daysAgo: 24 + index * 9,
      title: `外拍笔记：${season}`,
      summary: '这个时候去哪里，带什么。',
      cover: picture(12 + index),
      blocks: short(`${season}的光很短，提前一小时到。`, '看天气', '看日落时间', '带一件外套'),
    }),
  ),
];

/** The sample announcements, the newest first. */
export const siteNews = [
  {
    daysAgo: 1,
    title: '本周末部分城市有雷雨，外拍前请看天气预警',
    body: '可以在“拍摄工具”里查看你所在城市的日落和天气。',
  },
  {
    daysAgo: 4,
    title: '排单表现在可以导出到手机日历',
    body: '在排单表右上角选择“订阅日历”。客人改期以后，日历会自己更新。',
  },
  { daysAgo: 9, title: '上传他人参与的作品前，请先得到对方同意', body: '' },
];
