/** Boxes of an MP4 file that hold further ones. */
const holders = new Set(['moov', 'trak', 'mdia', 'minf', 'moof', 'traf']);
/** Boxes in which cameras write the location, the phone and its maker. */
const traces = new Set(['udta', 'meta', 'uuid']);
/** How deep the boxes of a track are nested. */
const deepest = 6;

interface Box {
  readonly type: string;
  readonly at: number;
  /** Where its content begins. */
  readonly start: number;
  readonly end: number;
}

function boxesIn(film: Buffer, from: number, to: number): Box[] {
  const boxes: Box[] = [];
  for (let at = from; at + 8 <= to; ) {
    const short = film.readUInt32BE(at);
    const isLong = short === 1 && at + 16 <= to;
    const head = isLong ? 16 : 8;
    // A box without a length reaches to the end.
    const length = isLong ? Number(film.readBigUInt64BE(at + 8)) : short || to - at;
    if (length < head) break;
    const end = Math.min(at + length, to);
    boxes.push({ type: film.toString('latin1', at + 4, at + 8), at, start: at + head, end });
    at = end;
  }
  return boxes;
}

const within = (film: Buffer, { start, end }: Box): Box[] => boxesIn(film, start, end);

/** Follows a path of types, each box inside the one before. */
const boxAt = (film: Buffer, outer: Box, ...path: readonly string[]): Box | undefined =>
  path.reduce<Box | undefined>(
    (box, type) => box && within(film, box).find((one) => one.type === type),
    outer,
  );

/** Turns a box into an empty "free" one, which players skip. All other offsets stay right. */
function blank(film: Buffer, { at, start, end }: Box): void {
  film.write('free', at + 4, 'latin1');
  film.fill(0, start, end);
}

function blankTraces(film: Buffer, boxes: readonly Box[], depth = 0): void {
  for (const box of boxes) {
    if (holders.has(box.type) && depth < deepest) blankTraces(film, within(film, box), depth + 1);
    if (traces.has(box.type)) blank(film, box);
  }
}

/** A number in a box; 0 beyond its end. */
const numberIn = (film: Buffer, box: Box | undefined, at: number, bytes: 4 | 8 = 4): number => {
  if (!box || box.start + at + bytes > box.end) return 0;
  return bytes === 4 ? film.readUInt32BE(box.start + at) : Number(film.readBigUInt64BE(box.start + at));
};

interface Track {
  readonly id: number;
  readonly isSeenOrHeard: boolean;
  readonly box: Box;
  /** The offsets in the file at which parts of its data begin. */
  readonly starts: readonly number[];
}

function readTrack(film: Buffer, box: Box): Track {
  const head = boxAt(film, box, 'tkhd');
  const handler = boxAt(film, box, 'mdia', 'hdlr');
  const kind = handler ? film.toString('latin1', handler.start + 8, handler.start + 12) : '';
  const samples = boxAt(film, box, 'mdia', 'minf', 'stbl');
  const short = samples && boxAt(film, samples, 'stco');
  const places = short ?? (samples && boxAt(film, samples, 'co64'));
  const bytes = short ? 4 : 8;
  const most = places ? (places.end - places.start) / bytes : 0;
  const count = Math.min(numberIn(film, places, 4), Math.floor(most));
  return {
    // In version 1 the dates before the id take eight bytes each instead of four.
    id: numberIn(film, head, head && film[head.start] === 1 ? 20 : 12),
    isSeenOrHeard: kind === 'vide' || kind === 'soun',
    box,
    starts: Array.from({ length: count }, (_, index) => numberIn(film, places, 8 + index * bytes, bytes)),
  };
}

/** The length in bytes of the optional fields that are present, at four bytes each. */
const fieldsIn = (flags: number, ...wanted: readonly number[]): number =>
  wanted.filter((flag) => (flags & flag) !== 0).length * 4;

/** The length in bytes of a run of samples; `usual` is the size of samples that have none of their own. */
function lengthOf(film: Buffer, run: Box, usual: number): number {
  const [flags, count] = [numberIn(film, run, 0), numberIn(film, run, 4)];
  if ((flags & 0x200) === 0) return count * usual;
  const first = 8 + fieldsIn(flags, 1, 4);
  const each = fieldsIn(flags, 0x100, 0x200, 0x400, 0x800);
  const end = Math.min(first + count * each, run.end - run.start);
  let length = 0;
  for (let at = first + fieldsIn(flags, 0x100); at < end; at += each) length += numberIn(film, run, at);
  return length;
}

/** A flag of a fragment: its offsets count from the beginning of its `moof` box, here called piece. */
const fromPiece = 0x20000;

interface Fragment extends Omit<Track, 'isSeenOrHeard'> {
  readonly piece: Box;
  readonly head: Box | undefined;
  readonly runs: readonly Box[];
}

/** Reads the parts of tracks in one piece of a fragmented file, as recorders write it. */
function readFragments(film: Buffer, piece: Box, usualSizes: ReadonlyMap<number, number>): Fragment[] {
  // Data without an offset of their own follow the data before them.
  let next = piece.at;
  const boxes = within(film, piece).filter(({ type }) => type === 'traf');
  return boxes.map((box) => {
    const head = boxAt(film, box, 'tfhd');
    const [flags, id] = [numberIn(film, head, 0), numberIn(film, head, 4)];
    const ownBase = (flags & 1) !== 0 ? numberIn(film, head, 8, 8) : undefined;
    const base = ownBase ?? ((flags & fromPiece) !== 0 ? piece.at : next);
    const sizeAt = 8 + fieldsIn(flags, 1, 2, 8) + fieldsIn(flags, 1);
    const usual = (flags & 0x10) !== 0 ? numberIn(film, head, sizeAt) : (usualSizes.get(id) ?? 0);
    next = base;
    const runs = within(film, box).filter(({ type }) => type === 'trun');
    const starts = runs.map((run) => {
      // The offset is signed: it may be before the base.
      const start = (numberIn(film, run, 0) & 1) !== 0 ? base + (numberIn(film, run, 8) | 0) : next;
      next = start + lengthOf(film, run, usual);
      return start;
    });
    return { id, box, starts, piece, head, runs };
  });
}

/** Makes offsets count from the piece instead of from the fragment before, which may be blanked. */
function countFromPiece(film: Buffer, { piece, head, runs, starts }: Fragment): void {
  const flags = numberIn(film, head, 0);
  if (!head || head.end - head.start < 8 || (flags & (1 | fromPiece)) !== 0) return;
  film.writeInt32BE(flags | fromPiece, head.start);
  for (const [index, run] of runs.entries()) {
    const hasPlace = (numberIn(film, run, 0) & 1) !== 0 && run.start + 12 <= run.end;
    if (hasPlace) film.writeInt32BE((starts[index]! - piece.at) | 0, run.start + 8);
  }
}

/** Blanks tracks with neither pictures nor sound: some cameras record their location in one. */
function blankTracks(film: Buffer, boxes: readonly Box[]): void {
  const ofType = (wanted: string, outer: readonly Box[]) => outer.filter(({ type }) => type === wanted);
  const tracks = ofType('moov', boxes).flatMap((moov) =>
    ofType('trak', within(film, moov)).map((box) => readTrack(film, box)),
  );
  const kept = new Set(tracks.filter((one) => one.isSeenOrHeard).map(({ id }) => id));
  const usualSizes = new Map(
    ofType('moov', boxes)
      .flatMap((moov) => ofType('mvex', within(film, moov)))
      .flatMap((more) => ofType('trex', within(film, more)))
      .map((box) => [numberIn(film, box, 4), numberIn(film, box, 16)] as const),
  );
  const fragments = ofType('moof', boxes).flatMap((piece) => readFragments(film, piece, usualSizes));
  const all = [...tracks, ...fragments];
  const gone = all.filter(({ id }) => !kept.has(id));
  if (gone.length === 0) return;
  const keptStarts = all.filter(({ id }) => kept.has(id)).flatMap(({ starts }) => starts);
  const media = ofType('mdat', boxes);
  const ends = [...keptStarts, ...media.map(({ end }) => end)].sort((a, b) => a - b);
  let next = 0;
  for (const start of gone.flatMap(({ starts }) => starts).sort((a, b) => a - b)) {
    while (next < ends.length && ends[next]! < start) next++;
    // The data reach to the next data of a kept track. Only media data are overwritten, even if the offsets
    // are wrong.
    if (media.some((one) => one.start <= start && start < one.end)) film.fill(0, start, ends[next]);
  }
  for (const fragment of fragments) if (kept.has(fragment.id)) countFromPiece(film, fragment);
  for (const { box } of gone) blank(film, box);
}

export function blankMp4Traces(film: Buffer): void {
  const boxes = boxesIn(film, 0, film.length);
  blankTracks(film, boxes);
  blankTraces(film, boxes);
}
