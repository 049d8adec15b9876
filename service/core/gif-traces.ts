/** How often the pictures run, and their colours. Other notes hold what cameras and editors know of them. */
const neededNotes = new Set(['NETSCAPE2.0', 'ANIMEXTS1.0', 'ICCRGBG1012']);

const [image, extension, end] = [0x2c, 0x21, 0x3b];
const [comment, note] = [0xfe, 0xff];

/** The bytes of a table of colours, if these flags announce one. */
const tableLength = (flags = 0): number => (flags & 0x80 ? 3 << ((flags & 7) + 1) : 0);

/**
 * The same GIF without what stands in it beside its pictures, how long each shows, and how often all of them do.
 * Nothing for one that breaks off.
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
    // Blocks that each begin with their length, up to an empty one.
    while (gif[at]) at += gif[at]! + 1;
    if (++at > gif.length) return undefined;
    if (!isTrace) kept.push(gif.subarray(start, at));
  }
  return Buffer.concat([...kept, Buffer.of(end)]);
}
