import sharp from 'sharp';

const side = 32;
const within = 8;

/** A picture as 32 × 32 levels of grey, with its proportions. Short hashes confuse two photos of one series. */
export interface GreyPicture {
  readonly ratio: number;
  readonly levels: Float32Array;
}

/** Of an upright picture, before anybody has turned or marked it. Fails for what is none. */
export async function readGrey(source: string | Uint8Array): Promise<GreyPicture> {
  const image = sharp(source);
  const { width, height } = (await image.metadata()).autoOrient;
  const edge = side * within;
  const pixels = await image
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
  return { ratio: width / height, levels };
}

/** In smaller and newly encoded copies no field changes by more; in the next photo of a series some do. */
const mostChange = 5;

export const isSamePicture = (one: GreyPicture, other: GreyPicture): boolean =>
  Math.abs(one.ratio / other.ratio - 1) < 0.02 &&
  one.levels.every((level, place) => Math.abs(level - other.levels[place]!) <= mostChange);
