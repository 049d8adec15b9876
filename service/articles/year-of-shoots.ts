/*
 * Builds one long article out of a table: each month is a record of plain values, and one function
 * turns every record into the same sequence of blocks. Twelve months of eleven blocks each, with a
 * paragraph before and one after, make 134 blocks. The result is computed when the module loads,
 * so the table and the helpers must stand above the export. Only a type is imported from the
 * module of the articles, which itself imports this one; that import is gone at run time and
 * leaves no cycle.
 */
import { pictureUrl } from '../samples/pictures.ts';
import type { Block } from './sample-articles.ts';

/**
 * What differs from month to month. Headings and labels that are the same in each chapter stand in
 * `chapterOf`, so a new field appears in the article only once it is placed there too.
 */
interface Month {
  readonly name: string;
  /** The last digits of the picture's id. */
  readonly picture: number;
  /**
   * Used twice: after the name in the chapter's heading, and as the alternative text of its
   * picture.
   */
  readonly place: string;
  readonly why: string;
  /** What happens at which hour of the shoot, from arrival to the way home. */
  readonly hours: readonly string[];
  /**
   * One string with line breaks in it. It goes whole into a code block, so the breaks and the
   * spaces that align the values are part of the text.
   */
  readonly settings: string;
  readonly mistake: string;
  readonly bring: readonly string[];
}

/**
 * The chapters follow in the order of this array; nothing sorts them or checks that a month is
 * there once.
 */
const months: readonly Month[] = [
  {
    name: '一月',
    picture: 17,
    place: '雪山脚下',
    why: '雪地把光从下面送回来，脸上没有阴影，白色的衣服反而要比雪暗一档才看得出形状。',
    hours: ['07:10 到停车点，换鞋套', '07:50 日照金山，只有六分钟', '09:00 光变硬，收工喝汤'],
    settings: '快门 1/500s\n光圈 f/4\nISO  200\n曝光补偿 +1，雪才是白的',
    mistake: '相机从车里直接拿到外面，镜头里面会起雾，一个小时都散不掉。',
    bring: ['两块贴身放的电池', '暖宝宝八片', '给模特的长羽绒服'],
  },
  {
    name: '二月',
    picture: 13,
    place: '老街和庙会',
    why: '灯笼在傍晚亮起来的时候，天还是蓝的。这二十分钟里不用任何补光，脸是暖的，背景是冷的。',
    hours: ['16:30 先走一遍，找没有人的巷口', '17:40 灯亮，开始拍', '18:30 人太多，转到二楼窗边'],
    settings: '快门 1/160s\n光圈 f/1.8\nISO  800\n白平衡 4300K',
    mistake: '在人流里架三脚架。撞倒一次，赔的比拍的多。',
    bring: ['一只小手电', '零钱，借店家的窗台要买东西', '备用的假睫毛胶水'],
  },
  {
    name: '三月',
    picture: 12,
    place: '樱花林',
    why: '花只开七天，可是每天的光都不一样。阴天的花瓣最干净，晴天要站到树影的边上。',
    hours: ['06:00 进场，还没有游客', '07:30 第一套完成', '08:15 换到湖边，用倒影'],
    settings: '快门 1/250s\n光圈 f/2.0\nISO  100\n花瓣要飘，就用 1/60s',
    mistake: '摇树。花落得不好看，还会被赶出去。',
    bring: ['自带的花瓣一袋', '垫脚的矮凳', '过敏药'],
  },
  {
    name: '四月',
    picture: 15,
    place: '湖面和芦苇',
    why: '早上没有风，水面像镜子。风一起来就换到芦苇里，让它们遮掉一半画面。',
    hours: ['05:30 到岸边', '05:55 雾最厚', '07:00 风来了，收反光板'],
    settings: '快门 1/200s\n光圈 f/2.8\nISO  400\n对着脸测光，不要对着水',
    mistake: '汉服的下摆沾了水以后会重一倍，走路的照片要最先拍。',
    bring: ['雨靴两双', '吹风机和移动电源', '防水袋'],
  },
  {
    name: '五月',
    picture: 14,
    place: '森林',
    why: '丁达尔光要三样东西：太阳低、树叶密、空气里有水汽。少一样就用一小罐烟雾，上风处放。',
    hours: ['07:20 找到光落下来的那块地', '07:40 人站进去，不要动', '08:30 光散了，拍特写'],
    settings: '快门 1/320s\n光圈 f/2.8\nISO  320\n测光对着光柱，暗部后期再提',
    mistake: '烟雾放在下风处，整组人一起咳嗽。',
    bring: ['驱蚊水', '深色的布，换衣服用', '一把小扫帚，清掉地上的垃圾'],
  },
  {
    name: '六月',
    picture: 7,
    place: '雨后的路口',
    why: '雨停以后的二十分钟，路面还是湿的，霓虹全在地上。机位放低，手机倒过来拍都可以。',
    hours: ['18:00 在便利店里等雨停', '18:40 路口，拍倒影', '19:10 地面干了，回家'],
    settings: '快门 1/125s\n光圈 f/1.8\nISO  1600\n霓虹会闪，快门不要快过 1/125s',
    mistake: '站在马路中间。请一位朋友专门看车。',
    bring: ['透明雨伞', '两条毛巾', '机身的雨衣'],
  },
  {
    name: '七月',
    picture: 2,
    place: '海边',
    why: '中午的海边没有一张好照片。四点以后再到，拍到天黑后半小时。',
    hours: ['16:20 补防晒，定妆', '18:50 落日，逆光', '19:30 蓝调时刻，用一盏灯'],
    settings: '快门 1/800s\n光圈 f/2.8\nISO  100\n落日以后每五分钟重新测一次光',
    mistake: '假发里进了沙子，洗三遍都洗不干净。风大就把长发的角色排到最后。',
    bring: ['一大瓶淡水', '镜头用的气吹', '潮汐表'],
  },
  {
    name: '八月',
    picture: 5,
    place: '露营地和银河',
    why: '月亮不在的那五天才有银河。先拍人，再拍天，后期合在一起，不要让模特站三十秒。',
    hours: ['19:00 搭好帐篷，拍黄昏', '21:30 银河升到树顶', '23:00 收工，留一盏灯'],
    settings: '快门 15s\n光圈 f/1.8\nISO  3200\n对焦：把一颗亮星放大，手动拧到最小',
    mistake: '头灯照到镜头里。一组人只留一盏红光的。',
    bring: ['三脚架和快门线', '厚外套，山里的夏天只有十度', '垃圾袋'],
  },
  {
    name: '九月',
    picture: 20,
    place: '沙漠',
    why: '太阳低的时候沙脊一面亮一面暗，人走在分界线上，怎么拍都有线条。',
    hours: ['17:00 绕开有脚印的沙丘', '18:10 沿着沙脊走一次，只有一次', '18:40 太阳下去，拍剪影'],
    settings: '快门 1/640s\n光圈 f/5.6\nISO  100\n镜头不要在沙漠里换',
    mistake: '让助理先上沙丘看一看：脚印就在画面的正中间了。',
    bring: ['每人三升水', '防沙的面罩', '离线地图'],
  },
  {
    name: '十月',
    picture: 16,
    place: '秋天的山谷',
    why: '叶子黄到七成的时候最好看，全黄了就开始掉。提前一个星期问当地的客栈，比看预报准。',
    hours: ['08:00 山谷还在影子里', '09:20 光照到对面的山坡', '11:00 下山吃饭'],
    settings: '快门 1/250s\n光圈 f/4\nISO  160\n偏振镜转到叶子不反光为止',
    mistake: '红衣服站进红叶里，人不见了。带一套青色的。',
    bring: ['登山杖', '保温杯', '偏振镜'],
  },
  {
    name: '十一月',
    picture: 9,
    place: '影棚',
    why: '外面没有叶子也没有雪，正好把欠着的棚拍补完。一只灯箱、一块黑布，就能拍一整天。',
    hours: ['10:00 布光，拿助理试', '11:00 第一套，剪影', '15:00 第三套，加一只侧灯'],
    settings: '快门 1/200s\n光圈 f/8\nISO  100\n引闪器先试十次，再叫模特进来',
    mistake: '按小时租的棚，化妆要在外面化好。',
    bring: ['黑色吸光布', '胶带，三种宽度', '音箱'],
  },
  {
    name: '十二月',
    picture: 22,
    place: '港口和天台',
    why: '五点天就黑了，六点收工，谁都不用熬夜。冬天的空气干净，远处的灯是一颗一颗的。',
    hours: ['16:30 上天台，先拍全身', '17:05 灯亮而天没有全黑', '17:40 长焦，把灯压成光斑'],
    settings: '快门 1/100s\n光圈 f/1.4\nISO  1000\n手会抖，连拍三张选一张',
    mistake: '没有问过物业就上天台。',
    bring: ['挡风的披肩', '两只手套，露指的', '热水'],
  },
];

/**
 * Wraps a string as the single unmarked span that paragraphs, headings and list items need. `map`
 * passes it an index as well, which it ignores.
 */
const text = (content: string) => [{ text: content }];

/**
 * Returns a flat array, which `flatMap` joins to the other chapters without nesting. For January
 * the heading reads '一月：雪山脚下', and the picture number 17 is added to the base to give the id
 * '202609180017'. The closing rule is part of every chapter, so one also stands between December
 * and the last paragraph.
 */
const chapterOf = ({ name, picture, place, why, hours, settings, mistake, bring }: Month): Block[] => [
  { type: 'h', level: 2, spans: text(`${name}：${place}`) },
  { type: 'img', src: pictureUrl(String(202609180000 + picture)), alt: place },
  { type: 'p', spans: text(why) },
  { type: 'h', level: 3, spans: text('时间表') },
  { type: 'list', ordered: true, items: hours.map(text) },
  { type: 'h', level: 3, spans: text('参数') },
  { type: 'code', text: settings },
  {
    type: 'quote',
    blocks: [{ type: 'p', spans: [{ text: '最容易出错：', bold: true }, { text: mistake }] }],
  },
  { type: 'h', level: 3, spans: text('除了相机还要带') },
  { type: 'list', ordered: false, items: bring.map(text) },
  { type: 'hr' },
];

/** The longest article there is. */
export const yearOfShoots: readonly Block[] = [
  {
    type: 'p',
    spans: [
      { text: '这一篇不用从头读到尾：找到你要拍的月份，照着做。时间都按上海的日落算，别的城市请先看' },
      { text: '拍摄工具', href: '/mini-apps/shooting-tools' },
      { text: '。' },
    ],
  },
  ...months.flatMap(chapterOf),
  {
    type: 'p',
    spans: [
      { text: '写到这里一年就过完了。第一次约拍的话，先读' },
      { text: '合同里要写的五件事', href: '/articles/8' },
      { text: '。' },
    ],
  },
];
