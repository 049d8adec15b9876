/*
 * Turns two kinds of drawing data into SVG. Line icons are lists of short strings, such as those
 * in `icons`, and `PathIcon` has `drawCommand` make one SVG element of each. Glyphs come as paths
 * already split into letters and numbers, which `glyphCommand` checks and writes back as path data
 * for `GlyphPainter`. Nothing here keeps state, so the same input gives the same drawing.
 */
import { parseHexColor } from './colours.ts';

/** Drawing commands on a 24 × 24 grid: "c:x,y,r", "r:x,y,w,h,radius" and "p:" with path data. */
export type IconCommands = readonly string[];

interface PathIconProps {
  readonly commands: IconCommands;
  /**
   * Width and height alike, in pixels.
   */
  readonly size?: number;
  /** The colour of the text around it, unless given. */
  readonly colour?: string;
  /** In units of the grid, so it grows with the icon. */
  readonly strokeWidth?: number;
  /**
   * Fills the shapes and drops the stroke, so `strokeWidth` no longer matters. Icons made of bare
   * lines, such as `add`, enclose no area and would show nothing.
   */
  readonly filled?: boolean;
}

/** A line icon. It is decoration: what it stands for is said by the control around it. */
export function PathIcon({
  commands,
  size = 22,
  colour = 'currentColor',
  strokeWidth = 1.75,
  filled = false,
}: PathIconProps) {
  // By default 24 units of the grid are drawn on 22 pixels, so a stroke of 1.75 units is about 1.6
  // pixels wide.
  return (
    <svg
      viewBox="0 0 24 24"
      width={size}
      height={size}
      style={{ flex: 'none', display: 'block' }}
      fill={filled ? colour : 'none'}
      stroke={filled ? 'none' : colour}
      stroke-width={strokeWidth}
      stroke-linecap="round"
      stroke-linejoin="round"
      aria-hidden="true"
    >
      {commands.map(drawCommand)}
    </svg>
  );
}

/**
 * The command itself is the key, so an icon must not hold the same command twice.
 */
function drawCommand(command: string) {
  const kind = command.slice(0, 2);
  const rest = command.slice(2);
  // Whatever is neither circle nor rectangle is taken as a path, and its first two characters are
  // cut off in any case. Path data must therefore carry its "p:".
  if (kind !== 'c:' && kind !== 'r:') return <path key={command} d={rest} />;
  // The third number is a circle's radius but a rectangle's width. "c:12,12,9" gives a radius of
  // 9; "r:4,5,16,15,2" gives a box of 16 × 15 at 4,5 with corners of 2. Without a fifth number the
  // corners are square.
  const [x, y, a, b, radius = 0] = rest.split(',').map(Number);
  if (kind === 'c:') return <circle key={command} cx={x} cy={y} r={a} />;
  return <rect key={command} x={x} y={y} width={a} height={b} rx={radius} />;
}

/** A filled icon from a card's own set. Its path has absolute commands, already split into letters and numbers. */
export interface Glyph {
  /** Least x, least y, width, height. */
  readonly viewBox: readonly [number, number, number, number];
  /**
   * Drawn in this order, so a later path covers an earlier one.
   */
  readonly paths: readonly {
    /**
     * Needs the "#" and six or eight digits; any other text is drawn black. A colour given to the
     * painter replaces it for every path.
     */
    readonly colour: string;
    /**
     * Decides how overlapping outlines leave holes: by counting the crossings when true, by the
     * direction of the outlines when false.
     */
    readonly evenOdd: boolean;
    /**
     * Each is a letter followed by its numbers, such as ["M", 3, 4]. The entries are `unknown`
     * because they are checked only when drawn.
     */
    readonly commands: readonly (readonly unknown[])[];
  }[];
}

/**
 * How many numbers each letter takes. A letter that is not listed is not drawn, and that includes
 * the lower-case, relative ones.
 */
const numbersOf: Readonly<Record<string, number>> = { M: 2, L: 2, C: 6, Z: 0 };

/** Draws a glyph centred and fitted into the box around it. */
export function GlyphPainter({ glyph, colour }: { glyph: Glyph; colour?: string }) {
  // An SVG keeps the proportions of its `viewBox` and centres it by default, so a box of another
  // shape leaves room at the sides instead of stretching the glyph.
  return (
    <svg viewBox={glyph.viewBox.join(' ')} width="100%" height="100%" aria-hidden="true">
      {glyph.paths.map((path, index) => (
        <path
          key={index}
          d={path.commands.map(glyphCommand).join('')}
          fill={colour ?? parseHexColor(path.colour) ?? '#000000'}
          fill-rule={path.evenOdd ? 'evenodd' : 'nonzero'}
        />
      ))}
    </svg>
  );
}

/**
 * Writes one command as path data, or an empty text when the letter is unknown or numbers are
 * missing; the path then goes on with the next command. Surplus numbers are cut: ["L", 5, 6, 7]
 * becomes "L5 6", and ["Z"] stays "Z".
 */
function glyphCommand([letter, ...rest]: readonly unknown[]): string {
  const count = numbersOf[String(letter)];
  if (count === undefined || rest.length < count) return '';
  // Each piece begins with its letter, so the caller can join them without a separator, as in "M3
  // 4L5 6Z".
  return `${letter}${rest.slice(0, count).map(Number).join(' ')}`;
}

/** The icons of all areas. Those of a single view may also stand beside it. */
export const icons = {
  add: ['p:M12 5v14M5 12h14'],
  arrowUp: ['p:M12 19V6M6 11.5 12 5.5l6 6'],
  article: ['p:M5 4h11l3 3v13H5z', 'p:M8 10h8M8 14h8M8 18h5'],
  back: ['p:m15 18-6-6 6-6'],
  bell: ['p:M6 16V11a6 6 0 0 1 12 0v5l1.5 2h-15Z', 'p:M10 20a2 2 0 0 0 4 0'],
  calendar: ['r:4,5,16,15,2', 'p:M4 10h16M9 3v4M15 3v4'],
  camera: ['p:M4 8h3l2-3h6l2 3h3v11H4z', 'c:12,13,3.5'],
  check: ['p:m5 12 5 5 9-10'],
  chevronDown: ['p:m6 9 6 6 6-6'],
  chevronLeft: ['p:m15 6-6 6 6 6'],
  chevronRight: ['p:m9 6 6 6-6 6'],
  chevronUp: ['p:m6 15 6-6 6 6'],
  clock: ['c:12,12,9', 'p:M12 7v5l3 2'],
  close: ['p:M6 6l12 12M18 6 6 18'],
  copy: ['r:8,8,12,12,2', 'p:M16 8V6a2 2 0 0 0-2-2H6a2 2 0 0 0-2 2v8a2 2 0 0 0 2 2h2'],
  creatorCard: [
    'r:3,5,18,14,2.5',
    'c:8.5,11,2',
    'p:M5.5 16c.6-1.6 1.7-2.4 3-2.4s2.4.8 3 2.4M14 10h4M14 13.5h3',
  ],
  document: ['p:M14 3H7a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2V8z', 'p:M14 3v5h5M9 13h6M9 17h6'],
  download: ['p:M12 4v11M7 10l5 5 5-5', 'p:M5 19h14'],
  dragHandle: ['p:M5 8h14M5 12h14M5 16h14'],
  edit: ['p:M5 19l.8-3.8L16 5l3 3L8.8 18.2 5 19ZM13.8 7.2l3 3'],
  eye: ['p:M2 12s3.6-7 10-7 10 7 10 7-3.6 7-10 7-10-7-10-7Z', 'c:12,12,3'],
  eyeOff: [
    'p:M10 5.2A10 10 0 0 1 12 5c6.4 0 10 7 10 7a17 17 0 0 1-3 3.7M6.3 6.7A16 16 0 0 0 2 12s3.6 7 10 7a10 10 0 0 0 4.9-1.3',
    'p:M9.9 9.9a3 3 0 0 0 4.2 4.2M4 4l16 16',
  ],
  filter: ['p:M4 7h16M7 12h10M10 17h4'],
  gear: [
    'c:12,12,3',
    'p:M12 2v3M12 19v3M4.2 4.2l2.1 2.1M17.7 17.7l2.1 2.1M2 12h3M19 12h3M4.2 19.8l2.1-2.1M17.7 6.3l2.1-2.1',
  ],
  grid: ['r:4,4,7,7,2', 'r:13,4,7,7,2', 'r:4,13,7,7,2', 'r:13,13,7,7,2'],
  heart: ['p:M12 20s-7-4.4-7-10a4 4 0 0 1 7-2.6A4 4 0 0 1 19 10c0 5.6-7 10-7 10Z'],
  help: ['c:12,12,9', 'p:M9.6 9.4a2.5 2.5 0 0 1 4.8.9c0 1.7-2.4 2.1-2.4 3.7', 'p:M12 17.1v.1'],
  home: ['p:M3.5 11 12 4l8.5 7', 'p:M6 9.6V20h12V9.6', 'p:M10 20v-5.5h4V20'],
  image: ['r:3,4,18,16,2.5', 'c:8.5,9.5,1.8', 'p:m4 18 5.5-5 3.5 3 3-2.6 4.5 4'],
  info: ['c:12,12,9', 'p:M12 11v6M12 7.5v.1'],
  lightBulb: ['p:M9 16.5c0-2-3-3.2-3-7a6 6 0 0 1 12 0c0 3.8-3 5-3 7ZM9.5 20h5'],
  link: [
    'p:M10 14a4.5 4.5 0 0 0 6.4 0l3-3A4.5 4.5 0 0 0 13 4.6l-1 1',
    'p:M14 10a4.5 4.5 0 0 0-6.4 0l-3 3A4.5 4.5 0 0 0 11 19.4l1-1',
  ],
  lock: ['r:5,11,14,10,2', 'p:M8 11V7a4 4 0 0 1 8 0v4'],
  minus: ['p:M5 12h14'],
  /** Three dots: draw it filled. */
  more: ['c:12,5.5,1.7', 'c:12,12,1.7', 'c:12,18.5,1.7'],
  people: [
    'c:9,8,3.5',
    'p:M2.5 20c.8-3.6 3.4-5.3 6.5-5.3s5.7 1.7 6.5 5.3M15.5 4.9a3.5 3.5 0 0 1 0 6.2M18 14.9c1.9.8 3 2.5 3.5 5.1',
  ],
  phone: ['r:7,2.5,10,19,2.5', 'p:M11 18.5h2'],
  person: ['c:12,8,4', 'p:M4 21c1-4 4.5-6 8-6s7 2 8 6'],
  pin: ['p:M12 21s-6.5-6-6.5-11a6.5 6.5 0 0 1 13 0c0 5-6.5 11-6.5 11Z', 'c:12,10,2.3'],
  play: ['p:M8 5v14l11-7Z'],
  refresh: ['p:M20 12a8 8 0 1 1-2.3-5.7M20 4v4h-4'],
  scan: [
    'p:M4 8V5.5A1.5 1.5 0 0 1 5.5 4H8M16 4h2.5A1.5 1.5 0 0 1 20 5.5V8M20 16v2.5a1.5 1.5 0 0 1-1.5 1.5H16M8 20H5.5A1.5 1.5 0 0 1 4 18.5V16M4 12h16',
  ],
  search: ['c:11,11,7', 'p:m20 20-3.5-3.5'],
  share: ['p:M12 15V4M8 7.5 12 4l4 3.5', 'p:M7 11H5v9h14v-9h-2'],
  star: ['p:m12 3 2.7 5.6 6.1.8-4.4 4.3 1 6.1L12 17l-5.4 2.8 1-6.1-4.4-4.3 6.1-.8Z'],
  swap: ['p:M4 8.5h15M15.5 5l3.5 3.5-3.5 3.5', 'p:M20 15.5H5M8.5 12 5 15.5 8.5 19'],
  trash: ['p:M4 7h16M9 7V4h6v3M6 7l1 13h10l1-13'],
  upload: ['p:M12 16V5M7 10l5-5 5 5', 'p:M5 19h14'],
} satisfies Readonly<Record<string, IconCommands>>;
