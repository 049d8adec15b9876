const segment = 0x18538067;
const tags = 0x1254c367;
const trackList = 0x1654ae6b;
const track = 0xae;
const trackNumber = 0xd7;
const trackType = 0x83;
const cluster = 0x1f43b675;
const block = 0xa3;
/** Contains a block and data about it. */
const blockGroup = 0xa0;
const blockInGroup = 0xa1;
const checksum = 0xbf;
/** An element that players skip. */
const filler = 0xec;

/** Elements whose children are read too. */
const holders = new Set([segment, trackList, cluster]);
/** The types of tracks with pictures and with sound. */
const shownTypes = [1, 2];

/** A number of variable length: its first byte tells how many bytes it has. */
function readNumber(film: Buffer, at: number): { length: number; value: number; isUnknown: boolean } {
  const length = Math.clz32(film[at] ?? 0) - 23;
  if (length > 8 || at + length > film.length) return { length: 0, value: 0, isUnknown: true };
  const most = 0xff >> length;
  let value = film[at]! & most;
  let isUnknown = value === most;
  for (let next = at + 1; next < at + length; next++) {
    value = value * 256 + film[next]!;
    isUnknown &&= film[next] === 0xff;
  }
  return { length, value, isUnknown };
}

interface Element {
  readonly id: number;
  readonly at: number;
  /** Where its content begins. */
  readonly start: number;
  readonly end: number;
}

function* elementsIn(film: Buffer, from = 0, to = film.length): Generator<Element> {
  for (let at = from; at < to; ) {
    const idLength = readNumber(film, at).length;
    const size = readNumber(film, at + idLength);
    if (idLength === 0 || idLength > 4 || size.length === 0) return;
    const id = film.readUIntBE(at, idLength);
    const start = at + idLength + size.length;
    const end = Math.min(start + size.value, to);
    yield { id, at, start, end };
    // In an unfinished recording elements have no length: their children are read one by one.
    at = holders.has(id) || size.isUnknown ? start : end;
  }
}

/** Replaces an element by filler of the same length, so that all offsets stay right. */
function blank(film: Buffer, { at, end }: Element): void {
  const length = end - at;
  if (length < 2) return;
  film.fill(0, at, end);
  film[at] = filler;
  // The length of the filler is written in one byte or in eight.
  if (length <= 128) film[at + 1] = 0x80 | (length - 2);
  else film.writeBigUInt64BE((1n << 56n) | BigInt(length - 9), at + 1);
}

const childOf = (film: Buffer, { start, end }: Element, id: number): Element | undefined =>
  [...elementsIn(film, start, end)].find((one) => one.id === id);

function wholeIn(film: Buffer, element: Element | undefined): number {
  const length = element ? element.end - element.start : 0;
  return element && length > 0 && length <= 6 ? film.readUIntBE(element.start, length) : 0;
}

/** Blanks the tags, and tracks with neither pictures nor sound, which may hold the location. */
export function blankWebmTraces(film: Buffer): void {
  const gone = new Set<number>();
  for (const element of elementsIn(film)) {
    if (element.id === tags) blank(film, element);
    if (element.id !== track || shownTypes.includes(wholeIn(film, childOf(film, element, trackType))))
      continue;
    gone.add(wholeIn(film, childOf(film, element, trackNumber)));
    blank(film, element);
  }
  if (gone.size === 0) return;
  for (const element of elementsIn(film)) {
    const data = element.id === blockGroup ? childOf(film, element, blockInGroup) : element;
    const isBlock = element.id === block || element.id === blockGroup;
    const isOfGone = isBlock && data !== undefined && gone.has(readNumber(film, data.start).value);
    // Checksums are blanked too: they no longer match the changed data around them.
    if (isOfGone || element.id === checksum) blank(film, element);
  }
}
