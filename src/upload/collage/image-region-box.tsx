import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import css from './image-region-box.module.css';

interface ImageRegionProps {
  readonly address: string;
  /** The size of the whole picture; the one at `address` may be a smaller copy. */
  readonly size: PictureSize;
  readonly region: PixelRect;
}

/** Shows a part of a picture in the part's own proportions, in the full width of its container. */
export function ImageRegionBox({ address, size, region }: ImageRegionProps) {
  const { x, y, w, h } = region;
  const place = {
    width: `${(size.width / w) * 100}%`,
    height: `${(size.height / h) * 100}%`,
    translate: `${(-x / size.width) * 100}% ${(-y / size.height) * 100}%`,
  };
  return (
    <span class={css.box} style={{ aspectRatio: w / (h || 1) }}>
      <img class={css.picture} src={address} alt="" draggable={false} style={place} />
    </span>
  );
}
