/** A font, or the part of one that draws some characters. Parts of the same family make one font. */
export interface FontPart {
  readonly family: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** First and last code point of each range. */
  readonly ranges: readonly (readonly [first: number, last: number])[];
}

/**
 * Adds the parts to the page, all at once: each addition makes the browser lay out every text again. Returns the parts
 * that are no usable font.
 */
export async function addFontParts(parts: readonly FontPart[]): Promise<FontPart[]> {
  const damaged: FontPart[] = [];
  const faces = await Promise.all(
    parts.map(async (part) => {
      const unicodeRange = part.ranges
        .map(([first, last]) => `U+${first.toString(16)}-${last.toString(16)}`)
        .join();
      try {
        // Without the range of weights the browser would thicken the letters itself where they are bold.
        return await new FontFace(part.family, part.bytes, { unicodeRange, weight: '100 900' }).load();
      } catch {
        damaged.push(part);
        return undefined;
      }
    }),
  );
  for (const face of faces) if (face) document.fonts.add(face);
  return damaged;
}
