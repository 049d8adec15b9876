interface Held {
  readonly address: string;
  views: number;
}

const held = new WeakMap<Blob, Held>();

/**
 * An object URL for a picture on this phone, which lasts until the view calls `letPictureAddressGo`. Views of the same
 * picture share the address: once one has drawn it, the next one shows it at once.
 */
export function holdPictureAddress(picture: Blob): string {
  const known = held.get(picture) ?? { address: URL.createObjectURL(picture), views: 0 };
  known.views++;
  held.set(picture, known);
  return known.address;
}

export function letPictureAddressGo(picture: Blob): void {
  const known = held.get(picture)!;
  if (--known.views > 0) return;
  held.delete(picture);
  URL.revokeObjectURL(known.address);
}
