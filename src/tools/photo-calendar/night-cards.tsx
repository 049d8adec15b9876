/*
 * Draws the cards for the moon, the Milky Way and the twilights of a loaded `CalendarDay`. They
 * keep no state. Moon and Milky Way arrive as JSON whose fields are read here, while twilight
 * times come from the day's `twilightPoint`. Where a time or a window is missing, words or a dash
 * take its place.
 */
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { asJsonMapList, jsonToDouble, textOrEmpty } from '../../values/json.ts';
import { type CalendarDay, readTimePoint, type TwilightPhase } from './calendar-day.ts';
import { bearingText, dayPrefixed, rangeText } from './calendar-texts.ts';
import css from './night-cards.module.css';
import { CalendarCard, CalendarWindowRow, Reading, ReadingPairs } from './readings.tsx';
import { MoonDisc } from './sky-drawings.tsx';

export function MoonCard({ day: { moon } }: { day: CalendarDay }) {
  // A percentage: 47.6 is shown as 48%, while the disc gets the fraction 0.476.
  const lit = jsonToDouble(moon.illumination);
  // The moon rises about 50 minutes later each day, so now and then a day has no rise or no set.
  // The reading then says so in words and has no bearing as its note.
  const [rise, set] = [readTimePoint(moon.rise), readTimePoint(moon.set)];
  return (
    <CalendarCard title="月亮">
      <div class={css.moon}>
        <MoonDisc lit={lit / 100} isWaxing={moon.waxing === true} />
        <ReadingPairs>
          <Reading label="月相" value={textOrEmpty(moon.phase_name)} testId="cal-moon-phase" />
          <Reading label="照亮" value={`${Math.round(lit)}%`} testId="cal-moon-illum" />
          <Reading
            label="月出"
            value={rise?.time ?? '当天不升起'}
            note={rise && bearingText(rise)}
            testId="cal-moonrise"
          />
          <Reading
            label="月落"
            value={set?.time ?? '当天不落下'}
            note={set && bearingText(set)}
            testId="cal-moonset"
          />
        </ReadingPairs>
      </div>
    </CalendarCard>
  );
}

/** When the Milky Way's bright centre can be seen, and when the night is dark. */
export function MilkyWayCard({ day: { milkyWay } }: { day: CalendarDay }) {
  const core = asJsonMapList(milkyWay.core);
  const dark = asJsonMapList(milkyWay.dark);
  // A window from 23:10 to 02:40 on the next day reads "23:10–次日 02:40". If one end is missing,
  // its side of the dash stays empty.
  const rangeOf = ({ start, end }: (typeof core)[number]) =>
    rangeText(readTimePoint(start), readTimePoint(end));
  // Shared by the row for an empty list and the rows with times. `as const` keeps `colour` the
  // literal 'night' instead of widening it to `string`.
  const darkness = { colour: 'night', title: '暗夜', note: '无月光、天文夜' } as const;
  return (
    <CalendarCard title="银河（估算）">
      {core.length === 0 && (
        <CalendarWindowRow
          colour="night"
          title="银心可拍"
          note="银心不够高，或暗夜时月亮在天上"
          range="这一夜没有"
          testId="cal-milky-none"
        />
      )}
      {core.map((window, index) => (
        <CalendarWindowRow
          key={index}
          colour="core"
          title="银心可拍"
          note={`最高约 ${Math.round(jsonToDouble(window.max_altitude))}°，在${textOrEmpty(window.direction)}方`}
          range={rangeOf(window)}
          testId={`cal-milky-core-${index}`}
        />
      ))}
      {dark.length === 0 && <CalendarWindowRow {...darkness} range="这一夜没有" />}
      {dark.map((window, index) => (
        <CalendarWindowRow key={index} {...darkness} range={rangeOf(window)} />
      ))}
      <div class={css.note}>
        <NoticeBanner message={textOrEmpty(milkyWay.note)} />
      </div>
    </CalendarCard>
  );
}

/**
 * The order is that of the table's rows, from the shallowest twilight to the deepest. The first
 * item of a pair is both the argument for `twilightPoint` and the row's key, so it must not occur
 * twice.
 */
const phases: readonly (readonly [TwilightPhase, string])[] = [
  ['civil', '民用晨昏（−6°）'],
  ['nautical', '航海晨昏（−12°）'],
  ['astronomical', '天文晨昏（−18°）'],
];

export function TwilightCard({ day }: { day: CalendarDay }) {
  const timeOf = (phase: TwilightPhase, edge: 'dawn' | 'dusk') => {
    // A phase can lack a point: near midsummer at high latitudes the sun doesn't sink 18° below
    // the horizon, and the cell gets a dash. A dusk at 00:20 with a day offset of 1 reads "次日
    // 00:20".
    const point = day.twilightPoint(phase, edge);
    return point ? dayPrefixed(point) : '—';
  };
  return (
    <CalendarCard title="晨昏蒙影">
      <table class={css.twilight}>
        <thead>
          <tr>
            <td />
            <th scope="col">清晨开始</th>
            <th scope="col">傍晚结束</th>
          </tr>
        </thead>
        <tbody>
          {phases.map(([phase, name]) => (
            <tr key={phase}>
              <th scope="row">{name}</th>
              <td>{timeOf(phase, 'dawn')}</td>
              <td>{timeOf(phase, 'dusk')}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </CalendarCard>
  );
}
