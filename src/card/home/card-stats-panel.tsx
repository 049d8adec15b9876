/*
 * Draws the figures of one period from the service's JSON: totals, a bar for each day, shares by
 * source and taps by button. Each part reads its own piece of the JSON through countOf, so a
 * missing number is shown as 0 and doesn't break the panel.
 */
import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import css from './card-stats-panel.module.css';

const totals = [
  ['views', '浏览'],
  ['visitors', '访客'],
  ['clicks', '点击'],
] as const;

/**
 * The shares are taken of the sum of these three; a source under another key is neither shown nor
 * counted.
 */
const sources = [
  ['direct', '直接打开'],
  ['qr', '二维码'],
  ['site', '站内'],
] as const;

const mostDays = 31;
const countOf = (value: unknown) => jsonIntOrNull(value) ?? 0;

/** How a card did: who came, when, from where, and what they tapped. */
export function CardStatsPanel({ stats }: { stats: JsonObject }) {
  const counts = asJsonMap(stats.totals);
  return (
    <div class={css.panel}>
      <div class={css.totals}>
        {totals.map(([key, label]) => (
          <div key={key} class={css.total}>
            {label}
            <strong data-testid={`card-home-total-${key}`}>{countOf(counts[key])}</strong>
          </div>
        ))}
      </div>
      <h3 class={css.heading}>每日浏览</h3>
      <DailyViews days={asJsonMapList(stats.daily)} />
      <h3 class={css.heading}>来源</h3>
      <Sources counts={asJsonMap(stats.sources)} />
      <h3 class={css.heading}>按钮点击</h3>
      <Buttons buttons={asJsonMapList(stats.buttons)} />
    </div>
  );
}

/** The day of the month in a date's text. */
const dayOf = (day: unknown) => jsonIntOrNull(textOrEmpty(day).split('-').at(-1)) ?? '';

/** In pixels. Also a day without visits has a low bar. */
export function barHeight(views: number, most: number): number {
  // The busiest day gets 80 pixels: 20 views of at most 40 give 40. One view of 100 would give
  // 0.8, so it is raised to 3. Without any views the division by zero is avoided.
  return most > 0 ? Math.max(3, (views * 80) / most) : 3;
}

function DailyViews({ days }: { days: readonly JsonObject[] }) {
  // Taken over all days, also those cut off below, so an older peak can keep every shown bar under
  // full height. The leading 0 covers an empty list, for which Math.max would give -Infinity.
  const most = Math.max(0, ...days.map(({ views }) => countOf(views)));
  const shown = days.slice(-mostDays);
  // Of a month, every second day has room for its number.
  const hasNumber = (place: number) => shown.length < 15 || (shown.length - place) % 2 === 1;
  // The last day keeps its number: of 30 days, place 29 leaves 1 and has one, place 28 leaves 2
  // and has none.
  return (
    <ul class={css.days}>
      {shown.map(({ day, views }, place) => (
        <li key={place} class={css.day} aria-label={`${textOrEmpty(day)}：${countOf(views)}`}>
          <i
            class={countOf(views) < 1 ? css.noBar : css.bar}
            style={{ height: `${barHeight(countOf(views), most)}px` }}
          />
          <span>{hasNumber(place) && dayOf(day)}</span>
        </li>
      ))}
    </ul>
  );
}

function Sources({ counts }: { counts: JsonObject }) {
  const all = sources.reduce((sum, [key]) => sum + countOf(counts[key]), 0);
  return sources.map(([key, label]) => {
    // Counts of 3, 1 and 0 give 75, 25 and 0. Each share is rounded by itself for the text, so
    // three equal counts show 33% each, 99 in all.
    const share = all > 0 ? (countOf(counts[key]) * 100) / all : 0;
    return (
      <div key={key} class={css.source}>
        <span class={css.sourceName}>{label}</span>
        <span class={css.track}>
          <i class={css.share} style={{ width: `${share}%` }} />
        </span>
        <strong class={css.percent}>{Math.round(share)}%</strong>
      </div>
    );
  });
}

function Buttons({ buttons }: { buttons: readonly JsonObject[] }) {
  if (buttons.length === 0) return <p class={css.none}>这段时间还没有按钮被点过</p>;
  return buttons.map(({ label, clicks }, place) => (
    <div key={place} class={css.button}>
      <span class={css.buttonName}>{textOrEmpty(label)}</span>
      <strong>{countOf(clicks)}</strong>
    </div>
  ));
}
