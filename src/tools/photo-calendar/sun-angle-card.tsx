/*
 * Shows the day's altitude chart and, below it, a slider with the readings for one moment. The
 * slider hands its value to `state.showMinute`; the chart's marker, the compass and the readings
 * take theirs from `state.sample`, so they describe the same sample.
 */
import { Slider } from '../../ui/inputs/slider.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { type CalendarDay, type CurveSample, sliderStepMinutes } from './calendar-day.ts';
import { formatAltitude, shadowDirectionText } from './calendar-texts.ts';
import type { PhotoCalendarState } from './photo-calendar-state.ts';
import { CalendarCard, Reading, ReadingPairs } from './readings.tsx';
import { SunCompass } from './sky-drawings.tsx';
import { SunAltitudeChart } from './sun-altitude-chart.tsx';
import css from './sun-angle-card.module.css';

/**
 * In minutes. It is also the slider's far end, so the midnight that closes the day can be chosen
 * as well as the one that opens it.
 */
const wholeDay = 1440;

/** Shows the sun's position at a time that the user chooses with a slider. */
export function SunAngleCard({ day, state }: { day: CalendarDay; state: PhotoCalendarState }) {
  return (
    <CalendarCard title="太阳角度">
      <SunAltitudeChart day={day} sample={state.sample} />
      <AtThatTime day={day} state={state} />
      <NoticeBanner message="拖动滑块看每个时刻的太阳高度角和方位（正北 0°，顺时针）；虚线是月亮。" />
    </CalendarCard>
  );
}

/**
 * Minute 1440 reads 24:00 whatever its `time` says, so it can't be confused with the start of the
 * day; minute 1439 keeps its own text.
 */
const timeOf = ({ minute, time }: CurveSample) => (minute >= wholeDay ? '24:00' : time);

/**
 * Reads the signal in a component of its own: a moved slider redraws this part, while the card
 * around it and the chart's curves stay as they are.
 */
function AtThatTime({ day, state }: { day: CalendarDay; state: PhotoCalendarState }) {
  const sample = state.sample.value;
  // Without a sample the slider is left out too, as it would have no value to stand at.
  if (!sample) return null;
  const { minute, sunAltitude, sunAzimuth, sunDirection } = sample;
  const height = formatAltitude(sunAltitude);
  // A sun at exactly 0 counts as below the horizon, as it does in SunCompass. The empty text makes
  // Reading leave out the small addition.
  const below = sunAltitude > 0 ? '' : '（地平线下）';
  return (
    <div class={css.moving}>
      <div class={css.slider}>
        <Slider
          value={Math.min(Math.max(minute, 0), wholeDay)}
          min={0}
          max={wholeDay}
          step={sliderStepMinutes(day.curve)}
          label="时刻"
          valueText={`${timeOf(sample)}，太阳高度 ${height}${below}，方位${sunDirection}`}
          onInput={(value) => state.showMinute(value)}
          testId="cal-time"
        />
      </div>
      <div class={css.now}>
        <SunCompass azimuth={sunAzimuth} altitude={sunAltitude} />
        <ReadingPairs>
          <Reading label="时刻" value={timeOf(sample)} testId="cal-now-time" />
          <Reading label="太阳高度" value={height} addition={below} testId="cal-now-alt" />
          <Reading
            label="太阳方位"
            value={`${Math.round(sunAzimuth)}° ${sunDirection}`}
            testId="cal-now-az"
          />
          <Reading
            label="影子朝向"
            value={shadowDirectionText(sunAltitude, sunAzimuth)}
            testId="cal-now-shadow"
          />
        </ReadingPairs>
      </div>
    </div>
  );
}
