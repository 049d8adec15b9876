import { useAppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { formatListedDay } from '../../state/days.ts';
import { PathIcon } from '../../ui/look/icons.tsx';
import { BookingStatusTag } from '../common/status-tag.tsx';
import { openCalendarEntry } from '../frame/entry-routes.ts';
import css from './order-row.module.css';

interface BookingOrderRowProps {
  readonly order: JsonObject;
  /** Names the day too, in a list of several days. */
  readonly withDay?: boolean;
  /** Given, a tap selects the order instead of opening it. */
  readonly onSelect?: (selected: boolean) => void;
  readonly selected?: boolean;
}

const cancelled = 8;

/** Of most, with the gap below, in rem. */
export const orderHeight = 4.75;

/** One order in a list. */
export function BookingOrderRow({ order, withDay, onSelect, selected = false }: BookingOrderRowProps) {
  const app = useAppScope();
  const status = jsonIntOrNull(order.status) ?? 1;
  const photos = jsonIntOrNull(order.photo_count) ?? 0;
  const work = [textOrEmpty(order.character_text), textOrEmpty(order.costume)].filter(Boolean).join(' · ');
  const choosing = onSelect && { role: 'checkbox' as const, 'aria-checked': selected };
  return (
    <button
      type="button"
      {...choosing}
      class={`${css.row} ${selected ? css.selected : ''} ${status === cancelled ? css.cancelled : ''}`}
      data-testid={`bk-row-${jsonIntOrNull(order.booking_id) ?? 0}`}
      onClick={() => (onSelect ? onSelect(!selected) : openCalendarEntry(app, order))}
    >
      {onSelect && <PathIcon commands={selected ? checked : unchecked} size={22} />}
      <span class={css.when}>
        {withDay && (
          <span class={css.day}>
            {formatListedDay(textOrEmpty(order.date), app.deps.clock.now()) || '未定日期'}
          </span>
        )}
        <span class={css.time}>{timeText(order)}</span>
      </span>
      <span class={css.what}>
        <span class={css.middle}>
          <span class={css.client}>{textOrEmpty(order.client_cn) || '（未填 CN）'}</span>
          <span class={css.work}>{work || '—'}</span>
        </span>
        <span class={css.end}>
          <BookingStatusTag status={status} />
          {photos > 0 && <span class={css.photos}>{photos} 张</span>}
        </span>
      </span>
    </button>
  );
}

const unchecked = ['r:3,3,18,18,4'];
const checked = [...unchecked, 'p:m7.5 12.3 3 3 6-6.6'];

function timeText(order: JsonObject): string {
  const start = textOrEmpty(order.start_time);
  const end = textOrEmpty(order.end_time);
  if (!start) return '未定时间';
  return end ? `${start}–${end}` : start;
}
