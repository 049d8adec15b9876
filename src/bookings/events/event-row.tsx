import { useAppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { formatDayRange } from '../../state/days.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { CardBox, PillTag } from '../../ui/pages/cards.tsx';
import { eventKinds, eventPhases } from './event-labels.ts';
import css from './event-row.module.css';

interface BookingEventRowProps {
  readonly event: JsonObject;
  readonly archived?: boolean;
  /** Archives the event, or takes it back; without it there is no button. */
  readonly onToggleArchive?: () => void;
  /** A change is under way: the button waits for it. */
  readonly busy?: boolean;
}

/** Of most, with the gap below, in rem. */
export const eventHeight = 13;

/** One event in a list, with how far its orders are. A tap opens it. */
export function BookingEventRow({ event, archived = false, onToggleArchive, busy }: BookingEventRowProps) {
  const app = useAppScope();
  const id = jsonIntOrNull(event.event_id) ?? 0;
  const phase = archived ? undefined : eventPhases[textOrEmpty(event.phase)];
  const kind = eventKinds.get(jsonIntOrNull(event.kind) ?? 0);
  const stats = asJsonMap(event.stats);
  const count = (key: string) => jsonIntOrNull(stats[key]) ?? 0;
  const share = (key: string) =>
    `${count('count') > 0 ? Math.min(100, (100 * count(key)) / count('count')) : 0}%`;
  return (
    <div class={css.row}>
      <CardBox
        testId={`bk-event-${id}`}
        label={textOrEmpty(event.title)}
        onTap={() => app.openRoute(`/mini-apps/bookings/events/${id}`)}
      >
        <div class={css.top}>
          {kind && <PillTag text={kind} fill="var(--fill-quiet)" colour="var(--ink)" height={22} />}
          {phase && <PillTag {...phase} height={22} />}
          {onToggleArchive && (
            <span class={css.action}>
              <ActionPillButton
                label={archived ? '取消归档' : '归档'}
                compact
                testId={`bk-archive-${id}`}
                onTap={busy ? undefined : onToggleArchive}
              />
            </span>
          )}
        </div>
        <h3 class={css.title}>{textOrEmpty(event.title)}</h3>
        <p class={css.when}>{describeEventPlace(event, app.deps.clock.now())}</p>
        <p class={css.counts}>
          <b>{count('count')}</b> 单 · <b>{count('photos')}</b> 张
        </p>
        <div class={css.track}>
          <span class={css.shot} style={{ width: share('shot') }} />
          <span class={css.delivered} style={{ width: share('delivered') }} />
        </div>
        <p class={css.progress}>
          已拍 {count('shot')} / 已交付 {count('delivered')}
        </p>
      </CardBox>
    </div>
  );
}

/** Its days, city and venue, as far as they are known. */
export function describeEventPlace(event: JsonObject, now: number, ...before: string[]): string {
  const days = formatDayRange(textOrEmpty(event.start_date), textOrEmpty(event.end_date), now);
  return [...before, days, textOrEmpty(event.city), textOrEmpty(event.venue)].filter(Boolean).join(' · ');
}
