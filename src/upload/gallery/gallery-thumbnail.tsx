import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useState } from 'preact/hooks';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import type { ThumbnailQueue } from './thumbnail-queue.ts';

interface GalleryThumbnailProps {
  readonly thumbnails: ThumbnailQueue;
  readonly path: string;
  /** In pixels of the screen. */
  readonly size: number;
  /** Shows the whole picture, instead of filling the tile. */
  readonly contain?: boolean;
  /** Shown while the photo loads. */
  readonly children?: ComponentChildren;
  /** Shown if the photo is gone, or can't be displayed. */
  readonly fallback?: ComponentChildren;
}

/** A photo of the phone, once it has been read. */
export function GalleryThumbnail(props: GalleryThumbnailProps) {
  const { thumbnails, path, size, contain, children, fallback } = props;
  const [picture, setPicture] = useState<Blob>();
  const [isUnreadable, setUnreadable] = useState(false);
  // Before the browser paints, so that a cached photo doesn't flicker.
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

/** Converts a width on the page to device pixels, within the sizes in which photos are read. */
export const screenPixels = (width: number, least: number, most: number): number =>
  Math.min(most, Math.max(least, Math.round(width * devicePixelRatio)));
