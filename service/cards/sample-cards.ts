/*
 * Builds the sample cards, each under a fixed number. Small helpers make blocks without ids,
 * `card` numbers them and fills the gaps in page and looks from `emptyCard`, and a function for
 * each sample puts the pieces together. `sampleCards` calls these functions and then passes every
 * block to `keepDays` before it returns the cards. Only one sample takes the day as an argument,
 * because its appearances are counted from it. As the blocks are built anew in each call, changing
 * one card's blocks leaves the others alone.
 */
import { addDays } from '../../src/values/days.ts';
import type { Json } from '../core/area.ts';
import { pictureUrl } from '../samples/pictures.ts';
import { keepDays } from './appearances.ts';
import { sampleFilm } from './films.ts';
import {
  type CardLooks,
  type CardPageSettings,
  type CardPicture,
  emptyCard,
  type SavedBlock,
  type SavedCard,
} from './saved-card.ts';

/**
 * A block as the helpers make it. The id is missing because it depends on the place in the list,
 * which only `card` knows.
 */
type NewBlock = Omit<SavedBlock, 'block_id'>;

/**
 * `more` comes last, so it can replace any of the defaults: `{ enabled: false }` hides a block,
 * and `pictures` or `content` fill what is empty otherwise.
 */
const block = (block_type: string, config: Json = {}, more: Partial<NewBlock> = {}): NewBlock => ({
  block_type,
  config,
  content: {},
  enabled: true,
  pictures: [],
  ...more,
});

const section = (title: string, subtitle = ''): NewBlock =>
  block('section', { title, subtitle, align: 'left' });
/**
 * `config` is spread after `display_mode`, so a caller can replace 'card' with another mode.
 * `icon` depends on this order.
 */
const link = (platform: string, config: Json): NewBlock =>
  block('link', { platform, display_mode: 'card', ...config });
/**
 * Still a block of the type 'link', so code that picks blocks by type, such as the covers in
 * `paginate`, treats it like one. Here the mode comes after `config` and can't be replaced.
 */
const icon = (platform: string, config: Json): NewBlock =>
  link(platform, { ...config, display_mode: 'icon' });
/**
 * An item without a note gets an empty one, so `note` is a string in each of them. The footnote is
 * the same on every price list made here.
 */
const prices = (...items: [name: string, price: string, note?: string][]): NewBlock =>
  block('price_list', {
    items: items.map(([name, price, note = '']) => ({ name, price, note })),
    footnote: '以上均含基础调色，修图另计。',
  });
/**
 * `works` holds positions among the sample works, not ids: 13 becomes '202609180014', since
 * position 0 has the id that ends in 1. `map` also passes the index as a second argument, so
 * `work` can't be given another parameter without changing this call.
 */
const pictures = (type: string, works: readonly number[], config: Json = {}): NewBlock =>
  block(type, config, { pictures: works.map(work) });

/** The sample works are numbered from the first picture on. */
const work = (index: number): CardPicture => ({ image_id: String(202609180001 + index) });

/**
 * The whole text is one run, so the marks hold for all of it. Mixed marks within a paragraph need
 * several runs, written out by hand.
 */
const paragraph = (text: string, marks: Json = {}): Json => ({ type: 'p', runs: [{ text, marks }] });
/**
 * The written blocks go into `content.body`, while `config` keeps only the title and how the text
 * looks. The plain `text` in the config of some blocks below is the other form, which doesn't pass
 * through here.
 */
const text = (title: string, ...blocks: Json[]): NewBlock =>
  block('text', { title, align: 'left', font_size: 15 }, { content: { body: { blocks } } });

/**
 * Page and looks are merged one level deep, and the header one level deeper: a sample that gives
 * only `tags` keeps the other header fields of the empty card. Anything else that is nested, such
 * as `background` or the header's `avatar`, replaces its default whole, so a sample has to give
 * all of its fields.
 */
function card(
  page: Partial<CardPageSettings>,
  looks: Partial<CardLooks>,
  blocks: readonly NewBlock[],
): SavedCard {
  const empty = emptyCard();
  // Ids run from 1 in the order of the list, so its length is also the highest id: five blocks get
  // 1 to 5, and `lastId` is 5. Putting a block in the middle shifts the ids of those after it.
  return {
    lastId: blocks.length,
    page: { ...empty.page, ...page, header: { ...empty.page.header, ...page.header } },
    looks: { ...empty.looks, ...looks },
    blocks: blocks.map((one, index) => ({ block_id: index + 1, ...one })),
  };
}

/** The demo account's: it scrolls, and has something of everything. */
const classic = (today: string): SavedCard => {
  // `after` is the distance from today in days, and `days` is the length with the first day
  // included.
  const appearance = (
    after: number,
    days: number,
    time: string,
    event: string,
    role: string,
    venue: string,
  ) => {
    const date = addDays(today, after);
    // One is taken off because the first day counts: the market with 21 and 2 starts 21 days from
    // today and ends on the 22nd, and an appearance of one day ends on its own date.
    return { date, end_date: addDays(date, days - 1), time, event, role, venue };
  };
  // Neither a layout nor any looks are given, so those of the empty card stand.
  return card(
    {
      headline: '漫展 · 外景 · 古风正片',
      bio: '常驻杭州，周末跑漫展。喜欢拍有故事的角色，也陪第一次出片的你慢慢找状态。',
      header: { tags: ['可互勉', '提供参考动作', '7 天出片'], verified: true },
    },
    {},
    [
      icon('wechat', { account: 'linxia_photo', label: '林夏的微信' }),
      icon('video', { url: 'https://video.example/linxia', label: '拍摄花絮' }),
      icon('mail', { url: 'mailto:linxia@example.com' }),
      link('wechat', { account: 'linxia_photo', label: '加微信约拍', description: '备注角色和日期' }),
      link('site', { url: 'https://linxia.example/', label: '完整作品集', account: 'linxia.example' }),
      section('档期'),
      block('availability', { months: 2 }),
      section('近期行程'),
      block('schedule', {
        items: [
          appearance(1, 1, '14:00', '摄影分享会', '嘉宾', '2 号馆 B12'),
          appearance(21, 2, '', '同人市集摊位', '摊主', '2 号馆 B12'),
        ],
      }),
      block('schedule', { kind: 'live', items: [appearance(9, 1, '20:00', '修图直播', '主播', '')] }),
      section('价目'),
      prices(
        ['单人 4 张', '¥128', '漫展现场，约 20 分钟'],
        ['双人 9 张', '¥360 起'],
        ['全天跟拍', '¥1,500 / 天', '含 30 张精修'],
        ['团片', '私聊'],
      ),
      section('最近作品'),
      block('works_wall', { rows: 2, filter: 'all', corner: 'small', gap: 6 }),
      pictures('image_slider', [8, 19, 27], { show_dots: true, autoplay: 5 }),
      block('faq', {
        title: '常见问题',
        items: [
          { title: '可以改期吗？', body: '提前三天告诉我就可以，定金顺延。' },
          { title: '多久能拿到片子？', body: '漫展七天内，正片两到三周。' },
        ],
      }),
      block('copy_text', { label: '客片群号', text: '7788 1024' }),
      block('copy_text', { label: '紧急联系电话', text: '138 0013 8000', contact_locked: true }),
      block('divider', { line: 'symbols', symbols: '✦ ✦ ✦' }),
      block('text', { title: '还没写完', text: '下个月的新主题。' }, { enabled: false }),
    ],
  );
};

/**
 * The background names 'night' itself, so `themeOf` doesn't take 'paper', the theme of this
 * layout. Layout and theme are both free; the moving stars are something that `replaceMemberLooks`
 * takes away.
 */
const portfolio = (): SavedCard =>
  card(
    {
      layout: 'portfolio',
      headline: '日出前后一小时',
      bio: '云南、川西、藏南。每年只接十二组旅拍，路线和天气由我来盯。',
      background: { kind: 'theme', theme: 'night' },
      header: {
        align: 'left',
        headline_pills: ['旅拍', '高原', '胶片'],
        avatar: { shape: 'rounded', size: 'l' },
      },
    },
    { motion_bg: 'stars' },
    [
      icon('site', { url: 'https://yunqi.example/' }),
      section('湖与雾', 'LAKES'),
      pictures('image_grid', [3, 5, 13, 14, 23], { columns: 2, gap: 8, corner: 'small' }),
      section('预约', 'BOOKING'),
      link('mail', { url: 'mailto:yunqi@example.com', label: '写信预约' }),
      link('wechat', { account: 'yunqi_light', label: '助理微信' }),
      pictures('image', [13], { ratio: '16:9', caption: '林间，四月', corner: 'large', scale: 1 }),
    ],
  );

/**
 * At most the two icons and the link can stand on the cover, because `onCover` stops a ticket at
 * its first section. The grid lists six works twice, which makes twelve pictures, so an image id
 * isn't unique within a block.
 */
const ticket = (): SavedCard =>
  card(
    {
      layout: 'ticket',
      headline: '高山与星空',
      bio: '海拔四千米以上的约拍。',
      header: { tags: ['星空', '雪山', '露营'], avatar: { shape: 'square', size: 'm' } },
    },
    { intro_type: 'layout' },
    [
      icon('wechat', { account: 'shanlan4000' }),
      icon('video', { url: 'https://video.example/shanlan' }),
      link('site', { url: 'https://shanlan.example/', label: '今年的线路' }),
      section('价目', 'FARES'),
      prices(['单人星空', '¥699'], ['双人日照金山', '¥1,280', '凌晨四点集合'], ['三日跟拍', '¥5,600']),
      section('沿途', 'STOPS'),
      pictures('image_grid', [0, 2, 4, 15, 16, 20, 0, 2, 4, 15, 16, 20], {
        columns: 2,
        gap: 8,
        corner: 'none',
      }),
      section('出发前', 'NOTES'),
      block('faq', { items: [{ title: '会高反吗？', body: '行程第一天只做适应，全程备氧。' }] }),
    ],
  );

/**
 * `paginate` knows no cover for this layout, so its first page holds none of the blocks. The photo
 * of the intro is the work at position 7, which the row of three shows again; that row has
 * captions for its first two pictures only.
 */
const magazine = (): SavedCard =>
  card(
    {
      layout: 'magazine',
      headline: '城市夜色｜末班地铁・雨后街道',
      bio: '在人群散去以后，拍下还亮着的窗。',
    },
    { intro_type: 'photo', intro_image_id: String(202609180001 + 7) },
    [
      icon('video', { url: 'https://video.example/nightbus' }),
      section('专题', 'FEATURE'),
      text(
        '',
        paragraph('雨停以后的二十分钟最好：地面还是镜子，行人已经收了伞。', { b: true }),
        { type: 'quote', runs: [{ text: '城市不需要摆姿势。', marks: { i: true } }] },
        paragraph('所以我只带一支定焦，在同一条街上来回走。'),
      ),
      section('价目', 'PRICES'),
      prices(['夜拍两小时', '¥588'], ['跟一趟末班车', '¥888']),
      section('图集', 'GALLERY'),
      pictures('image_split', [9], { cols: 3, rows: 1, corner: 'none' }),
      pictures('image_row3', [6, 7, 10], {
        ratio: '3:4',
        images: [{ caption: '雨后' }, { caption: '车窗' }],
      }),
      section('联系', 'CONTACT'),
      link('wechat', { account: 'nightbus_last', label: '微信' }),
    ],
  );

/**
 * Shared by two samples: one repeats all six paragraphs within a single text, the other takes one
 * for each group and starts again after the sixth.
 */
const longStory = [
  '第一次拍花是在外婆的院子里。茶花开得晚，等到三月底才肯露一点红，我就每天放学蹲在那里看。',
  '后来有了相机，才知道等也是拍照的一部分。光从竹篱笆漏进来，只有十几分钟是对的。',
  '现在给人拍照，也还是这样等：等你忘了镜头，等风把头发吹到该去的地方。',
  '如果你第一次拍，不用准备表情。带一件喜欢的衣服，我们先去喝杯茶，再慢慢走到花下面。',
  '花期不等人，所以每年的日历都从二月开始排：梅、樱、海棠、绣球、荷、桂，最后是山茶。',
  '雨天也拍。雨里的花颜色更深，人也更安静，只要多带一双袜子。',
];

/**
 * The text under the first section has thirteen pieces: the story, a list, and the story once
 * more. For the cover `onCover` looks through the whole card and takes links while there is room,
 * so the blocks before the first section have no special standing as they do on a ticket.
 */
const journal = (): SavedCard =>
  card(
    {
      layout: 'journal',
      headline: '花和光的手帐',
      bio: '跟着花期走的人像。',
      header: { tags: ['花期', '汉服', '日系'] },
    },
    { intro_type: 'layout' },
    [
      icon('wechat', { account: 'qingtuan_hua' }),
      link('site', { url: 'https://qingtuan.example/', label: '今年花期表' }),
      link('wechat', { account: 'qingtuan_hua', label: '约一场花' }),
      section('关于我'),
      text(
        '等花开',
        ...longStory.map((line) => paragraph(line)),
        {
          type: 'ul',
          items: [[{ text: '带一件喜欢的衣服' }], [{ text: '不用准备表情', marks: { u: true } }]],
        },
        ...longStory.map((line) => paragraph(line)),
      ),
      section('价目'),
      prices(['一小时花下', '¥399'], ['半天两套造型', '¥899']),
      section('花'),
      pictures('image', [12], { ratio: '1:1', scale: 0.8, caption: '格桑花', corner: 'small' }),
      block('availability', { months: 1 }),
    ],
  );

/**
 * The product block has three pictures and, in `images`, three captions with prices in the same
 * order. Whoever moves a picture has to move its entry too.
 */
const polaroid = (): SavedCard =>
  card(
    {
      layout: 'polaroid',
      headline: '海边长大',
      bio: '会游泳，也会等浪。',
      header: { tags: ['海边', '胶片'] },
    },
    { intro_type: 'layout' },
    [
      icon('video', { url: 'https://video.example/haifeng' }),
      link('wechat', { account: 'haifeng_letter', label: '写信给我' }),
      link('site', { url: 'https://haifeng.example/', label: '潮汐表' }),
      link('mail', { url: 'mailto:haifeng@example.com', label: '邮箱' }),
      section('洗好的照片'),
      pictures('product', [1, 17, 18], {
        columns: 3,
        images: [
          { caption: '收工后的海 · 八寸', price: '¥68' },
          { caption: '蓝调时刻 · 八寸', price: '¥68' },
          { caption: '千岛 · 明信片', price: '¥12' },
        ],
      }),
      section('约拍'),
      prices(['一卷胶片', '¥520', '36 张，含冲扫'], ['日落两小时', '¥480']),
    ],
  );

/** Blocks that only their owner sees: hidden, under review, rejected, and with a blocked link. */
const unseen = (): NewBlock[] => [
  block('text', { text: '先藏起来，下周再发。' }, { enabled: false }),
  block('image', { caption: '还在审核' }, { pictures: [{ ...work(5), reviewedAt: Date.UTC(2100, 0) }] }),
  block('image', { caption: '没有通过' }, { pictures: [{ ...work(6), isRejected: true }] }),
  link('site', { url: 'https://casino.example/', label: '这个链接打不开' }),
];

/** A dark card with a background film, a film as intro, and texts that are too long for their places. */
const film = (): SavedCard =>
  card(
    {
      headline: '一个名字特别长、介绍也特别长、什么题材都想试一试的独立摄影与后期工作室',
      bio: 'Supercalifragilisticexpialidocious-Photography-Studio，接受棚拍、外景、舞台、赛事、婚礼以及任何说得清楚的委托。',
      background: { kind: 'theme', theme: 'night' },
      header: { tags: ['非常非常非常非常非常长的一个标签', '短', 'Behind-the-scenes documentary'] },
    },
    {
      motion_bg: 'video',
      motion_video_url: sampleFilm,
      motion_poster_url: pictureUrl('202609180018'),
      intro_type: 'video',
      intro_video_url: sampleFilm,
    },
    [
      icon('qq', { account: '10240768' }),
      link('site', {
        url: 'https://xingye.example/',
        label: '一个链接标题也可以写得很长很长，长到需要换行甚至被截断为止',
      }),
      block('video', {
        url: 'https://video.example/xingye/1',
        title: '幕后花絮',
        provider_label: '视频网站',
        video_id: '1',
      }),
      block(
        'image_row3',
        { columns: 3, images: [{ caption: '棚拍样片' }, { caption: '更多视频' }, { caption: '写信' }] },
        { pictures: [work(20), { platform: 'video' }, { platform: 'mail' }] },
      ),
      ...unseen(),
      prices(['棚拍', '¥2,000 起', '场地、灯光、助理、化妆和一顿热饭都包含在内，超时按每半小时两百元计算']),
    ],
  );

/** A very long card. Its owner's membership has ended, so its looks for members don't show. */
const long = (): SavedCard =>
  card(
    { headline: '五十个模块' },
    { motion_bg: 'stars', show_brand: false },
    Array.from({ length: 10 }, (_, index) => [
      section(`第 ${index + 1} 组`),
      pictures('image_grid', [8, 19, 27, 43, 44, 51], { columns: 3, gap: 6, corner: 'small' }),
      prices(['单人', '¥128'], ['双人', '¥198']),
      text('说明', paragraph(longStory[index % longStory.length]!)),
      link('site', { url: 'https://jiuyue.example/', label: `第 ${index + 1} 组的原片` }),
    ]).flat(),
  );

/** A card for each look, and for what is hard to show. */
export function sampleCards(today: string): Record<string, SavedCard> {
  // The numbers are the keys by which a caller finds a card, so they have to stay unique. The card
  // under 1011 has ten groups of five blocks, which gives it the ids 1 to 50.
  const cards = {
    1001: classic(today),
    1009: card({ visibility: 'paused', headline: '装修中' }, {}, [prices(['影棚一小时', '¥200'])]),
    1010: film(),
    1011: long(),
    1101: portfolio(),
    1102: ticket(),
    1103: magazine(),
    1104: journal(),
    1105: polaroid(),
  };
  for (const one of Object.values(cards).flatMap(({ blocks }) => blocks)) {
    // This runs over all blocks, not just those with dates: `items` may also hold prices or
    // questions, and it is undefined for a link or a section. The result of the call isn't used.
    keepDays(one, one.config.items, today);
  }
  return cards;
}
