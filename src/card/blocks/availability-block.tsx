import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonIntOr, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { seeThrough } from '../../ui/look/colours.ts';
import { type CardTheme, themeOnSurface } from '../model/card-theme.ts';
import { BlockFrame, type CardBlockProps, itemsInRange } from './block-parts.tsx';
import css from './dates.module.css';

const stateColours: Readonly<Record<string, string>> = {
  open: '#34C08B',
  few: '#F2B33D',
  full: '#E5677A',
  rest: '#B8B3C2',
};

/** Months with the days on which the owner can be booked. */
export function AvailabilityBlock({ card, block, ...range }: CardBlockProps) {
  const months = itemsInRange(range, block.configList('cal'));
  if (months.length === 0) return null;
  const theme = themeOnSurface(card.theme);
  return (
    <BlockFrame theme={theme}>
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

function MonthGrid({ month, theme }: { month: JsonObject; theme: CardTheme }) {
  // Whatever the service says, a month begins within its first weeks.
  const lead = Math.min(Math.max(jsonIntOr(month.lead, 0), 0), 41);
  return (
    <div class={css.days} style={theme.textStyle(12, { lineHeight: 1.1 })}>
      {Array.from({ length: lead }, (_, index) => (
        <span key={`blank-${index}`} class={css.day} />
      ))}
      {asJsonMapList(month.cells).map(({ key, d, past }, index) => {
        const colour = stateColours[textOrEmpty(key)];
        const style = {
          background: colour && seeThrough(colour, 0.22),
          color: past === true ? theme.fadedColour : undefined,
        };
        return (
          <span key={index} class={css.day}>
            <span class={css.dayBox} style={style}>
              {jsonIntOrNull(d)}
            </span>
          </span>
        );
      })}
    </div>
  );
}
