import { asJsonMapList, type JsonObject, textOrEmpty } from '../../../values/json.ts';

/** The lists without which nothing of a block is drawn. */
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
/** The same of texts: one of them is enough. */
const texts: Readonly<Record<string, readonly string[]>> = {
  section: heading,
  section_title: heading,
  text: ['title', 'text'],
  video: media,
  music: media,
};

/** Whether a block of that kind, with these settings as they were saved and as they are shown, is an empty frame. */
export function isBlank(type: string, saved: JsonObject, shown: JsonObject): boolean {
  if (lists[type]) return asJsonMapList(shown[lists[type]]).length === 0;
  if (type === 'image' || type === 'image_split') return shown.has_image === false;
  return texts[type]?.every((key) => textOrEmpty(saved[key] ?? shown[key]).trim() === '') ?? false;
}
