/** Boxes of an MP4 file that hold further ones. */
const holders = new Set(['moov', 'trak', 'mdia', 'minf', 'moof', 'traf']);
/** Where cameras write the place, the phone and the maker. */
const traces = new Set(['udta', 'meta', 'uuid']);
/** So deep lie the boxes of a track. */
const deepest = 6;

function blankBoxes(film: Buffer, from: number, to: number, depth = 0): void {
  for (let at = from; at + 8 <= to; ) {
    const short = film.readUInt32BE(at);
    const isLong = short === 1 && at + 16 <= to;
    const head = isLong ? 16 : 8;
    // Without a length it is the last one.
    const length = isLong ? Number(film.readBigUInt64BE(at + 8)) : short || to - at;
    const end = Math.min(at + length, to);
    if (length < head) return;
    const type = film.toString('latin1', at + 4, at + 8);
    if (holders.has(type) && depth < deepest) blankBoxes(film, at + head, end, depth + 1);
    if (traces.has(type)) {
      film.write('free', at + 4, 'latin1');
      film.fill(0, at + head, end);
    }
    at = end;
  }
}

const segment = 0x18538067;
const tags = 0x1254c367;
/** What players skip, with its length in eight bytes. */
const filler = 0xec;
const fillerHead = 9;

/** One of WebM's numbers, whose first byte tells how many there are. */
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

function blankTags(film: Buffer): void {
  for (let at = 0; at < film.length; ) {
    const idLength = readNumber(film, at).length;
    const size = readNumber(film, at + idLength);
    if (idLength === 0 || idLength > 4 || size.length === 0) return;
    const id = film.readUIntBE(at, idLength);
    const start = at + idLength + size.length;
    const end = Math.min(start + size.value, film.length);
    if (id === tags && end - at >= fillerHead) {
      film.fill(0, at, end);
      film[at] = filler;
      film.writeBigUInt64BE((1n << 56n) | BigInt(end - at - fillerHead), at + 1);
    }
    // A recording that was never closed tells no lengths: what it holds is read one by one.
    at = id === segment || size.isUnknown ? start : end;
  }
}

/** Blanks what a film says of its maker, where it stands: pictures and sound keep their places. */
export function blankFilmTraces(film: Buffer, ending: 'mp4' | 'webm'): void {
  if (ending === 'mp4') blankBoxes(film, 0, film.length);
  else blankTags(film);
}
