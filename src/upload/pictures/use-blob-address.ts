import { useLayoutEffect, useState } from 'preact/hooks';
import { holdPictureAddress, letPictureAddressGo } from '../../ui/pictures/picture-address.ts';

/** An object URL for a picture in memory, released with the view. */
export function useBlobAddress(picture: Blob | undefined): string | undefined {
  const [address, setAddress] = useState<string>();
  useLayoutEffect(() => {
    if (!picture) return;
    setAddress(holdPictureAddress(picture));
    return () => letPictureAddressGo(picture);
  }, [picture]);
  return address;
}
