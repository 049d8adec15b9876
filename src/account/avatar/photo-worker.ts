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
  const picture = await createImageBitmap(photo, {
    resizeWidth: Math.max(1, Math.round(width * scale)),
    resizeHeight: Math.max(1, Math.round(height * scale)),
    resizeQuality: 'medium',
  });
  return { width, height, picture };
}

async function renderAvatarPng({ left, top, side }: PhotoSquare): Promise<Blob> {
  const square = await createImageBitmap(photo!, left, top, side, side, {
    resizeWidth: avatarSide,
    resizeHeight: avatarSide,
    resizeQuality: 'high',
  });
  const canvas = new OffscreenCanvas(avatarSide, avatarSide);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = 'white';
  pen.fillRect(0, 0, avatarSide, avatarSide);
  pen.drawImage(square, 0, 0);
  return canvas.convertToBlob({ type: 'image/png' });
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
