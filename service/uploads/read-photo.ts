import readExif, { type Exif } from 'exif-reader';
import type { Metadata } from 'sharp';
import { badRequest, type StoredFile } from '../core/area.ts';
import {
  drawSent,
  mostPictureBytes,
  openUpright,
  pixelsOf,
  readMetadata,
  tooLarge,
} from '../core/picture-files.ts';
import type { Position } from '../core/position.ts';
import type { ShootingParams } from '../works/work.ts';

/** What the service has read from an uploaded picture. */
export interface Photo {
  readonly type: string;
  readonly ending: string;
  /** The size after turning the picture upright. */
  readonly width: number;
  readonly height: number;
  /** The mean colours of a 3 × 3 grid, row by row: red, green and blue of each. */
  readonly colours: readonly number[];
  /** The file is labelled as made by AI. */
  readonly hasAiLabel: boolean;
  readonly position: Position | null;
  readonly params: ShootingParams | null;
}

/** The accepted formats with their file endings. */
const endings: Readonly<Record<string, string>> = { jpeg: 'jpg', png: 'png', webp: 'webp', tiff: 'tif' };

/** Decodes the whole picture, as the head of a truncated file looks fine. */
export async function readPhoto({ path, size }: StoredFile): Promise<Photo> {
  if (size === 0) throw badRequest('这是一个空文件，请重新选择。', 'file_empty');
  if (size > mostPictureBytes) throw badRequest(tooLarge, 'file_too_large');
  const read = await readMetadata(path);
  const ending = endings[read?.format ?? ''];
  if (!read || !ending) throw badRequest('只支持 JPG、PNG、WebP 和 TIFF 图片。', 'file_type_unsupported');
  const colours = await drawSent(pixelsOf(read), () =>
    openUpright(path, { failOn: 'truncated' })
      .resize(3, 3, { fit: 'fill' })
      .flatten({ background: '#fff' })
      .toColourspace('srgb')
      .raw()
      .toBuffer(),
  );
  const exif = exifOf(read);
  return {
    type: `image/${read.format}`,
    ending,
    ...read.autoOrient,
    colours: [...colours],
    hasAiLabel: saysAi(read),
    position: positionOf(exif),
    params: paramsOf(exif),
  };
}

function exifOf({ exif }: Metadata): Partial<Exif> {
  try {
    return exif ? readExif(exif) : {};
  } catch {
    return {};
  }
}

/** Texts in the metadata that label a picture as made by AI. */
const aiMarks = ['AIGC', 'trainedAlgorithmicMedia'];

function saysAi({ exif, xmp, iptc, comments = [] }: Metadata): boolean {
  const texts = [exif, xmp, iptc, ...comments.flatMap(({ keyword, text }) => [keyword, text])];
  return aiMarks.some((mark) => texts.some((text) => text?.includes(mark)));
}

/** Phones that hide the place fill its fields with zeros. */
function positionOf({ GPSInfo: gps = {} }: Partial<Exif>): Position | null {
  const degrees = ([whole = NaN, minutes = 0, seconds = 0]: readonly number[] = []) =>
    whole + minutes / 60 + seconds / 3600;
  const latitude = degrees(gps.GPSLatitude) * (gps.GPSLatitudeRef === 'S' ? -1 : 1);
  const longitude = degrees(gps.GPSLongitude) * (gps.GPSLongitudeRef === 'W' ? -1 : 1);
  const isKnown = Number.isFinite(latitude + longitude) && (latitude !== 0 || longitude !== 0);
  return isKnown ? [latitude, longitude] : null;
}

function paramsOf({ Image: image = {}, Photo: photo = {} }: Partial<Exif>): ShootingParams | null {
  const { Make: make = '', Model: model = '' } = image;
  const { ExposureTime: seconds, FNumber: aperture, ISOSpeedRatings: speed, LensModel: lens = '' } = photo;
  // Many model names begin with the maker already.
  const camera = (model.startsWith(make.split(' ')[0] ?? '') ? model : `${make} ${model}`).trim();
  const exposure = [
    seconds && (seconds < 0.4 ? `1/${Math.round(1 / seconds)}s` : `${seconds}s`),
    aperture && `f/${aperture}`,
    speed && `ISO ${speed}`,
  ];
  const lines = [[camera, lens], exposure].map((parts) => parts.filter(Boolean).join(' · ')).filter(Boolean);
  return lines.length > 0 ? { lines, camera, lens } : null;
}
