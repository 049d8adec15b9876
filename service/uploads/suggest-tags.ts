import { characterTags, type Tag, tagLine } from '../catalog/tags.ts';
import type { Json } from '../core/area.ts';

/** The overall look of a picture. `hue` is in degrees, saturation and light are from 0 to 1. */
interface Look {
  readonly hue: number;
  readonly saturation: number;
  readonly light: number;
  /** A hash of the colours, for choices that only have to be constant. */
  readonly mix: number;
}

function lookOf(colours: readonly number[]): Look {
  const mean = [0, 1, 2].map(
    (channel) => colours.filter((_, index) => index % 3 === channel).reduce((sum, one) => sum + one, 0) / 9,
  );
  const [red = 0, green = 0, blue = 0] = mean;
  const [most, least] = [Math.max(...mean), Math.min(...mean)];
  const span = most - least || 1;
  const hue =
    most === red
      ? (green - blue) / span
      : most === green
        ? 2 + (blue - red) / span
        : 4 + (red - green) / span;
  return {
    hue: (hue * 60 + 360) % 360,
    saturation: most === 0 ? 0 : (most - least) / most,
    light: most / 255,
    mix: colours.reduce((sum, one) => (sum * 31 + one) % 65_521, 7),
  };
}

/** The scene that the colours suggest, and whether they do so clearly. */
function sceneOf({ hue, saturation, light }: Look): readonly [name: string, isClear: boolean] {
  if (light < 0.25) return ['影棚', light < 0.15];
  if (saturation < 0.12) return light > 0.8 ? ['雪地', true] : ['老街', false];
  const isClear = saturation > 0.35;
  if (hue < 20 || hue >= 290) return ['花田', isClear];
  if (hue < 65) return ['沙漠', isClear];
  if (hue < 170) return ['森林', isClear];
  return [light > 0.6 ? '海边' : '湖边', isClear];
}

function styleOf({ saturation, light }: Look): string {
  if (light < 0.35) return '暗黑';
  if (saturation < 0.2) return '胶片';
  return light > 0.75 ? '日系' : '电影感';
}

const poses = ['正面', '侧身', '回眸', '席地', '台阶', '奔跑', '转身'];

export interface Suggestion extends Json {
  /** One tag below a root, by the root's id. */
  readonly roots: Readonly<Record<string, { readonly tag_id: number; readonly state: 'auto' | 'guess' }>>;
  /** Several tags below one. */
  readonly multi: Readonly<Record<string, { readonly tag_ids: readonly number[] }>>;
}

/** Suggests tags by the picture's colours alone, so that the same picture always gets the same ones. */
export function suggestTags(tags: readonly Tag[], colours: readonly number[]): Suggestion {
  const look = lookOf(colours);
  const [scene, isClear] = sceneOf(look);
  const characters = characterTags(tags).filter(({ tag }) => !tag.is_custom);
  const found = (name: string) => tags.find((tag) => tag.name_zh === name && tag.parent_tag_id !== null);
  const below = <T>(tag: Tag | undefined, value: (id: number) => T) => {
    const root = tagLine(tags, tag?.tag_id ?? null)[0];
    return tag && root ? [[String(root.tag_id), value(tag.tag_id)] as const] : [];
  };
  const one = (state: 'auto' | 'guess') => (tag_id: number) => ({ tag_id, state });
  return {
    roots: Object.fromEntries([
      ...below(found(scene), one(isClear ? 'auto' : 'guess')),
      ...below(found(styleOf(look)), one('auto')),
      ...below(characters[look.mix % characters.length]?.tag, one('guess')),
    ]),
    multi: Object.fromEntries(
      below(found(poses[look.mix % poses.length] ?? ''), (id) => ({ tag_ids: [id] })),
    ),
  };
}
