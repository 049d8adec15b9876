import sharp from 'sharp';

const side = 32;
const within = 8;

/** A picture as 32 × 32 levels of grey. Short hashes confuse two photos of one series. */
export type GreyPicture = Float32Array;

/** Of an upright picture, before anybody has turned or marked it. Fails for what is none. */
export async function readGrey(source: string | Uint8Array): Promise<GreyPicture> {
  const edge = side * within;
  const pixels = await sharp(source)
    .autoOrient()
    .flatten({ background: '#fff' })
    .greyscale()
    // Exactly: a shift by half a pixel looks like another photo.
    .resize(edge, edge, { fit: 'fill', fastShrinkOnLoad: false })
    .raw()
    .toBuffer();
  const levels = new Float32Array(side * side);
  for (let y = 0; y < edge; y++)
    for (let x = 0; x < edge; x++)
      levels[Math.floor(y / within) * side + Math.floor(x / within)]! += pixels[y * edge + x]! / within ** 2;
  return levels;
}

/** In smaller and newly encoded copies no field changes by more; in the next photo of a series some do. */
const mostChange = 5;

export const isSamePicture = (one: GreyPicture, other: GreyPicture): boolean =>
  one.every((level, place) => Math.abs(level - other[place]!) <= mostChange);

/** Copies keep the proportions, but for half a pixel. Of others nothing needs to be read. */
export const areProportionsAlike = (
  one: { readonly width: number; readonly height: number },
  other: { readonly width: number; readonly height: number },
): boolean => Math.abs((one.width * other.height) / (one.height * other.width) - 1) < 0.02;
