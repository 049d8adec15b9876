import { pictureSuffix } from '../../images/picture-kind.ts';

interface ExportFormatSpec {
  readonly type: string;
  /** 0 to 1. */
  readonly quality: number;
}

const specs: Readonly<Record<string, ExportFormatSpec | undefined>> = {
  'jpeg-80': { type: 'image/jpeg', quality: 0.8 },
  'jpeg-100': { type: 'image/jpeg', quality: 1 },
  png: { type: 'image/png', quality: 1 },
  webp: { type: 'image/webp', quality: 0.92 },
};

/** The type and quality for a format's code. An unknown code gives a JPEG of good quality. */
export const exportFormatSpec = (code: string): ExportFormatSpec =>
  specs[code] ?? { type: 'image/jpeg', quality: 0.9 };

/** The type of a picture by its first bytes. */
export function sniffImageMime(bytes: Uint8Array): string {
  const suffix = pictureSuffix(bytes);
  return suffix && ['png', 'webp', 'gif'].includes(suffix) ? `image/${suffix}` : 'image/jpeg';
}

/** The time to the minute, for file names. */
export function exportStamp(time: Date): string {
  const two = (value: number) => String(value).padStart(2, '0');
  const day = `${time.getFullYear()}${two(time.getMonth() + 1)}${two(time.getDate())}`;
  return `${day}-${two(time.getHours())}${two(time.getMinutes())}`;
}
