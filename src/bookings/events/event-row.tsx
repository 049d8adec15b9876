import { useAppScope } from '../../app-scope.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { CardBox, PillTag } from '../../ui/pages/cards.tsx';
import { formatDayRange } from '../../values/days.ts';
import { joinParts } from '../common/join-parts.ts';
import { eventKinds } from '../common/ledger-codes.ts';
import type { LedgerEvent } from '../common/ledger-event.ts';
import { eventPhases } from './event-phases.ts';
import css from './event-row.module.css';

interface BookingEventRowProps {
  readonly event: LedgerEvent;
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
  const { id, title } = event;
  const { count, photos, shot, delivered } = event.figures;
  const phase = archived ? undefined : eventPhases[event.phase];
  const kind = eventKinds.get(event.kind);
  const share = (orders: number) => `${count > 0 ? Math.min(100, (100 * orders) / count) : 0}%`;
  return (
    <div class={css.row}>
      <CardBox
        testId={`bk-event-${id}`}
        label={title}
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
        <h3 class={css.title}>{title}</h3>
        <p class={css.when}>{describeEventPlace(event, app.deps.clock.now())}</p>
        <p class={css.counts}>
          <b>{count}</b> 单 · <b>{photos}</b> 张
        </p>
        <div class={css.track}>
          <span class={css.shot} style={{ width: share(shot) }} />
          <span class={css.delivered} style={{ width: share(delivered) }} />
        </div>
        <p class={css.progress}>
          已拍 {shot} / 已交付 {delivered}
        </p>
      </CardBox>
    </div>
  );
}

/** Its days, city and venue, as far as they are known. */
export function describeEventPlace(event: LedgerEvent, now: number, ...before: string[]): string {
  const days = formatDayRange(event.startDate, event.endDate, now);
  return joinParts(...before, days, event.city, event.venue);
}
