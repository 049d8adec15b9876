import { box, type Drawing, type PlacedPhoto, pictureWidth, text, wrap } from '../core/drawing.ts';

export const margin = 44;
export const padding = 40;
export const fullWidth = pictureWidth - 2 * margin;
export const boxedWidth = fullWidth - 2 * padding;
const gap = 32;
const leastBelowHeading = 400;
/** Phones shrink higher pictures until nobody can read them, and above 32,767 pixels none can be drawn. */
const tallest = 15_000;
/** A photo that is too high for a picture of its own is made smaller. */
export const tallestPhoto = tallest - 2 * margin;

/** A piece that is never split between two pictures. It is drawn as if it stood at the top left. */
export interface Row {
  readonly height: number;
  readonly elements: readonly string[];
  readonly photos?: readonly PlacedPhoto[];
}

/** Rows that belong together, on a white box or directly on the background. */
export interface Section {
  readonly rows: readonly Row[];
  readonly isBoxed?: boolean;
  /** A heading: it stands in the same picture as what follows, never alone at the end of one. */
  readonly isHeading?: boolean;
}

const moved = ({ height, elements, photos = [] }: Row, x: number, y: number): Row => ({
  height,
  elements: [`<g transform="translate(${x} ${y})">${elements.join('')}</g>`],
  photos: photos.map((photo) => ({
    ...photo,
    left: Math.round(photo.left + x),
    top: Math.round(photo.top + y),
  })),
});

export const space = (height: number): Row => ({ height, elements: [] });

/** Several rows as one, at the same height, each with its distance from the left. */
export function overlaid(...rows: readonly (readonly [x: number, row: Row])[]): Row {
  const placed = rows.map(([x, row]) => moved(row, x, 0));
  return {
    height: Math.max(0, ...rows.map(([, { height }]) => height)),
    elements: placed.flatMap(({ elements }) => elements),
    photos: placed.flatMap(({ photos = [] }) => photos),
  };
}

/** Rows below each other, as one. */
export function stacked(rows: readonly Row[]): Row {
  let height = 0;
  const placed = rows.map((row) => {
    const one = moved(row, 0, height);
    height += row.height;
    return one;
  });
  return {
    height,
    elements: placed.flatMap(({ elements }) => elements),
    photos: placed.flatMap(({ photos = [] }) => photos),
  };
}

/** Rows with room between them. */
export const spaced = (rows: readonly Row[], height: number): Row[] =>
  rows.map((row, index) => (index === 0 ? row : stacked([space(height), row])));

interface Writing {
  readonly size: number;
  readonly color: string;
  readonly weight?: number;
  /** In pixels; by default the width inside a box. */
  readonly width?: number;
  readonly align?: 'start' | 'middle' | 'end';
}

/** A text, line by line. */
export function write(content: string, look: Writing): Row[] {
  const { size, width = boxedWidth, align = 'start' } = look;
  const x = { start: 0, middle: width / 2, end: width }[align];
  return wrap(content, width / size).map((line) => ({
    height: size * 1.5,
    elements: [text(x, size * 1.12, line, { ...look, anchor: align })],
  }));
}

/** A text beside something else is never split, so a longer one might fit into no picture. */
const mostLinesBeside = 60;

/** A text that stands beside something else, as one row. */
export const writeBeside = (content: string, look: Writing): Row =>
  stacked(write(content, look).slice(0, mostLinesBeside));

/** A picture that is being filled from its top. */
class Sheet {
  readonly #grounds: string[] = [];
  readonly #rows: Row[] = [];
  bottom = margin;

  get isEmpty(): boolean {
    return this.#rows.length === 0;
  }

  hasRoomFor(height: number): boolean {
    return this.isEmpty || this.bottom + height <= tallest - margin;
  }

  add(row: Row, x = margin): void {
    this.#rows.push(moved(row, x, this.bottom));
    this.bottom += row.height;
  }

  /** Puts a white box behind the rows, from `top` down to `bottom`. */
  enclose(top: number): void {
    this.#grounds.push(box(margin, top, fullWidth, this.bottom - top, '#fff', 40));
  }

  drawing(ground: (height: number) => readonly string[]): Drawing {
    const height = Math.ceil(this.bottom + margin);
    const elements = [...ground(height), ...this.#grounds, ...this.#rows.flatMap((row) => row.elements)];
    return { height, elements, photos: this.#rows.flatMap(({ photos = [] }) => photos) };
  }
}

/** Lays the sections below each other, on as many pictures as they need. */
export function layOut(
  sections: readonly Section[],
  ground: (height: number) => readonly string[],
): Drawing[] {
  let sheet = new Sheet();
  const sheets = [sheet];
  const turn = () => {
    sheet = new Sheet();
    sheets.push(sheet);
  };
  for (const { rows, isBoxed, isHeading } of sections) {
    const inset = isBoxed ? padding : 0;
    const [first] = rows;
    if (!first) continue;
    const least = first.height + 2 * inset + gap + (isHeading ? leastBelowHeading : 0);
    if (!sheet.hasRoomFor(least)) turn();
    if (!sheet.isEmpty) sheet.bottom += gap;
    let top = sheet.bottom;
    sheet.bottom += inset;
    for (const row of rows) {
      if (!sheet.hasRoomFor(row.height + inset)) {
        sheet.bottom += inset;
        if (isBoxed) sheet.enclose(top);
        turn();
        top = sheet.bottom;
        sheet.bottom += inset;
      }
      sheet.add(row, margin + inset);
    }
    sheet.bottom += inset;
    if (isBoxed) sheet.enclose(top);
  }
  return sheets.map((one) => one.drawing(ground));
}
