/*
 * Shows sunrise, noon and sunset side by side, with the length of the day below when it is known.
 * A sunrise or sunset that exists brings its time and bearing; a missing one gets a dash and, in
 * place of the bearing, the reason.
 */
import type { CalendarDay } from './calendar-day.ts';
import { bearingText, dayLengthText, formatAltitude } from './calendar-texts.ts';
import { Reading } from './readings.tsx';
import css from './sun-card.module.css';

/** What to show without a sunrise or sunset: the sun stays up, or down, all day. */
function reasonWithout(day: CalendarDay, edge: 'sunrise' | 'sunset'): string {
  // Has to come first: a day without either point would otherwise be described as one on which the
  // sun stays down.
  if (day.isPolarDay) return '极昼';
  const staysDown = !day.sunPoint('sunrise') && !day.sunPoint('sunset');
  // With both points missing, both readings say 不升起. If only the sunset is missing, its reading
  // says 不落下.
  return staysDown || edge === 'sunrise' ? '不升起' : '不落下';
}

export function SunCard({ day }: { day: CalendarDay }) {
  // Compared with `undefined` below, so that a length of 0 minutes still gets its line.
  const length = day.dayLengthMinutes;
  const edge = (key: 'sunrise' | 'sunset', label: string) => {
    const point = day.sunPoint(key);
    return (
      <Reading
        label={label}
        value={point?.time ?? '—'}
        note={point ? bearingText(point) : reasonWithout(day, key)}
        testId={`cal-${key}`}
      />
    );
  };
  return (
    <div class={css.card}>
      <div class={css.times}>
        {edge('sunrise', '日出')}
        <Reading
          label="正午"
          value={day.sunPoint('noon')?.time ?? '—'}
          note={`高度 ${formatAltitude(day.noonAltitude)}`}
          testId="cal-noon"
        />
        {edge('sunset', '日落')}
      </div>
      {length !== undefined && (
        <p class={css.length} data-testid="cal-daylength">
          {dayLengthText(length)}
        </p>
      )}
    </div>
  );
}
