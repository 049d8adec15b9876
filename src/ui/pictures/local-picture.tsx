import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import css from './local-picture.module.css';
import { holdPictureAddress, letPictureAddressGo } from './picture-address.ts';

interface LocalPictureProps {
  readonly picture: Blob;
  /** In degrees, clockwise. */
  readonly rotation?: number;
  /** The whole picture shows, instead of filling its place. */
  readonly contain?: boolean;
  /** Shown in place of a picture that the phone can't show. */
  readonly fallback?: ComponentChildren;
  /** Called when the picture is there, or turns out to be broken. */
  readonly onSettled?: () => void;
}

/** A picture that is on this phone. It fills its parent. */
export function LocalPicture({
  picture,
  rotation = 0,
  contain,
  fallback = null,
  onSettled,
}: LocalPictureProps) {
  const image = useRef<HTMLImageElement>(null);
  const [broken, setBroken] = useState<Blob>();
  const isBroken = broken === picture;
  useLayoutEffect(() => {
    if (isBroken) return;
    image.current!.src = holdPictureAddress(picture);
    return () => letPictureAddressGo(picture);
  }, [picture, isBroken]);
  if (isBroken) return <>{fallback}</>;
  const isSideways = rotation % 180 !== 0;
  const look = [css.picture, contain && css.contain, isSideways && css.sideways];
  return (
    <span class={`${css.box} ${isSideways ? css.measured : ''}`}>
      <img
        ref={image}
        alt=""
        class={look.filter(Boolean).join(' ')}
        style={rotation ? { rotate: `${rotation}deg` } : undefined}
        onLoad={onSettled}
        onError={() => {
          setBroken(picture);
          onSettled?.();
        }}
      />
    </span>
  );
}
