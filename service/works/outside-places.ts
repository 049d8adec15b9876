/** A place that a search on the map finds. The service's own list of places may lack it. */
export interface OutsidePlace {
  readonly name: string;
  readonly district: string;
  readonly category_label: string;
  readonly category: string;
  readonly ref: string;
  readonly city_code: string;
}

const kinds = {
  park: '公园',
  street: '街区',
  hall: '会展中心',
  studio: '影棚',
} as const;

/**
 * The kind has to be a key of `kinds`, so the lookup of its label below can't miss.
 */
const rows: readonly (readonly [
  cityCode: string,
  district: string,
  kind: keyof typeof kinds,
  name: string,
])[] = [
  ['330100', '西湖区', 'park', '太子湾公园'],
  ['330100', '西湖区', 'park', '西湖 · 曲院风荷（北门）'],
  ['330100', '上城区', 'street', '南宋御街'],
  ['330100', '萧山区', 'hall', '江湾国际会展中心'],
  ['330100', '滨江区', 'studio', '白墙影棚'],
  ['310100', '徐汇区', 'park', '徐家汇公园'],
  ['310100', '虹口区', 'street', '甜爱路'],
  ['310100', '浦东新区', 'hall', '星桥会展中心'],
  ['320500', '姑苏区', 'park', '桂花公园'],
  ['320500', '姑苏区', 'street', '山塘街'],
  ['350200', '思明区', 'street', '沙坡尾'],
  ['510100', '锦江区', 'park', '东湖公园'],
  ['530100', '五华区', 'street', '文林街'],
];

/**
 * A ref comes from the row's position: the first row is `map-7001`, the fourth `map-7004`.
 * Proposed places store that ref and are recognised by it later, so a row inserted in the middle
 * would shift the refs after it. New rows belong at the end.
 */
export const outsidePlaces: readonly OutsidePlace[] = rows.map(
  ([city_code, district, category, name], index) => ({
    name,
    district,
    category_label: kinds[category],
    category,
    ref: `map-${7001 + index}`,
    city_code,
  }),
);
