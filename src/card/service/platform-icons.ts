import { type ReadonlySignal, signal } from '@preact/signals';
import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import type { Glyph } from '../../ui/look/icons.tsx';
import { asJsonMap, asJsonMapList, isJsonObject, jsonDoubleOrNull, textOrEmpty } from '../../values/json.ts';

/** The icon of a platform: drawn from its paths, or the picture at `url` when it has none. */
export interface PlatformIcon extends Glyph {
  /** "official" for the platform's own logo, which fills the whole tile. */
  readonly source: string;
  /** "white" paints it white. */
  readonly tint: string;
  readonly url: string;
}

export function parsePlatformIcon(value: unknown): PlatformIcon | undefined {
  if (!isJsonObject(value) || Object.keys(value).length === 0) return undefined;
  return {
    source: textOrEmpty(value.source),
    tint: textOrEmpty(value.tint),
    url: textOrEmpty(value.url),
    viewBox: readViewBox(value.viewbox),
    paths: asJsonMapList(value.paths).map(({ fill, even_odd, ops }) => ({
      colour: textOrEmpty(fill),
      evenOdd: even_odd === true,
      commands: Array.isArray(ops) ? ops.flatMap(readCommand) : [],
    })),
  };
}

function readViewBox(value: unknown): Glyph['viewBox'] {
  const numbers = Array.isArray(value) ? value.map((side) => jsonDoubleOrNull(side) ?? 0) : [];
  const [x, y, width, height] = numbers;
  const isWhole = numbers.length === 4;
  return isWhole ? [x!, y!, width!, height!] : [0, 0, 24, 24];
}

/** A drawing command: a letter and its numbers, up to the first value that isn't one. */
function readCommand(value: unknown): (readonly unknown[])[] {
  if (!Array.isArray(value) || typeof value[0] !== 'string') return [];
  const numbers = value.slice(1).map(jsonDoubleOrNull);
  const end = numbers.indexOf(undefined);
  return [[value[0], ...(end < 0 ? numbers : numbers.slice(0, end))]];
}

/** The icons of all platforms, loaded once in a run. A view that reads them is redrawn when they come. */
export class PlatformIconRegistry {
  readonly #icons = signal<ReadonlyMap<string, PlatformIcon>>(new Map());
  readonly icons: ReadonlySignal<ReadonlyMap<string, PlatformIcon>> = this.#icons;
  #loading: Promise<void> | undefined;

  /** Loads the icons unless they are there. After a failure cards show without them, until a later call. */
  loadPlatformIconsOnce(api: ApiClient): Promise<void> {
    if (this.#icons.peek().size > 0) return Promise.resolve();
    this.#loading ??= this.#load(api).finally(() => {
      this.#loading = undefined;
    });
    return this.#loading;
  }

  async #load(api: ApiClient): Promise<void> {
    try {
      const options = { clearSessionOnEnd: false };
      const reply = await api.requestJson('GET', '/api/app/v1/creator/platform-icons', options);
      const icons = new Map<string, PlatformIcon>();
      for (const [platform, value] of Object.entries(asJsonMap(reply.icons))) {
        const icon = parsePlatformIcon(value);
        if (icon && (icon.paths.length > 0 || icon.url !== '')) icons.set(platform, icon);
      }
      this.#icons.value = icons;
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
    }
  }
}

export const platformIcons = new PlatformIconRegistry();
