import type { Store } from '../core/store.ts';

export interface Tag {
  readonly tag_id: number;
  readonly parent_tag_id: number | null;
  readonly name: string;
  readonly name_zh: string;
  readonly sort_order: number;
  /** Only root tags have a colour and a limit for how many of their tags a work may have. */
  readonly color?: string;
  readonly select_mode?: string;
  readonly edit_select_mode?: string;
  readonly required?: boolean;
  readonly fold?: boolean;
  readonly leaf_min_depth?: number;
  /** A user has added the tag. */
  readonly is_custom?: boolean;
  /** Nobody can add a tag below. */
  readonly add_restricted?: boolean;
}

type Branch = readonly string[] | { readonly [name: string]: Branch };

const characters: Branch = {
  西游记: {
    取经人: ['孙悟空', '唐僧', '猪八戒', '沙悟净', '小白龙'],
    天庭: ['哪吒', '二郎神', '嫦娥', '织女'],
    妖怪: ['白骨精', '铁扇公主', '红孩儿', '玉面狐狸'],
  },
  封神演义: {
    阐教: ['哪吒', '杨戬', '雷震子', '姜子牙'],
    截教: ['申公豹', '云霄', '碧霄', '琼霄'],
    朝歌: ['妲己', '纣王', '比干'],
  },
  白蛇传: ['白素贞', '小青', '许仙', '法海'],
  红楼梦: ['林黛玉', '薛宝钗', '贾宝玉', '王熙凤', '史湘云', '妙玉'],
  三国演义:
    '貂蝉 赵云 诸葛亮 周瑜 小乔 吕布 刘备 关羽 张飞 曹操 孙权 孙策 孙尚香 大乔 陆逊 吕蒙 黄忠 马超 魏延 姜维 庞统 司马懿 郭嘉 荀彧 许褚 典韦 张辽 夏侯惇 甄宓 蔡文姬 华佗 左慈 太史慈'.split(
      ' ',
    ),
  聊斋志异: ['聂小倩', '婴宁', '宁采臣', '辛十四娘'],
  山海经: ['九尾狐', '青鸟', '精卫', '白泽'],
  牡丹亭: ['杜丽娘', '柳梦梅', '春香'],
  爱丽丝梦游仙境: ['爱丽丝', '红心皇后', '疯帽子', '白兔先生', '柴郡猫'],
  原创角色: ['原创 · 古风', '原创 · 现代', '原创 · 科幻'],
};

const roots: readonly [Omit<Tag, 'tag_id' | 'parent_tag_id' | 'name_zh' | 'sort_order'>, Branch][] = [
  [
    {
      name: '角色',
      color: '#7349D8',
      select_mode: 'multi_leaf',
      edit_select_mode: 'multi',
      leaf_min_depth: 2,
    },
    characters,
  ],
  [
    { name: '场景', color: '#2F9E77', select_mode: 'single', required: true },
    {
      室内: ['影棚', '民宿', '咖啡馆', '图书馆', '地铁'],
      室外: {
        自然: ['森林', '海边', '花田', '雪地', '湖边', '沙漠', '露营地'],
        城市: ['老街', '天台', '天桥', '公园', '古镇'],
      },
      漫展: ['展馆内', '展馆外'],
    },
  ],
  [
    { name: '姿势', color: '#3B63D6', select_mode: 'multi_leaf', edit_select_mode: 'multi' },
    { 站姿: ['正面', '侧身', '回眸'], 坐姿: ['席地', '椅子', '台阶'], 动态: ['奔跑', '转身', '跳跃'] },
  ],
  [
    { name: '风格', color: '#E07A12', select_mode: 'single', fold: true },
    ['日系', '古风', '暗黑', '胶片', '电影感'],
  ],
];

/** The catalogue of tags: a live list, which grows as people add tags. */
export const tagsOf = (store: Store): Tag[] => store.section('tags', growCatalogue);

function growCatalogue(): Tag[] {
  const tags: Tag[] = [];
  const add = (parent: number | null, sort_order: number, fields: Partial<Tag> & { name: string }) => {
    const tag_id = tags.length + 1;
    tags.push({ tag_id, parent_tag_id: parent, name_zh: fields.name, sort_order, ...fields });
    return tag_id;
  };
  const grow = (parent: number, branch: Branch) => {
    if (Array.isArray(branch)) {
      for (const [index, name] of branch.entries()) add(parent, index, { name });
      return;
    }
    for (const [index, [name, below]] of Object.entries(branch).entries()) {
      grow(add(parent, index, { name }), below);
    }
  };
  const ids = roots.map(([root], index) => add(null, index, root));
  for (const [index, [, branch]] of roots.entries()) grow(ids[index]!, branch);
  closeCharacters(tags);
  return tags;
}

/**
 * With a tag below it, a character would count as a group of them, which nobody can choose. Tags that earlier
 * versions took there move beside it.
 */
export function closeCharacters(tags: Tag[]): void {
  const own = characterTags(tags.filter((tag) => !tag.is_custom));
  const characters = new Map<number | null, Tag>(own.map(({ tag }) => [tag.tag_id, tag]));
  const groups = new Set(own.map(({ tag }) => tag.parent_tag_id));
  for (const [index, tag] of tags.entries()) {
    const above = characters.get(tag.parent_tag_id);
    if (above) {
      const { parent_tag_id } = above;
      const sort_order = tags.filter((one) => one.parent_tag_id === parent_tag_id).length;
      tags[index] = { ...tag, parent_tag_id, sort_order, add_restricted: true };
    } else if (groups.has(tag.parent_tag_id)) tags[index] = { ...tag, add_restricted: true };
  }
}

/** For measuring: a tag with 3,000 below it. */
export function addCrowd(tags: Tag[]): void {
  if (tags.some((tag) => tag.name_zh === '路人')) return;
  const add = (name: string, parent_tag_id: number, sort_order: number) =>
    tags.push({ tag_id: tags.length + 1, parent_tag_id, name, name_zh: name, sort_order });
  const crowd = add('路人', 1, 99);
  for (let number = 1; number <= 3000; number++) add(`路人 ${number}`, crowd, number);
}

/** The tags from the root down to this one. */
export function tagLine(tags: readonly Tag[], tagId: number | null): Tag[] {
  const tag = tags.find((one) => one.tag_id === tagId);
  return tag ? [...tagLine(tags, tag.parent_tag_id), tag] : [];
}

/** The path to a tag without its root, as clients read it. */
export const tagPath = (tags: readonly Tag[], tagId: number | null): { tag_id: number; name: string }[] =>
  tagLine(tags, tagId)
    .filter((tag) => tag.parent_tag_id !== null)
    .map((tag) => ({ tag_id: tag.tag_id, name: tag.name_zh }));

/**
 * The returned function adds all parents to a work's tags, so that a search for a tag also finds works with
 * one below it. It takes as long for thousands of wanted tags as for one.
 */
export function readerOfLines(tags: readonly Tag[]): (tagIds: readonly number[]) => ReadonlySet<number> {
  const above = new Map(tags.map((tag) => [tag.tag_id, tag.parent_tag_id]));
  return (tagIds) => {
    const found = new Set<number>();
    for (const tagId of tagIds) {
      let id: number | null | undefined = tagId;
      while (typeof id === 'number' && !found.has(id)) {
        found.add(id);
        id = above.get(id);
      }
    }
    return found;
  };
}

/** Every single character, with the path that leads to it. */
export function characterTags(tags: readonly Tag[]): { tag: Tag; path: string[] }[] {
  const root = tags.find((one) => one.parent_tag_id === null && one.name_zh === '角色');
  const below = (id: number, path: string[]): { tag: Tag; path: string[] }[] =>
    tags
      .filter((one) => one.parent_tag_id === id)
      .flatMap((tag) => {
        const deeper = below(tag.tag_id, [...path, tag.name_zh]);
        return deeper.length > 0 ? deeper : [{ tag, path }];
      });
  return root ? below(root.tag_id, []) : [];
}
