import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useState } from 'preact/hooks';
import css from './local-picture.module.css';

interface LocalPictureProps {
  readonly picture: Blob;
  /** In degrees, clockwise. */
  readonly rotation?: number;
  /** The whole picture shows, instead of filling its place. */
  readonly contain?: boolean;
  /** For what the phone can't show. */
  readonly fallback?: ComponentChildren;
}

/** A picture that is on this phone. It fills its parent. */
export function LocalPicture({ picture, rotation = 0, contain, fallback = null }: LocalPictureProps) {
  const [address, setAddress] = useState('');
  const [isBroken, setBroken] = useState(false);
  useLayoutEffect(() => {
    const made = URL.createObjectURL(picture);
    setAddress(made);
    setBroken(false);
    return () => URL.revokeObjectURL(made);
  }, [picture]);
  if (isBroken) return <>{fallback}</>;
  const look = [css.picture, contain && css.contain, rotation % 180 !== 0 && css.sideways];
  return address ? (
    <span class={css.box}>
      <img
        src={address}
        alt=""
        class={look.filter(Boolean).join(' ')}
        style={rotation ? { rotate: `${rotation}deg` } : undefined}
        onError={() => setBroken(true)}
      />
    </span>
  ) : null;
}
