/** Extensions with the number of repeats and the colour profile. Others may hold metadata. */
const neededNotes = new Set(['NETSCAPE2.0', 'ANIMEXTS1.0', 'ICCRGBG1012']);

const [image, extension, end] = [0x2c, 0x21, 0x3b];
const [comment, note] = [0xfe, 0xff];

/** The length of a colour table in bytes; 0 if the flags say that there is none. */
const tableLength = (flags = 0): number => (flags & 0x80 ? 3 << ((flags & 7) + 1) : 0);

/**
 * The same GIF without comments and metadata. Its pictures, their timing and the number of repeats stay.
 * `undefined` for an incomplete file.
 */
export function cutGifTraces(gif: Buffer): Buffer | undefined {
  let at = 13 + tableLength(gif[10]);
  const kept = [gif.subarray(0, at)];
  while (at < gif.length && gif[at] !== end) {
    const start = at;
    let isTrace = false;
    if (gif[at] === image) at += 11 + tableLength(gif[at + 9]);
    else if (gif[at] === extension) {
      const name = gif.toString('latin1', at + 3, at + 14);
      isTrace = gif[at + 1] === comment || (gif[at + 1] === note && !neededNotes.has(name));
      at += 2;
    } else return undefined;
    // Data blocks follow, each beginning with its length, up to an empty one.
    while (gif[at]) at += gif[at]! + 1;
    if (++at > gif.length) return undefined;
    if (!isTrace) kept.push(gif.subarray(start, at));
  }
  return Buffer.concat([...kept, Buffer.of(end)]);
}
