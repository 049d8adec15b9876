/*
 * Draws the months of a card block's `cal` list, each as a heading and a grid of days, under one
 * legend for all of them. Legend and days get their colours from the same model functions and fade
 * them by the same opacity, so a legend entry looks like the days it explains.
 */
import { seeThrough } from '../../ui/look/colours.ts';
import { asJsonMapList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import { type CardTheme, themeOnSurface } from '../model/card-theme.ts';
import { dayStateOf, leadOf, statesIn, weekdaysOver } from '../model/open-days.ts';
import { BlockFrame, type CardBlockProps, itemsInRange } from './block-parts.tsx';
import css from './dates.module.css';

/** Months with the days on which the owner can be booked. */
export function AvailabilityBlock({ card, block, ...range }: CardBlockProps) {
  // Only the months in range go on to the legend and the grids, so a state that occurs solely in
  // other months isn't explained here.
  const months = itemsInRange(range, block.configList('cal'));
  if (months.length === 0) return null;
  const theme = themeOnSurface(card.theme);
  return (
    <BlockFrame theme={theme}>
      <Legend months={months} theme={theme} />
      {months.map((month, index) => (
        <section key={index}>
          <h3 class={css.month} style={theme.textStyle(14, { weight: 800 })}>
            {textOrEmpty(month.label)}
          </h3>
          <MonthGrid month={month} theme={theme} />
        </section>
      ))}
    </BlockFrame>
  );
}

/** What the colours of the days mean. */
function Legend({ months, theme }: { months: readonly JsonObject[]; theme: CardTheme }) {
  const states = statesIn(months);
  // Without states the whole list is left out, so that no empty one takes up room.
  if (states.length === 0) return null;
  return (
    <ul class={css.legend} style={theme.textStyle(12, { lineHeight: 1.4, colour: theme.fadedColour })}>
      {states.map(({ name, colour }) => (
        <li key={name}>
          <i style={{ background: seeThrough(colour, ofDay) }} />
          {name}
        </li>
      ))}
    </ul>
  );
}

/** The opacity of the colour behind a day. */
const ofDay = 0.22;

/**
 * Weekday names, blanks and days are children of one container, so their order sets their places:
 * a lead of 2 puts two empty cells before the first day, which then stands in the third column.
 */
function MonthGrid({ month, theme }: { month: JsonObject; theme: CardTheme }) {
  return (
    <div class={css.days} style={theme.textStyle(12, { lineHeight: 1.1 })}>
      {weekdaysOver(month).map((name) => (
        <span key={name} class={css.weekday} style={{ color: theme.fadedColour }}>
          {name}
        </span>
      ))}
      {Array.from({ length: leadOf(month) }, (_, index) => (
        <span key={`blank-${index}`} class={css.day} />
      ))}
      {asJsonMapList(month.cells).map((day, index) => {
        const state = dayStateOf(day);
        // A day without a state gets no background. Only a `past` of exactly true fades the
        // number; otherwise it keeps the colour around it.
        const style = {
          background: state && seeThrough(state.colour, ofDay),
          color: day.past === true ? theme.fadedColour : undefined,
        };
        // A cell whose `d` gives no number is still drawn, as an empty box: leaving it out would
        // move the later days to the wrong weekday.
        return (
          <span key={index} class={css.day}>
            <span class={css.dayBox} style={style}>
              {jsonIntOrNull(day.d)}
            </span>
          </span>
        );
      })}
    </div>
  );
}
