import { asJsonMapList, type JsonObject, textOrEmpty } from '../../../values/json.ts';

/** For each type the list that its block shows: when that is empty, the block draws nothing. */
const lists: Readonly<Record<string, string>> = {
  faq: 'items',
  price_list: 'items',
  schedule: 'items',
  image_row3: 'images',
  image_grid: 'images',
  image_slider: 'images',
  product: 'images',
  works_wall: 'works',
};

const heading = ['title', 'subtitle', 'deco_left', 'deco_right'];
const media = ['url', 'watch_url', 'embed_url'];
/** For each type the texts that its block shows: when all are empty, the block draws nothing. */
const texts: Readonly<Record<string, readonly string[]>> = {
  section: heading,
  section_title: heading,
  text: ['title', 'text'],
  video: media,
  music: media,
};

/** Whether the block draws nothing, by its settings as `saved` by the owner and as `shown` to visitors. */
export function isBlank(type: string, saved: JsonObject, shown: JsonObject): boolean {
  if (lists[type]) return asJsonMapList(shown[lists[type]]).length === 0;
  if (type === 'image' || type === 'image_split') return shown.has_image === false;
  return texts[type]?.every((key) => textOrEmpty(saved[key] ?? shown[key]).trim() === '') ?? false;
}
