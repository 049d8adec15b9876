interface Held {
  readonly address: string;
  views: number;
}

const held = new WeakMap<Blob, Held>();

/**
 * Where the page finds a picture that is on this phone, until the view lets it go. Views of the same picture share
 * the address: what one has drawn shows in the next one at once.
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
