import type { Json } from '../../core/area.ts';
import { addressIn } from '../addresses.ts';

type Provider = readonly [label: string, page: RegExp];

/** Pages of one film or one piece of music; short links don't say where they lead. */
const providers: Readonly<Record<string, readonly Provider[]>> = {
  video: [
    ['B站', /^https?:\/\/(?:www\.|m\.)?bilibili\.com\/video\/(\w+)/],
    ['抖音', /^https?:\/\/(?:www\.)?douyin\.com\/video\/(\d+)/],
    ['YouTube', /^https?:\/\/(?:www\.|m\.)?youtube\.com\/watch\?(?:.*&)?v=([\w-]+)/],
  ],
  music: [
    ['网易云音乐', /^https?:\/\/music\.163\.com\/(?:#\/)?(?:song|playlist|album)\?(?:.*&)?id=(\d+)/],
    ['QQ 音乐', /^https?:\/\/y\.qq\.com\/n\/ryqq\/(?:songDetail|playlist|albumDetail)\/(\w+)/],
    ['Spotify', /^https?:\/\/open\.spotify\.com\/(?:track|playlist|album)\/(\w+)/],
    ['Apple Music', /^https?:\/\/music\.apple\.com\/\S+\/(\d+)/],
  ],
};

/** What the service finds out about the address of a film or of music; empty when it doesn't know the page. */
export function recognise(type: string, address: unknown): Json {
  for (const [provider_label, page] of providers[type] ?? []) {
    const id = page.exec(addressIn(address))?.[1];
    if (id) return { [`${type}_id`]: id, provider_label };
  }
  return { [`${type}_id`]: '', provider_label: '' };
}
