/** A drawn picture that sample data show, and what is to be seen on it. draw/draw.mjs makes the files. */
export interface SamplePicture {
  readonly id: string;
  /**
   * In pixels; the longer edge is 960 in each of the rows below.
   */
  readonly width: number;
  readonly height: number;
  readonly title: string;
  readonly scene: string;
  readonly style: string;
  /** Characters who fit into the picture. */
  readonly characters: readonly string[];
}

/**
 * The size is written as width, "x", height. Whatever follows the style is a character, as many as
 * there are.
 */
type Row = readonly [
  size: string,
  title: string,
  scene: string,
  style: string,
  ...characters: readonly string[],
];

/**
 * The position makes the id, counted as in draw/pictures.mjs: the third row is 202609180003, there
 * the entry "dunes". A row put in between would give those behind it the pictures of others.
 */
const rows: readonly Row[] = [
  ['960x720', '雪山湖', '湖边', '电影感', '小白龙', '白泽'],
  ['720x960', '收工后的海', '海边', '胶片', '精卫', '碧霄'],
  ['768x960', '风写的字', '沙漠', '电影感', '孙悟空', '唐僧', '沙悟净'],
  ['720x960', '漓江晨雾', '湖边', '古风', '小青', '白素贞'],
  ['640x960', '银河与帐篷', '露营地', '胶片', '织女', '嫦娥'],
  ['960x640', '极光来信', '雪地', '电影感', '云霄', '琼霄'],
  ['720x960', '雨停以后', '老街', '胶片', '聂小倩', '宁采臣'],
  ['720x960', '末班车的窗', '地铁', '日系', '原创 · 现代'],
  ['720x960', '月下持剑', '影棚', '暗黑', '原创 · 古风', '赵云', '貂蝉'],
  ['960x640', '外滩收工', '天台', '胶片', '原创 · 现代', '爱丽丝'],
  ['720x960', '摩天轮夜场', '天台', '日系', '柴郡猫', '疯帽子'],
  ['768x960', '三月樱', '花田', '日系', '杜丽娘', '春香'],
  ['960x960', '格桑花', '花田', '日系', '史湘云', '婴宁'],
  ['640x960', '林间丁达尔', '森林', '日系', '爱丽丝', '白兔先生', '九尾狐'],
  ['960x640', '湖面初亮', '湖边', '古风', '许仙', '白素贞'],
  ['960x640', '秋谷', '湖边', '胶片', '诸葛亮', '周瑜'],
  ['768x960', '日照金山', '雪地', '电影感', '二郎神', '白泽'],
  ['960x640', '蓝调时刻', '海边', '电影感', '精卫', '小白龙'],
  ['720x960', '千岛', '湖边', '古风', '姜子牙', '申公豹'],
  ['960x640', '落日沙脊', '沙漠', '暗黑', '铁扇公主', '红孩儿'],
  ['720x960', '露营第一夜', '露营地', '胶片', '嫦娥', '青鸟'],
  ['720x960', '港口灯火', '天台', '暗黑', '原创 · 科幻', '红心皇后'],
  ['720x960', '白山茶', '花田', '古风', '林黛玉', '妙玉'],
  ['960x640', '雾里森林', '森林', '暗黑', '九尾狐', '辛十四娘'],
  ['960x320', '一整条江岸', '天台', '电影感', '原创 · 科幻'],
  ['384x960', '头顶的星河', '雪地', '电影感', '织女'],
];

export const samplePictures: readonly SamplePicture[] = rows.map(
  ([size, title, scene, style, ...characters], index) => {
    // '720x960' gives 720 and 960; a part that is missing would count as 0.
    const [width = 0, height = 0] = size.split('x').map(Number);
    return { id: String(202609180001 + index), width, height, title, scene, style, characters };
  },
);

/**
 * pictureUrl('202609180002', 'thumb') gives '/images/storage/202609180002/thumb'.
 */
export const pictureUrl = (id: string, size = 'standard'): string => `/images/storage/${id}/${size}`;
