/*
 * Draws one order as a button for two kinds of list. Without `onSelect` a tap opens the order;
 * with it the row acts as a checkbox and reports the opposite of `selected`. It keeps no selection
 * itself, so the caller must store the value and pass it back.
 */
import { useAppScope } from '../../app-scope.ts';
import { PathIcon } from '../../ui/look/icons.tsx';
import { formatListedDay } from '../../values/days.ts';
import { joinParts } from '../common/join-parts.ts';
import { clientOf, hoursOf, isCancelled, type ListedOrder } from '../common/listed-order.ts';
import { BookingStatusTag } from '../common/status-tag.tsx';
import { openCalendarEntry } from '../frame/entry-routes.ts';
import css from './order-row.module.css';

interface BookingOrderRowProps {
  readonly order: ListedOrder;
  /** Names the day too, in a list of several days. */
  readonly withDay?: boolean;
  /** Given, a tap selects the order instead of opening it. */
  readonly onSelect?: (selected: boolean) => void;
  readonly selected?: boolean;
}

/** The height of most rows, with the gap below, in rem. */
export const orderHeight = 4.75;

/** One order in a list. */
export function BookingOrderRow({ order, withDay, onSelect, selected = false }: BookingOrderRowProps) {
  const app = useAppScope();
  // Without `onSelect` this is `undefined`, and spreading that adds no attributes, so the row
  // stays a plain button to assistive technology.
  const choosing = onSelect && { role: 'checkbox' as const, 'aria-checked': selected };
  // Gaps get a placeholder: an empty day text becomes "未定日期", and an order with neither character
  // nor costume shows "—". A photo count of 0 is left out.
  return (
    <button
      type="button"
      {...choosing}
      class={`${css.row} ${selected ? css.selected : ''} ${isCancelled(order) ? css.cancelled : ''}`}
      data-testid={`bk-row-${order.id}`}
      onClick={() => (onSelect ? onSelect(!selected) : openCalendarEntry(app, order))}
    >
      {onSelect && <PathIcon commands={selected ? checked : unchecked} size={22} />}
      <span class={css.when}>
        {withDay && (
          <span class={css.day}>{formatListedDay(order.date, app.deps.clock.now()) || '未定日期'}</span>
        )}
        <span class={css.time}>{hoursOf(order)}</span>
      </span>
      <span class={css.what}>
        <span class={css.middle}>
          <span class={css.client}>{clientOf(order)}</span>
          <span class={css.work}>{joinParts(order.character, order.costume) || '—'}</span>
        </span>
        <span class={css.end}>
          <BookingStatusTag status={order.status} />
          {order.photoCount > 0 && <span class={css.photos}>{order.photoCount} 张</span>}
        </span>
      </span>
    </button>
  );
}

const unchecked = ['r:3,3,18,18,4'];
/**
 * Extends the unchecked commands, so a change to the box reaches both icons.
 */
const checked = [...unchecked, 'p:m7.5 12.3 3 3 6-6.6'];
