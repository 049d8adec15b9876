/*
 * Holds the list of block types a card can be made of, with the settings, membership rule and
 * picture limit of each. `blockKinds` is the single source: `kindOf` and `isForMembers` answer
 * questions about one type, while `describeCatalogue` derives from it all the lists and maps the
 * editor gets. Its order matters, because groups and their items are offered in the order of the
 * keys. A new type therefore needs only an entry there, and one in `singlePictureTypes` if it is
 * created together with its picture.
 */
import type { BlockType } from '../../src/card/model/block-type.ts';
import type { Json } from '../core/area.ts';

interface BlockKind {
  readonly label: string;
  /**
   * Both the heading in the editor and the key for grouping: kinds belong together only if this
   * text is exactly the same.
   */
  readonly group: string;
  /** The settings of a new block. */
  readonly config: Json;
  /**
   * Left out for blocks open to everyone; `isForMembers` turns the missing value into false.
   */
  readonly member?: boolean;
  /** How many pictures it has room for; without it there are none. */
  readonly slots?: number;
}

export const mostQuestions = 12;
export const mostRows = 50;

/**
 * Spread into the settings of `image_row3` and `image_grid`, so a change here alters the defaults
 * of both.
 */
const grid = { columns: 3, ratio: '1:1', gap: 4, corner: 'small' };

/** What a card can be made of, in the order in which it is offered. */
export const blockKinds: Readonly<Record<string, BlockKind>> = {
  link: {
    label: '平台链接',
    group: '联系与介绍',
    config: { platform: 'custom', display_mode: 'card', border_shape: 'pill' },
  },
  copy_text: { label: '一键复制', group: '联系与介绍', config: {} },
  text: {
    label: '文字',
    group: '联系与介绍',
    config: { align: 'left', font_size: 15, text_box: true, border_style: 'none', fold: 0 },
  },
  faq: { label: '常见问题', group: '联系与介绍', config: { items: [], open_first: false } },
  price_list: { label: '价目表', group: '约拍', config: { items: [] } },
  product: {
    label: '商品',
    group: '约拍',
    config: { columns: 2, corner: 'small', images: [] },
    member: true,
    slots: 12,
  },
  schedule: { label: '行程', group: '约拍', config: { kind: 'event', items: [] } },
  availability: { label: '档期', group: '约拍', config: { months: 2 } },
  image: {
    label: '单张图片',
    group: '图片与作品',
    config: { scale: 1, corner: 'small', ratio: 'original', overlay_pos: 'bottom', overlay_shade: true },
    slots: 1,
  },
  image_row3: {
    label: '图片横排',
    group: '图片与作品',
    config: { ...grid, caption_pos: 'below', images: [] },
    slots: 4,
  },
  image_grid: { label: '图片宫格', group: '图片与作品', config: { ...grid, images: [] }, slots: 12 },
  image_slider: {
    label: '图片轮播',
    group: '图片与作品',
    config: { autoplay: 0, peek: false, show_dots: true, corner: 'small', images: [] },
    slots: 9,
  },
  image_split: {
    label: '切图拼接',
    group: '图片与作品',
    config: { cols: 3, rows: 1, seam: 'none', corner: 'small', cells: [] },
    member: true,
    slots: 1,
  },
  works_wall: { label: '作品墙', group: '图片与作品', config: { rows: 2, filter: 'all' } },
  video: { label: '视频', group: '影音', config: {} },
  music: { label: '音乐', group: '影音', config: {} },
  section: { label: '小标题', group: '排版', config: { align: 'center' } },
  divider: { label: '分隔线', group: '排版', config: { line: 'solid', width: 'full' } },
  spacer: { label: '留白', group: '排版', config: { height: 32, divider: false } },
  page_break: { label: '换页', group: '排版', config: {} },
} satisfies Readonly<Record<BlockType, BlockKind>>;

/**
 * Checks for an own key first, since a type may be any string: "constructor" would otherwise find
 * what every object inherits. Unknown types give undefined.
 */
export const kindOf = (type: string): BlockKind | undefined =>
  Object.hasOwn(blockKinds, type) ? blockKinds[type] : undefined;

/** Only members can add such blocks. When the membership ends they stay, but visitors don't see them. */
export const isForMembers = (type: string): boolean => kindOf(type)?.member === true;

/** Types with exactly one picture: their blocks are created together with it. */
export const singlePictureTypes: readonly string[] = ['image', 'image_split'];

/** Texts that creators put on their cards as they are, in three languages. */
const notices = [
  {
    code: 'copyright',
    name: '作品版权',
    langs: {
      zh: ['作品版权声明', '本页作品版权归作者所有。转载请先联系我并注明出处，禁止商用和二次修改。'],
      ja: [
        '作品の著作権について',
        '掲載作品の著作権は作者にあります。転載は事前にご連絡ください。商用利用と加工はご遠慮ください。',
      ],
      en: [
        'Copyright',
        'All works on this page belong to their author. Ask before you repost; no commercial use, no edits.',
      ],
    },
  },
  {
    code: 'ai',
    name: '禁止 AI 训练',
    langs: {
      zh: ['禁止用于 AI 训练', '禁止将本页的图片和文字用于任何 AI 模型的训练、微调或生成参考。'],
      ja: ['AI 学習の禁止', '掲載している画像と文章を AI の学習や生成の参考に使うことを禁じます。'],
      en: [
        'No AI training',
        'Pictures and texts on this page may not be used to train, tune or prompt AI models.',
      ],
    },
  },
  {
    code: 'booking',
    name: '约拍须知',
    langs: {
      zh: [
        '约拍须知',
        '定金到账后保留档期。改期请提前三天，当天取消定金不退。\n成片交付后七天内可以提一次修改。',
      ],
      ja: ['撮影のご予約について', '予約金の確認後に日程を確保します。変更は三日前までにご連絡ください。'],
      en: [
        'Before you book',
        'Your date is kept once the deposit has arrived. Please move it at least three days ahead.',
      ],
    },
  },
];

/**
 * Keeps the order of `blockKinds`.
 */
const typesWith = (test: (kind: BlockKind) => unknown): string[] =>
  Object.keys(blockKinds).filter((type) => test(blockKinds[type]!));

/**
 * Maps each type to what `read` takes from its kind. Values are passed on as they are, so the
 * `config` objects in the result are those of `blockKinds` itself and must not be changed. `types`
 * may only hold keys of `blockKinds`, as a missing kind would make `read` fail.
 */
const fieldOf = (read: (kind: BlockKind) => unknown, types = Object.keys(blockKinds)): Json =>
  Object.fromEntries(types.map((type) => [type, read(blockKinds[type]!)]));

/** What the editor needs to know of the blocks it offers. */
export function describeCatalogue(): Json {
  // A `Set` keeps the place of the first occurrence, so a group stands where its first type does:
  // `link` opens the first group, and `price_list` the second. The extra "notice" entry relies on
  // this, as it is added to whichever group comes first.
  const groups = [...new Set(Object.values(blockKinds).map(({ group }) => group))].map((label) => ({
    label,
    items: typesWith(({ group }) => group === label).map((type) => ({
      type,
      label: blockKinds[type]?.label,
      member: isForMembers(type),
    })),
  }));
  // "notice" is no type of its own: the editor makes a text block of it.
  groups[0]?.items.push({ type: 'notice', label: '声明', member: false });
  // A missing `slots` is dropped here, so the `slots` map below has a number for each type it
  // names.
  const withPictures = typesWith(({ slots }) => slots);
  // `section_title` has no kind of its own and borrows the label of `section`. It gets a title
  // here but no defaults, and `kindOf` doesn't know it.
  return {
    groups,
    titles: { ...fieldOf(({ label }) => label), section_title: blockKinds.section?.label },
    defaults: fieldOf(({ config }) => config),
    image_first: singlePictureTypes,
    no_copy: withPictures,
    member_types: typesWith(({ member }) => member),
    slots: fieldOf(({ slots }) => slots, withPictures),
    faq_max: mostQuestions,
    notices,
  };
}
