/*
 * Draws the picture of a tool as inline SVG. The name picks a function from a table, and a name
 * that is not in it gets the rainbow. The drawings are put together from a few shared shapes,
 * which all use the coordinates of the whole picture. SVG paints in document order, so the order
 * of the shapes decides which one covers another.
 */
import type { ComponentChildren } from 'preact';
import { useId } from 'preact/hooks';
import css from './mini-app-art.module.css';

/** The drawing that goes with a tool, on 250 × 210. It is decoration. */
export function MiniAppArt({ name, scale }: { name: string; scale: number }) {
  // `hasOwn` is needed because names come from the service's data: a plain lookup of `constructor`
  // would find what every object inherits and call it as a drawing.
  const draw = Object.hasOwn(drawings, name) ? drawings[name] : undefined;
  // The scale changes only the outer size, while the view box keeps the coordinates: 0.62 gives
  // 155 by 130.2 pixels.
  return (
    <svg class={css.art} viewBox="0 0 250 210" width={250 * scale} height={210 * scale} aria-hidden="true">
      {draw ? draw() : <Rainbow />}
    </svg>
  );
}

interface CardProps {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  /**
   * Degrees around the card's own centre; positive values turn it clockwise.
   */
  readonly tilt: number;
  /** From the upper left corner to the lower right one; from left to right for more than two. */
  readonly colours: readonly string[];
  /**
   * Turned together with the card, but placed in the coordinates of the whole picture, not from
   * the card's corner.
   */
  readonly children?: ComponentChildren;
}

/** A photo-like card: white border, shadow, and a blend of colours. */
function Card({ x, y, width, height, tilt, colours, children }: CardProps) {
  // Ids count for the whole document, and many cards stand on one page. With a shared id,
  // `url(#…)` would find the first gradient and fill other cards with its colours.
  const id = useId();
  // The end point is (1, 1) for two colours, which blends along the diagonal, and (1, 0) for more,
  // which blends sideways. Stops are spread evenly: five colours stand at 0, 0.25, 0.5, 0.75 and
  // 1. At least two are needed, since a single one would divide zero by zero, and they must differ
  // because they serve as keys.
  const down = colours.length > 2 ? 0 : 1;
  // The pivot is the middle of the card: x 18, y 36, 96 wide and 130 high turns around (66, 101).
  return (
    <g transform={`rotate(${tilt} ${x + width / 2} ${y + height / 2})`}>
      <linearGradient id={id} x2="1" y2={down}>
        {colours.map((colour, index) => (
          <stop key={colour} offset={index / (colours.length - 1)} stop-color={colour} />
        ))}
      </linearGradient>
      <rect class={css.card} x={x} y={y} width={width} height={height} rx="14" fill={`url(#${id})`} />
      {children}
    </g>
  );
}

/**
 * `x` and `y` are the centre of the disc. The text hangs from its baseline, which therefore lies 6
 * units lower.
 */
function Badge({ x, y, text }: { x: number; y: number; text: string }) {
  return (
    <>
      <circle cx={x} cy={y} r="16" fill="#24212a" />
      <text class={css.text} x={x} y={y + 6} font-size="17" fill="white">
        {text}
      </text>
    </>
  );
}

/**
 * The chip reaches from 24 to 226, so 125 is its middle, and `y + 24` is half its height of 48: it
 * turns on the spot.
 */
function TimeChip({ y, tilt, time }: { y: number; tilt: number; time: string }) {
  return (
    <g transform={`rotate(${tilt} 125 ${y + 24})`}>
      <rect class={css.card} x="24" y={y} width="202" height="48" rx="16" fill="white" />
      <rect x="34" y={y + 10} width="74" height="28" rx="14" fill="#24212a" />
      <text class={css.text} x="71" y={y + 30} font-size="17" fill="white">
        {time}
      </text>
      <rect x="120" y={y + 18} width="88" height="12" rx="6" fill="#cfeedd" />
    </g>
  );
}

/**
 * Two lines, 52 and 36 long and 18 apart, starting at the given point. Put inside a `Card`, they
 * tilt with it.
 */
function Stripes({ x, y }: { x: number; y: number }) {
  return (
    <g stroke="white" stroke-width="7" stroke-linecap="round" opacity="0.55">
      <path d={`M${x} ${y}h52M${x} ${y + 18}h36`} />
    </g>
  );
}

/**
 * `MiniAppArt` calls these as plain functions, not as components. A hook used directly in one
 * would belong to `MiniAppArt` and upset its hook order when the name changes.
 */
const drawings: Readonly<Record<string, () => ComponentChildren>> = {
  // The middle card comes third so that it overlaps both side cards, and the badges come last to
  // lie on top.
  reference_queues: () => (
    <>
      <Card x={18} y={36} width={96} height={130} tilt={-8} colours={['#ffd9c4', '#f08a9d']} />
      <Card x={136} y={36} width={96} height={130} tilt={8} colours={['#d9ccff', '#8a6fe0']} />
      <Card x={74} y={46} width={102} height={138} tilt={0} colours={['#bfe8ff', '#5a8fe6']} />
      <Badge x={92} y={62} text="1" />
      <Badge x={214} y={50} text="2" />
    </>
  ),
  // The corners of the yellow triangle average to (123, 107), the centre of the dark square; move
  // both together.
  publish: () => (
    <>
      <Card x={22} y={34} width={110} height={136} tilt={-5} colours={['#ffb3cf', '#ee6f9f']}>
        <Stripes x={42} y={132} />
      </Card>
      <Card x={120} y={44} width={106} height={132} tilt={4} colours={['#c9f0e4', '#45b8a2']}>
        <Stripes x={140} y={140} />
      </Card>
      <rect x="92" y="76" width="62" height="62" rx="18" fill="#24212a" />
      <path d="M115 93v28l24-14Z" fill="#ffc857" stroke="#ffc857" stroke-width="4" stroke-linejoin="round" />
    </>
  ),
  library: () => (
    <>
      <Card x={24} y={44} width={100} height={128} tilt={-8} colours={['#ffe2a8', '#f2a65a']} />
      <Card x={76} y={36} width={100} height={128} tilt={3} colours={['#c4d2ff', '#7f93ea']} />
      <Card x={128} y={46} width={100} height={128} tilt={10} colours={['#ffc7de', '#e274a6']} />
      <circle class={css.shadow} cx="125" cy="118" r="34" fill="white" />
      <g fill="none" stroke="#24212a" stroke-width="5.5" stroke-linecap="round" stroke-linejoin="round">
        <rect x="109" y="114" width="32" height="24" rx="5" />
        <path d="M116 114v-8a9 9 0 0 1 18 0v8" />
      </g>
    </>
  ),
  // Steps of 60 leave 12 units between chips that are 48 high.
  bookings: () => (
    <>
      <TimeChip y={22} tilt={-3} time="10:30" />
      <TimeChip y={82} tilt={2} time="11:00" />
      <TimeChip y={142} tilt={-1} time="11:30" />
    </>
  ),
  color_assistant: () => (
    <>
      <Card x={20} y={30} width={92} height={70} tilt={-5} colours={['#8a63e8', '#6a45cf']} />
      <Card x={134} y={24} width={92} height={70} tilt={4} colours={['#d8c8ff', '#b79df5']} />
      <Card x={28} y={112} width={92} height={70} tilt={3} colours={['#ff9fc6', '#f5679f']} />
      <Card x={138} y={108} width={92} height={70} tilt={-4} colours={['#5a3f86', '#382457']} />
    </>
  ),
};

/**
 * Also used on purpose-coloured tiles without a drawing, such as `shooting_tools`. The dots sink
 * by 3 units each to follow the tilt of the lower card.
 */
function Rainbow() {
  const spectrum = ['#ff7a7a', '#ffc857', '#7fd99a', '#5ab5f2', '#a37cf0'];
  return (
    <>
      <Card x={20} y={30} width={190} height={72} tilt={-4} colours={spectrum} />
      <Card x={62} y={98} width={160} height={80} tilt={5} colours={['#fff2d6', '#8db9f5']} />
      <circle cx="100" cy="142" r="11" fill="#fd8ba8" />
      <circle cx="138" cy="145" r="11" fill="#49d6c8" />
      <circle cx="176" cy="148" r="11" fill="#ffc857" />
    </>
  );
}
