import { isJsonObject, type JsonObject, jsonDoubleOrNull, textOrEmpty } from '../../values/json.ts';

/** The sizes in which the service offers a picture; empty where it has none. */
export interface MediaSources {
  readonly thumb: string;
  readonly standard: string;
  readonly lowCard: string;
  readonly lowView: string;
}

/** A tile in a list, or the picture that a page is about. */
export type ImagePurpose = 'card' | 'detail';

/** The room for a picture on the screen, which decides how large a file is loaded. */
export interface PictureRoom {
  readonly purpose: ImagePurpose;
  /** In CSS pixels; 0 when the layout sets no limit. */
  readonly width: number;
  readonly height: number;
  readonly pixelRatio: number;
  readonly isGuest: boolean;
  readonly lowData: boolean;
}

const storagePath = /^(\/images\/storage\/(?:\d{12}|[A-Za-z0-9_-]{16})\/)/;

export function mediaSourcesOf(work: JsonObject): MediaSources {
  const { media_sources: sources } = work;
  if (isJsonObject(sources)) {
    return {
      thumb: textOrEmpty(sources.thumb),
      standard: textOrEmpty(sources.standard),
      lowCard: textOrEmpty(sources.low_card),
      lowView: textOrEmpty(sources.low_view),
    };
  }
  const image = textOrEmpty(work.image_url);
  const thumb = textOrEmpty(work.thumb_url) || image;
  const folder = storagePath.exec(thumb)?.[1];
  if (folder) {
    const [lowCard, lowView] = [`${folder}low-card`, `${folder}low-view`];
    return { thumb: `${folder}thumb`, standard: `${folder}standard`, lowCard, lowView };
  }
  return { thumb, standard: image, lowCard: thumb, lowView: image };
}

/** How many pixels long the picture's longer side needs to be: no more than the work has. */
export function targetImagePixels(work: JsonObject, ratio: number, height: number, width: number): number {
  const sides = [work.media_width, work.media_height].map((side) => jsonDoubleOrNull(side) ?? 0);
  const source = sides.every((side) => side > 0) ? Math.max(...sides) : Number.POSITIVE_INFINITY;
  const extent = Math.max(width > 0 ? width : 320, height > 0 ? height : 320);
  return Math.min(source, extent * ratio);
}

/** The link to fetch for this room: guests and users who save data never load the full size. */
export function chooseMediaSource(work: JsonObject, room: PictureRoom): string {
  const { thumb, standard, lowCard, lowView } = mediaSourcesOf(work);
  const first = (...links: string[]) => links.find((link) => link !== '') ?? '';
  if (room.isGuest) return room.lowData ? first(lowCard, thumb) : first(thumb, lowCard);
  const ratio = Math.min(room.pixelRatio > 0 ? room.pixelRatio : 1, room.lowData ? 1.5 : 2);
  const target = targetImagePixels(work, ratio, room.height, room.width);
  if (room.purpose === 'detail') {
    if (room.lowData) return first(lowView, standard);
    return target <= 480 ? first(thumb, standard) : first(standard, thumb);
  }
  if (!room.lowData) return first(standard, thumb);
  return target > 600 ? first(lowView, lowCard, thumb) : first(lowCard, thumb);
}
