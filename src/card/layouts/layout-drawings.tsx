/*
 * Holds hand-placed SVG drawings of card layouts, found by layout name. `CardLayoutArt` looks one
 * up and paints its ground, pieces and ink in that order, so ink lies on top. The ink layers use
 * `currentColor`, which lets one CSS colour restyle all texts and lines while the pieces keep
 * their own colours. What must be seen in tall tiles has to stay between x 15 and 85.
 */
import type { JSX } from 'preact';

/** A layout in miniature, 100 wide and 80 high, in three layers. Tall tiles show only the middle 70 of its width. */
export interface LayoutDrawing {
  /**
   * Can be left out by the caller, so the other layers mustn't rely on it to fill gaps.
   */
  readonly ground: JSX.Element;
  /** Papers and pictures. */
  readonly pieces: JSX.Element;
  /** Texts and lines, all in the colour of the text around the drawing. */
  readonly ink: JSX.Element;
  /**
   * Set as the CSS colour around the drawing unless the caller passes an ink of its own.
   */
  readonly inkColour: string;
}

const Ground = ({ colour }: { colour: string }) => <rect width={100} height={80} fill={colour} />;

interface BarProps {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height?: number;
}

/** A line of text. */
const Bar = ({ x, y, width, height = 2.4 }: BarProps) => (
  <rect x={x} y={y} width={width} height={height} rx={height / 2} fill="currentColor" />
);

/**
 * Counts from zero, so `places(3)` gives 0, 1, 2. The numbers serve both as keys and as steps in
 * the coordinates.
 */
const places = (count: number) => Array.from({ length: count }, (_, index) => index);

/**
 * The three rows stand at y 37, 50 and 63. Each is drawn twice, filled in the pieces and outlined
 * in the ink, so that the outline follows the ink colour; the two sets of numbers must stay equal.
 */
const classic: LayoutDrawing = {
  ground: <Ground colour="#E9E4FB" />,
  pieces: (
    <>
      <circle cx={50} cy={15} r={7.5} fill="#B9A6F0" />
      {places(3).map((row) => (
        <rect key={row} x={22} y={37 + row * 13} width={56} height={10} rx={3} fill="#fff" />
      ))}
    </>
  ),
  ink: (
    <>
      <Bar x={40} y={26} width={20} />
      <Bar x={35} y={31} width={30} height={1.6} />
      {places(3).map((row) => (
        <g key={row}>
          <rect
            x={22}
            y={37 + row * 13}
            width={56}
            height={10}
            rx={3}
            fill="none"
            stroke="currentColor"
            strokeWidth={1.2}
          />
          <Bar x={36} y={41 + row * 13} width={24} height={2} />
        </g>
      ))}
    </>
  ),
  inkColour: '#24212A',
};

/**
 * Place 4 falls in column 4 % 3 = 1 and row 1, at x 40.5 and y 55. The list of fills needs a
 * colour for each place: one without a fill would be painted black.
 */
const portfolio: LayoutDrawing = {
  ground: <Ground colour="#F6F4FA" />,
  pieces: (
    <>
      <circle cx={26} cy={16} r={7} fill="#F2A7BC" />
      {places(6).map((place) => (
        <rect
          key={place}
          x={19 + (place % 3) * 21.5}
          y={34 + Math.floor(place / 3) * 21}
          width={19}
          height={18.5}
          rx={2}
          fill={['#B9A6F0', '#8FCDEA', '#F7C9A0', '#F2A7BC', '#A5DDC6', '#C7D0F5'][place]}
        />
      ))}
    </>
  ),
  ink: (
    <>
      <Bar x={37} y={12} width={24} />
      <Bar x={37} y={17.5} width={38} height={1.6} />
      <Bar x={19} y={28} width={11} height={1.6} />
      <Bar x={33} y={28} width={11} height={1.6} />
      <Bar x={47} y={28} width={11} height={1.6} />
    </>
  ),
  inkColour: '#24212A',
};

/**
 * The notches in both sides run from y 34 to 42, so the dashed tear line at 38 meets their middle.
 * In the barcode every third bar, from the first on, is wider.
 */
const ticket: LayoutDrawing = {
  ground: <Ground colour="#2B1F66" />,
  pieces: (
    <>
      <path
        d="M14 16a3 3 0 0 1 3-3h66a3 3 0 0 1 3 3v18a4 4 0 0 0 0 8v22a3 3 0 0 1-3 3H17a3 3 0 0 1-3-3V42a4 4 0 0 0 0-8z"
        fill="#F4F0FF"
      />
      <rect x={20} y={19} width={18} height={13} rx={2} fill="#FD8BA8" />
    </>
  ),
  ink: (
    <>
      <Bar x={43} y={20} width={30} height={3.4} />
      <Bar x={43} y={27} width={20} height={1.8} />
      <path d="M19 38h62" stroke="currentColor" strokeWidth={1.2} strokeDasharray="3 2.4" />
      <Bar x={20} y={46} width={36} />
      <Bar x={20} y={52} width={28} height={1.8} />
      {places(9).map((bar) => (
        <rect
          key={bar}
          x={62 + bar * 2.1}
          y={46}
          width={bar % 3 === 0 ? 1.4 : 0.8}
          height={14}
          fill="currentColor"
        />
      ))}
    </>
  ),
  inkColour: '#2B1F66',
};

/**
 * The rings sit at x 21, across the paper's left edge at 20. The last line is shorter and ends at
 * x 56, clear of the dot that begins at 64.
 */
const journal: LayoutDrawing = {
  ground: <Ground colour="#F0DFC4" />,
  pieces: (
    <>
      <rect x={20} y={9} width={62} height={64} rx={3} fill="#FFFBF2" />
      <rect x={30} y={17} width={24} height={20} fill="#A9C9B5" transform="rotate(-4 42 27)" />
      <rect x={34} y={13.5} width={14} height={5} fill="#F2B28A" opacity={0.8} transform="rotate(-8 41 16)" />
      <circle cx={69} cy={61} r={5} fill="#F2B28A" />
    </>
  ),
  ink: (
    <>
      {places(6).map((ring) => (
        <circle
          key={ring}
          cx={21}
          cy={15 + ring * 10.5}
          r={2}
          fill="none"
          stroke="currentColor"
          strokeWidth={1.2}
        />
      ))}
      <Bar x={59} y={20} width={17} />
      <Bar x={59} y={26} width={13} height={1.6} />
      {places(4).map((line) => (
        <path
          key={line}
          d={`M30 ${44 + line * 6.5}h${line === 3 ? 26 : 45}`}
          stroke="currentColor"
          strokeWidth={0.8}
        />
      ))}
    </>
  ),
  inkColour: '#4A3B28',
};

/**
 * The title is one zigzag drawn five times, 13 apart. With its stroke it reaches from x 18 to 82,
 * just inside what tall tiles show.
 */
const magazine: LayoutDrawing = {
  ground: <Ground colour="#2A2238" />,
  pieces: (
    <>
      <path d="M34 80c0-19 5-28 16-28s16 9 16 28z" fill="#6B5A86" />
      <circle cx={50} cy={42} r={10} fill="#8C79A9" />
      <rect x={18} y={62} width={17} height={8} fill="#EDFF4A" />
    </>
  ),
  ink: (
    <>
      {places(5).map((letter) => (
        <path
          key={letter}
          d={`M${19.5 + letter * 13} 22V9l4.5 7 4.5-7v13`}
          fill="none"
          stroke="currentColor"
          strokeWidth={3}
        />
      ))}
      <Bar x={66} y={36} width={16} />
      <Bar x={66} y={41} width={12} height={1.6} />
      <Bar x={18} y={50} width={14} />
    </>
  ),
  inkColour: '#FFFFFF',
};

/**
 * Each row holds x, y, turn and colour. The photos turn about a point near the middle of their top
 * edge, as if hung there. The outer two reach from x 10 and to x 90, so tall tiles cut them.
 * `String` is needed because the mixed rows give each value the type string or number.
 */
const polaroid: LayoutDrawing = {
  ground: <Ground colour="#E9DFD0" />,
  pieces: (
    <>
      {[
        [10, 24, -4, '#8FCDEA'],
        [37, 28, 2, '#F2A7BC'],
        [65, 23, 5, '#F7C9A0'],
      ].map(([x, y, turn, colour]) => (
        <g key={x} transform={`translate(${x} ${y}) rotate(${turn} 12 0)`}>
          <rect width={25} height={31} rx={1} fill="#fff" />
          <rect x={2.5} y={2.5} width={20} height={20} fill={String(colour)} />
        </g>
      ))}
    </>
  ),
  ink: (
    <>
      <path d="M0 14Q50 32 100 13" fill="none" stroke="currentColor" strokeWidth={1.2} />
      <Bar x={15} y={50} width={13} height={1.8} />
      <Bar x={42} y={54} width={14} height={1.8} />
      <Bar x={69} y={50} width={13} height={1.8} />
      <Bar x={34} y={69} width={32} />
    </>
  ),
  inkColour: '#3B2F22',
};

/**
 * The names of the constants become the keys, so renaming one changes which layout finds it. A
 * `Map` gives `undefined` for an unknown name, even for one such as 'constructor' that a plain
 * object would inherit.
 */
export const layoutDrawings: ReadonlyMap<string, LayoutDrawing> = new Map(
  Object.entries({ classic, portfolio, ticket, journal, magazine, polaroid }),
);
