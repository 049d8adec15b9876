/**
 * The same bytes as those of `JSON.stringify`, in half the time or less when there are millions: each entry of a list
 * becomes a text of its own, since long texts are copied again and again. `room` is how many there may be.
 */
export function jsonBytes(data: object, room = 0): Buffer {
  let bytes = Buffer.allocUnsafe(room + 65_536);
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
      let before = '[';
      for (const one of value) {
        add(before + (JSON.stringify(one) ?? 'null'));
        before = ',';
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
