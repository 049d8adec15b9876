import { useLayoutEffect, useState } from 'preact/hooks';
import { holdPictureAddress, letPictureAddressGo } from '../../ui/pictures/picture-address.ts';

/** Where pages find a picture that is on this phone, for as long as the view stands. */
export function useBlobAddress(picture: Blob | undefined): string | undefined {
  const [address, setAddress] = useState<string>();
  useLayoutEffect(() => {
    if (!picture) return;
    setAddress(holdPictureAddress(picture));
    return () => letPictureAddressGo(picture);
  }, [picture]);
  return address;
}
