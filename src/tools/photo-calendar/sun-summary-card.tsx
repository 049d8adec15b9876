/*
 * Shows a short summary of a day's light as one large button. The place and date go to a
 * SunSummaryCardState, the reply it holds is drawn, and a tap opens the page whose path the reply
 * names. That reply is loose JSON, so the small components below pass its fields through reading
 * helpers before they show them.
 */
import { useLayoutEffect } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { ArrivingContent } from '../../ui/pages/arriving-content.tsx';
import { asJsonMap, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { type LightBand, readLightBands, readTimePoint } from './calendar-day.ts';
import { type CalendarWhere, PhotoCalendarApi } from './photo-calendar-api.ts';
import css from './sun-summary-card.module.css';
import { SunSummaryCardState } from './sun-summary-card-state.ts';

interface SunSummaryCardProps {
  readonly where: CalendarWhere;
  /**
   * Needs the form `2026-05-01`; for anything else the state asks for nothing and the card stays
   * away.
   */
  readonly date: string;
  readonly testId?: string;
  /** For the card's margin. */
  readonly class?: string;
}

/** Sunrise, sunset and the good light of a day, for forms; takes no space until the service has answered. */
export function SunSummaryCard({ where, date, testId, ...props }: SunSummaryCardProps) {
  const app = useAppScope();
  const state = useScreenState(() => new SunSummaryCardState(new PhotoCalendarApi(app.api)));
  // As text, because forms pass a new but equal object each time they are drawn.
  const place = JSON.stringify(where);
  // A layout effect runs before the browser paints, so a summary that is already known needn't
  // wait for a later frame. Keys that are `undefined` drop out of the text: a place with nothing
  // set arrives as `{}`, which the state treats as unknown.
  useLayoutEffect(() => void state.load(JSON.parse(place), date), [state, place, date]);
  const reply = state.reply.value;
  return (
    <ArrivingContent>
      {reply && (
        <div class={props.class} data-testid={testId}>
          <Card reply={reply} onTap={() => app.openRoute(textOrEmpty(reply.page_path))} />
        </div>
      )}
    </ArrivingContent>
  );
}

/**
 * The whole card is a button, and a button may hold only inline content, hence spans instead of
 * blocks inside.
 */
function Card({ reply, onTap }: { reply: JsonObject; onTap: () => void }) {
  return (
    <button type="button" class={css.card} data-testid="cal-summary" onClick={onTap}>
      <span class={css.header}>
        <span class={css.place}>{textOrEmpty(asJsonMap(reply.location).name)} · 日照</span>
        <span class={css.more}>
          摄影日历
          <PathIcon commands={icons.chevronRight} size={14} strokeWidth={2} />
        </span>
      </span>
      <span class={css.times}>
        <SunTime label="日出" value={reply.sunrise} testId="cal-summary-sunrise" />
        <SunTime label="日落" value={reply.sunset} testId="cal-summary-sunset" />
      </span>
      <Bands label="黄金" kind="golden" value={reply.golden} />
      <Bands label="蓝调" kind="blue" value={reply.blue} />
    </button>
  );
}

/**
 * A value that yields no time point becomes a dash, so the label beside it never stands alone.
 */
function SunTime({ label, value, testId }: { label: string; value: unknown; testId: string }) {
  return (
    <span class={css.time}>
      {label}
      <b data-testid={testId}>{readTimePoint(value)?.time ?? '—'}</b>
    </span>
  );
}

function Bands({ label, kind, value }: { label: string; kind: LightBand['kind']; value: unknown }) {
  // Two bands from 05:02 to 05:40 and from 18:10 to 18:48 read `05:02–05:40 / 18:10–18:48`. No
  // bands join to an empty text, which `||` replaces with 无 and `??` would not.
  const bands = readLightBands(kind, value).map(({ start, end }) => `${start.time}–${end.time}`);
  return (
    <span class={`${css.bands} ${css[kind]}`}>
      {label}
      <b data-testid={`cal-summary-${kind}`}>{bands.join(' / ') || '无'}</b>
    </span>
  );
}
