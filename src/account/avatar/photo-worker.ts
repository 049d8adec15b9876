import { drawPart, type PictureSize } from '../../images/pixels/draw-part.ts';
import { handOver, serveCalls } from '../../platform/serve-calls.ts';
import type { PhotoSquare } from './crop-geometry.ts';

// Scaling a phone's photo takes many times the length of a frame. In this worker it doesn't block the page.

export interface PhotoPreview extends PictureSize {
  /** The photo, small enough to be moved about with every frame. */
  readonly picture: ImageBitmap;
}

const avatarSide = 512;
/** Sharp in the frame at any pixel density, and still good when zoomed in. */
const shorterSide = 1600;
/** Every phone can draw pictures of this size. */
const longerSide = 4096;

let photo: ImageBitmap | undefined;

async function open(file: Blob): Promise<PhotoPreview> {
  photo = await createImageBitmap(file);
  const { width, height } = photo;
  const scale = Math.min(1, shorterSide / Math.min(width, height), longerSide / Math.max(width, height));
  const size = { width: Math.ceil(width * scale), height: Math.ceil(height * scale) };
  const picture = drawPart(photo, { left: 0, top: 0, width, height }, size).transferToImageBitmap();
  return handOver({ width, height, picture }, picture);
}

/** A PNG of 512 × 512 pixels, out of the photo that was opened. */
const cut = ({ left, top, side }: PhotoSquare): Promise<Blob> =>
  drawPart(
    photo!,
    { left, top, width: side, height: side },
    { width: avatarSide, height: avatarSide },
  ).convertToBlob({ type: 'image/png' });

const functions = { open, cut };
export type PhotoFunctions = typeof functions;
serveCalls(functions);
