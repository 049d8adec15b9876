export interface PictureSize {
  readonly width: number;
  readonly height: number;
}

export interface PicturePart extends PictureSize {
  readonly left: number;
  readonly top: number;
}

/**
 * Draws a part of a picture at another size, in a worker. Only drawing rotates a photo the way the camera was held:
 * a bitmap that is cropped or copied in another way loses that. Transparent parts get the colour `ground`.
 */
export function drawPart(
  picture: CanvasImageSource,
  part: PicturePart,
  size: PictureSize,
  ground = 'white',
): OffscreenCanvas {
  const canvas = new OffscreenCanvas(size.width, size.height);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = ground;
  pen.fillRect(0, 0, size.width, size.height);
  // The default quality makes stripes of fine patterns.
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, part.left, part.top, part.width, part.height, 0, 0, size.width, size.height);
  return canvas;
}

/** An empty, transparent canvas. Throws when it is too large for the browser, which would just draw nothing. */
export function createPicture({ width, height }: PictureSize): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  pen?.fillRect(width - 1, height - 1, 1, 1);
  // Some browsers add noise to what is read.
  const isThere = pen && pen.getImageData(width - 1, height - 1, 1, 1).data[3]! > 250;
  if (!isThere) throw new Error(`No room for ${width} × ${height} pixels.`);
  pen.clearRect(width - 1, height - 1, 1, 1);
  return canvas;
}
