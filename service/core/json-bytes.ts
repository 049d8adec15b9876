/** More entries make longer texts, fewer more calls: both take longer. */
const entriesAtOnce = 16;

/**
 * The same bytes as those of `JSON.stringify`, in half the time or less when there are millions: a few entries of a
 * list become a text of their own, since long texts are copied again and again. They take the place of earlier ones that
 * nobody needs any more: for new room of that size Node would look through all of its memory each time.
 */
export function jsonBytes(data: object, earlier?: Buffer): Buffer {
  let bytes = roomOf(earlier) ?? Buffer.allocUnsafe(65_536);
  let length = 0;
  const add = (text: string) => {
    // No letter takes more than three bytes for each code unit.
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

/** Small buffers share their memory with others. */
const roomOf = (earlier: Buffer | undefined): Buffer | undefined =>
  earlier && earlier.buffer.byteLength > Buffer.poolSize ? Buffer.from(earlier.buffer) : undefined;
