import sharp from 'sharp';

const side = 32;
const within = 8;

/** A picture as 32 × 32 grey levels. A short hash couldn't tell two photos of a series apart. */
export type GreyPicture = Float32Array;

/** Reads a picture, turned upright. Fails for files that are no picture. */
export async function readGrey(source: string | Uint8Array): Promise<GreyPicture> {
  const edge = side * within;
  const pixels = await sharp(source)
    .autoOrient()
    .flatten({ background: '#fff' })
    .greyscale()
    // The faster way shifts the picture by half a pixel, which would make it look like another photo.
    .resize(edge, edge, { fit: 'fill', fastShrinkOnLoad: false })
    .raw()
    .toBuffer();
  const levels = new Float32Array(side * side);
  for (let y = 0; y < edge; y++)
    for (let x = 0; x < edge; x++)
      levels[Math.floor(y / within) * side + Math.floor(x / within)]! += pixels[y * edge + x]! / within ** 2;
  return levels;
}

/**
 * The largest difference between copies of one photo. In the next photo of a series some fields differ more.
 */
const mostChange = 5;

export const isSamePicture = (one: GreyPicture, other: GreyPicture): boolean =>
  one.every((level, place) => Math.abs(level - other[place]!) <= mostChange);

/** Copies have the same proportions, but for rounding. Pictures with others needn't be read. */
export const areProportionsAlike = (
  one: { readonly width: number; readonly height: number },
  other: { readonly width: number; readonly height: number },
): boolean => Math.abs((one.width * other.height) / (one.height * other.width) - 1) < 0.02;
