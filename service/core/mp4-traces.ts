/** Boxes of an MP4 file that hold further ones. */
const holders = new Set(['moov', 'trak', 'mdia', 'minf', 'moof', 'traf']);
/** Where cameras write the place, the phone and the maker. */
const traces = new Set(['udta', 'meta', 'uuid']);
/** So deep lie the boxes of a track. */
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
    // Without a length it is the last one.
    const length = isLong ? Number(film.readBigUInt64BE(at + 8)) : short || to - at;
    if (length < head) break;
    const end = Math.min(at + length, to);
    boxes.push({ type: film.toString('latin1', at + 4, at + 8), at, start: at + head, end });
    at = end;
  }
  return boxes;
}

const within = (film: Buffer, { start, end }: Box): Box[] => boxesIn(film, start, end);

/** The first box that lies there, each within the one before. */
const boxAt = (film: Buffer, outer: Box, ...path: readonly string[]): Box | undefined =>
  path.reduce<Box | undefined>(
    (box, type) => box && within(film, box).find((one) => one.type === type),
    outer,
  );

/** Players skip it, and all others keep their places. */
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
  /** Where pieces of its data begin. */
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
    // Its dates take eight bytes each in the newer form.
    id: numberIn(film, head, head && film[head.start] === 1 ? 20 : 12),
    isSeenOrHeard: kind === 'vide' || kind === 'soun',
    box,
    starts: Array.from({ length: count }, (_, index) => numberIn(film, places, 8 + index * bytes, bytes)),
  };
}

/** What a recording that is written bit by bit says of a track in one of its pieces. */
function readFragment(film: Buffer, piece: Box, box: Box): Omit<Track, 'isSeenOrHeard'> {
  const head = boxAt(film, box, 'tfhd');
  const hasBase = (numberIn(film, head, 0) & 1) !== 0;
  const base = hasBase ? numberIn(film, head, 8, 8) : piece.at;
  const runs = within(film, box).filter(({ type }) => type === 'trun');
  // One that doesn't say where it begins goes on where the one before has ended.
  const placed = runs.filter((run) => (numberIn(film, run, 0) & 1) !== 0);
  // The place may also lie before the base.
  const starts = placed.map((run) => base + (numberIn(film, run, 8) | 0));
  return { id: numberIn(film, head, 4), box, starts };
}

/** Blanks tracks with neither pictures nor sound: some cameras write into one where they were, second by second. */
function blankTracks(film: Buffer, boxes: readonly Box[]): void {
  const ofType = (wanted: string, outer: readonly Box[]) => outer.filter(({ type }) => type === wanted);
  const tracks = ofType('moov', boxes).flatMap((moov) =>
    ofType('trak', within(film, moov)).map((box) => readTrack(film, box)),
  );
  const kept = new Set(tracks.filter((one) => one.isSeenOrHeard).map(({ id }) => id));
  const fragments = ofType('moof', boxes).flatMap((piece) =>
    ofType('traf', within(film, piece)).map((box) => readFragment(film, piece, box)),
  );
  const all = [...tracks, ...fragments];
  const gone = all.filter(({ id }) => !kept.has(id));
  if (gone.length === 0) return;
  const keptStarts = all.filter(({ id }) => kept.has(id)).flatMap(({ starts }) => starts);
  const media = ofType('mdat', boxes);
  const ends = [...keptStarts, ...media.map(({ end }) => end)].sort((a, b) => a - b);
  let next = 0;
  for (const start of gone.flatMap(({ starts }) => starts).sort((a, b) => a - b)) {
    while (next < ends.length && ends[next]! < start) next++;
    // Its data reach to those of the next track. Nothing but data is touched, whatever a damaged film says.
    if (media.some((one) => one.start <= start && start < one.end)) film.fill(0, start, ends[next]);
  }
  for (const { box } of gone) blank(film, box);
}

export function blankMp4Traces(film: Buffer): void {
  const boxes = boxesIn(film, 0, film.length);
  blankTracks(film, boxes);
  blankTraces(film, boxes);
}
