import type { ReadonlySignal } from '@preact/signals';
import type { CalendarDay, CurveSample } from './calendar-day.ts';
import css from './sun-altitude-chart.module.css';

// Drawn in a field of 340 by 170, of which the axes leave the part between these edges.
const [width, height] = [340, 170];
const [left, right, top, bottom] = [26, 334, 8, 152];

const xOf = (minute: number) => left + (minute * (right - left)) / 1440;
const yOf = (altitude: number) => top + ((90 - Math.min(Math.max(altitude, -30), 90)) * (bottom - top)) / 120;

const altitudes = [90, 60, 30, 0, -30];
const hours = [0, 6, 12, 18, 24];
/** The positions of the labels. They are no part of the drawing, so that their text doesn't grow with it. */
const labelled = { axis: 22, foot: 164 };

const pathOf = (curve: readonly CurveSample[], altitudeOf: (sample: CurveSample) => number) =>
  `M${curve.map((sample) => `${xOf(sample.minute)} ${yOf(altitudeOf(sample))}`).join('L')}`;

interface ChartProps {
  readonly day: CalendarDay;
  /** The sample that is marked on the curves. */
  readonly sample: ReadonlySignal<CurveSample | undefined>;
}

/** How high sun and moon stand through the day, over the heights of the golden and the blue hour. */
export function SunAltitudeChart({ day, sample }: ChartProps) {
  const [high, low, blue] = (['golden_high', 'golden_low', 'blue_low'] as const).map((key) =>
    yOf(day.threshold(key)),
  ) as [number, number, number];
  return (
    <div class={css.chart} data-testid="cal-chart" aria-hidden="true">
      <svg viewBox={`0 0 ${width} ${height}`} aria-hidden="true">
        <rect class={css.golden} x={left} y={high} width={right - left} height={Math.max(low - high, 0)} />
        <rect class={css.blue} x={left} y={low} width={right - left} height={Math.max(blue - low, 0)} />
        {altitudes.map((altitude) => (
          <path
            key={altitude}
            class={altitude === 0 ? css.horizon : css.line}
            d={`M${left} ${yOf(altitude)}H${right}`}
          />
        ))}
        <path class={css.moon} d={pathOf(day.curve, ({ moonAltitude }) => moonAltitude)} />
        <path class={css.sun} d={pathOf(day.curve, ({ sunAltitude }) => sunAltitude)} />
      </svg>
      <Marker sample={sample} />
      {altitudes.map((altitude) => (
        <span key={altitude} class={css.altitude} style={placeOf(labelled.axis, yOf(altitude))}>
          {altitude}°
        </span>
      ))}
      {hours.map((hour) => (
        <span key={hour} class={css.hour} style={placeOf(xOf(hour * 60), labelled.foot)}>
          {hour}
        </span>
      ))}
    </div>
  );
}

const placeOf = (x: number, y: number) => ({ left: `${(x / width) * 100}%`, top: `${(y / height) * 100}%` });

/**
 * Each is as large as the chart, and moved by a transform: a finger that drags the time needs no layout and
 * no new curves.
 */
function Marker({ sample }: Pick<ChartProps, 'sample'>) {
  if (!sample.value) return null;
  const { left: x, top: y } = placeOf(xOf(sample.value.minute), yOf(sample.value.sunAltitude));
  return (
    <>
      <span class={css.marker} style={{ transform: `translate(${x}, 0)` }} />
      <span class={css.place} style={{ transform: `translate(${x}, ${y})` }} />
    </>
  );
}
