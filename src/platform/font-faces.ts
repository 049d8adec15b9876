/** A font, or the part of one that draws some characters. Parts of the same family make one font. */
export interface FontPart {
  readonly family: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** First and last code point of each range. */
  readonly ranges: readonly (readonly [first: number, last: number])[];
}

/**
 * Lets texts use these, all from the same moment on: each addition lays out every text of the page anew. Gives the
 * parts that were no usable font.
 */
export async function addFontParts(parts: readonly FontPart[]): Promise<FontPart[]> {
  const damaged: FontPart[] = [];
  const faces = await Promise.all(
    parts.map(async (part) => {
      const unicodeRange = part.ranges
        .map(([first, last]) => `U+${first.toString(16)}-${last.toString(16)}`)
        .join();
      try {
        // Without its range of weights the browser would smear a bold of its own over the letters.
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
