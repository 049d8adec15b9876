import type { PhotoSize, PhotoSquare } from './crop-geometry.ts';

// Scaling a photo of a phone takes many times the length of a frame: here it holds up nobody.

export type PhotoTask = { readonly photo: Blob } | { readonly square: PhotoSquare };

export interface PhotoPreview extends PhotoSize {
  /** The photo, small enough to be moved about with every frame. */
  readonly picture: ImageBitmap;
}

export type PhotoAnswer =
  { readonly preview: PhotoPreview } | { readonly avatar: Blob } | { readonly failure: string };

const avatarSide = 512;
/** Sharp in the frame at any pixel density, and still good when zoomed in. */
const shorterSide = 1600;
/** No phone's graphics take less. */
const longerSide = 4096;

let photo: ImageBitmap | undefined;

async function openPhoto(file: Blob): Promise<PhotoPreview> {
  photo = await createImageBitmap(file);
  const { width, height } = photo;
  const scale = Math.min(1, shorterSide / Math.min(width, height), longerSide / Math.max(width, height));
  const picture = drawPart(
    { left: 0, top: 0, width, height },
    { width: Math.ceil(width * scale), height: Math.ceil(height * scale) },
  );
  return { width, height, picture: picture.transferToImageBitmap() };
}

/** A PNG of 512 × 512 pixels. */
const renderAvatarPng = ({ left, top, side }: PhotoSquare): Promise<Blob> =>
  drawPart({ left, top, width: side, height: side }, { width: avatarSide, height: avatarSide }).convertToBlob(
    {
      type: 'image/png',
    },
  );

/**
 * Only drawing turns a photo the way the camera was held: bitmaps cut or handed on otherwise forget it.
 * What is transparent becomes white.
 */
function drawPart(part: PhotoSize & { left: number; top: number }, size: PhotoSize): OffscreenCanvas {
  const canvas = new OffscreenCanvas(size.width, size.height);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = 'white';
  pen.fillRect(0, 0, size.width, size.height);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(photo!, part.left, part.top, part.width, part.height, 0, 0, size.width, size.height);
  return canvas;
}

const answer = (message: PhotoAnswer, transfer: Transferable[] = []) =>
  self.postMessage(message, { transfer });

self.onmessage = async ({ data }: MessageEvent<PhotoTask>) => {
  try {
    if ('square' in data) answer({ avatar: await renderAvatarPng(data.square) });
    else {
      const preview = await openPhoto(data.photo);
      answer({ preview }, [preview.picture]);
    }
  } catch (error) {
    answer({ failure: String(error) });
  }
};
