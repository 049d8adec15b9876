import { regionByCode } from '../catalog/regions.ts';
import type { Store } from '../core/store.ts';

/** Where works were made, as clients read it. */
export interface Place {
  readonly place_id: number;
  readonly name: string;
  readonly city_name: string;
  readonly city_code: string;
  /** It waits for review. */
  readonly pending: boolean;
}

const samples: readonly (readonly [name: string, cityCode: string])[] = [
  ['西湖 · 曲院风荷', '330100'],
  ['外滩观景平台', '310100'],
  ['平江路', '320500'],
  ['鼓浪屿', '350200'],
  ['翠湖公园', '530100'],
  ['望江楼公园', '510100'],
  ['杭州国际博览中心', '330100'],
  ['老外滩小仓库影棚', '330200'],
];

/** All places that works can name. */
export const placesOf = (store: Store): Place[] =>
  store.section('places', () =>
    samples.map(([name, city_code], index) => ({
      place_id: 501 + index,
      name,
      city_name: regionByCode(city_code)?.short ?? '',
      city_code,
      pending: index === samples.length - 1,
    })),
  );
