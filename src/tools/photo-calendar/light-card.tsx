import type { ReadonlySignal } from '@preact/signals';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { type CalendarDay, type CalendarTimePoint, minuteOfDay } from './calendar-day.ts';
import { bandKeys, bandTitle, rangeText, thresholdLegend } from './calendar-texts.ts';
import css from './light-card.module.css';
import { CalendarCard, CalendarWindowRow } from './readings.tsx';

interface LightProps {
  readonly day: CalendarDay;
  readonly minute: ReadonlySignal<number>;
}

/** The golden and the blue hours: as colours on a bar, and by their times. */
export function LightCard({ day, minute }: LightProps) {
  const bands = day.allBandsByStart;
  const keys = bandKeys(bands);
  return (
    <CalendarCard title="光线时段">
      <DaylightBar day={day} minute={minute} />
      <div class={css.hours} aria-hidden="true">
        {[0, 6, 12, 18, 24].map((hour) => (
          <span key={hour}>{hour}</span>
        ))}
      </div>
      {bands.map((band, index) => (
        <CalendarWindowRow
          key={keys[index]}
          colour={band.kind}
          title={bandTitle(band)}
          range={rangeText(band.start, band.end)}
          testId={keys[index]}
        />
      ))}
      {bands.length === 0 && <CalendarWindowRow colour="night" title="这一天没有黄金 / 蓝调时刻" />}
      <div class={css.legend}>
        <NoticeBanner message={thresholdLegend(day)} />
      </div>
    </CalendarCard>
  );
}

const wholeDay = 1440;

interface SpanProps {
  readonly from: number | undefined;
  readonly to: number | undefined;
  readonly look: string | undefined;
}

function Span({ from, to, look }: SpanProps) {
  if (from === undefined || to === undefined || from >= to) return null;
  const [start, end] = [Math.max(from, 0), Math.min(to, wholeDay)];
  const style = { left: `${(start / wholeDay) * 100}%`, width: `${((end - start) / wholeDay) * 100}%` };
  return <span class={`${css.span} ${look}`} style={style} />;
}

/** The sun's altitude at sunrise, and at the end of civil twilight. */
const [horizon, civil] = [-0.833, -6];

function DaylightBar({ day, minute }: LightProps) {
  /**
   * The minute of a moment. On a day without it, the light lasts to that end of the day if the sun stands
   * higher than `height` there.
   */
  const edge = (point: CalendarTimePoint | undefined, end: number, height: number) => {
    if (point) return minuteOfDay(point);
    const last = day.curve.at(end === 0 ? 0 : -1);
    return day.isPolarDay || (last && last.sunAltitude > height) ? end : undefined;
  };
  const bandsOf = (kind: 'blue' | 'golden') =>
    day[`${kind}Bands`].map(({ start, end }, index) => (
      <Span key={kind + index} from={minuteOfDay(start)} to={minuteOfDay(end)} look={css[kind]} />
    ));
  return (
    <div class={css.bar} aria-hidden="true">
      <Span
        from={edge(day.twilightPoint('civil', 'dawn'), 0, civil)}
        to={edge(day.twilightPoint('civil', 'dusk'), wholeDay, civil)}
        look={css.twilight}
      />
      <Span
        from={edge(day.sunPoint('sunrise'), 0, horizon)}
        to={edge(day.sunPoint('sunset'), wholeDay, horizon)}
        look={css.daylight}
      />
      {bandsOf('blue')}
      {bandsOf('golden')}
      <Marker minute={minute} />
    </div>
  );
}

/** As long as the bar, and moved by a transform: no layout is needed while a finger drags the time. */
const Marker = ({ minute }: Pick<LightProps, 'minute'>) => (
  <span class={css.marker} style={{ transform: `translateX(${(minute.value / wholeDay) * 100}%)` }} />
);
