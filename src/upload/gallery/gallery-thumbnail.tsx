import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useState } from 'preact/hooks';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import type { ThumbnailQueue } from './thumbnail-queue.ts';

interface GalleryThumbnailProps {
  readonly thumbnails: ThumbnailQueue;
  readonly path: string;
  /** In pixels of the screen. */
  readonly size: number;
  /** The whole picture, rather than a full tile. */
  readonly contain?: boolean;
  /** Until it is there. */
  readonly children?: ComponentChildren;
  /** In place of a photo that has gone, or that this phone can't show. */
  readonly fallback?: ComponentChildren;
}

/** A photo of the phone, once it has been read. */
export function GalleryThumbnail(props: GalleryThumbnailProps) {
  const { thumbnails, path, size, contain, children, fallback } = props;
  const [picture, setPicture] = useState<Blob>();
  const [isUnreadable, setUnreadable] = useState(false);
  // Before the first drawing, so that what is known already never flashes.
  useLayoutEffect(() => {
    const known = thumbnails.cached(path, size);
    setPicture(known);
    setUnreadable(false);
    if (known) return;
    return thumbnails.request(path, size, (loaded) => {
      setPicture(loaded);
      setUnreadable(!loaded);
    });
  }, [thumbnails, path, size]);
  if (picture) return <LocalPicture picture={picture} contain={contain} fallback={fallback} />;
  return isUnreadable ? fallback : children;
}

/** How many pixels of the screen a thing of that width has, within the sizes that photos are read in. */
export const screenPixels = (width: number, least: number, most: number): number =>
  Math.min(most, Math.max(least, Math.round(width * devicePixelRatio)));
