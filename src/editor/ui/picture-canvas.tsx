/*
 * Shows an image from the first source at hand: the drawn preview, then the thumbnail link, then a
 * waiting span that gets a text once there is a problem. A preview is painted onto a canvas with
 * as many pixels as the screen uses for it.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import type { EditorImage } from '../session/editor-image.ts';
import css from './picture-canvas.module.css';

/** The picture as it is now, filling the place that it is given. */
export function EditorItemPicture({ image }: { image: EditorImage }) {
  const preview = image.preview.value;
  if (preview) return <PictureCanvas picture={preview.picture} />;
  // An edited image skips the thumbnail, which could show it without its edits.
  if (image.thumbUrl && !image.edited.value) return <MediaImageView link={image.thumbUrl} height="100%" />;
  return <span class={css.waiting}>{image.problem.value && '读不了'}</span>;
}

/** Drawn no larger than it is seen: the picture itself may go. */
function PictureCanvas({ picture }: { picture: ImageBitmap }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    const { clientWidth, clientHeight } = canvas.current!;
    const [width, height] = [clientWidth, clientHeight].map((side) => Math.ceil(side * devicePixelRatio)) as [
      number,
      number,
    ];
    // Setting the size also clears the canvas, so it has to come before the drawing.
    Object.assign(canvas.current!, { width, height });
    const pen = canvas.current!.getContext('2d')!;
    // The larger scale covers the canvas and crops the rest evenly: 400×300 on 200×200 is scaled
    // by 2/3 to about 267×200, starting at x = -33.
    const scale = Math.max(width / picture.width, height / picture.height);
    const [drawnWidth, drawnHeight] = [picture.width * scale, picture.height * scale];
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(picture, (width - drawnWidth) / 2, (height - drawnHeight) / 2, drawnWidth, drawnHeight);
  }, [picture]);
  return <canvas ref={canvas} class={css.picture} />;
}
