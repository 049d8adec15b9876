/** More entries at once make longer texts, fewer make more calls: both are slower. */
const entriesAtOnce = 16;

/**
 * The same bytes as those of `JSON.stringify`, in half the time or less for millions of entries: it writes a
 * few entries of a list at a time, as long texts would be copied again and again. `earlier` is a buffer that
 * is no longer needed, and is overwritten: allocating a large new one each time would make Node collect
 * garbage.
 */
export function jsonBytes(data: object, earlier?: Buffer): Buffer {
  let bytes = roomOf(earlier) ?? Buffer.allocUnsafe(65_536);
  let length = 0;
  const add = (text: string) => {
    // In UTF-8 each code unit takes at most three bytes.
    if (length + text.length * 3 > bytes.length) {
      const larger = Buffer.allocUnsafe((bytes.length + text.length * 3) * 2);
      bytes.copy(larger, 0, 0, length);
      bytes = larger;
    }
    length += bytes.write(text, length);
  };
  const addValue = (value: unknown): void => {
    if (Array.isArray(value)) {
      for (let from = 0; from < value.length; from += entriesAtOnce) {
        const text = JSON.stringify(value.slice(from, from + entriesAtOnce));
        add((from === 0 ? '[' : ',') + text.slice(1, -1));
      }
      add(value.length > 0 ? ']' : '[]');
    } else if (typeof value === 'object' && value !== null) {
      let before = '{';
      for (const [key, one] of Object.entries(value)) {
        if (one === undefined) continue;
        add(`${before}${JSON.stringify(key)}:`);
        addValue(one);
        before = ',';
      }
      add(before === '{' ? '{}' : '}');
    } else add(JSON.stringify(value));
  };
  addValue(data);
  return bytes.subarray(0, length);
}

/** The memory of the earlier buffer. Small buffers share theirs with others, and are not reused. */
const roomOf = (earlier: Buffer | undefined): Buffer | undefined =>
  earlier && earlier.buffer.byteLength > Buffer.poolSize ? Buffer.from(earlier.buffer) : undefined;
