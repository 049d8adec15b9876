/*
 * Draws the events home from one reply of its page state: events that have not ended, then ended
 * ones that can be archived, then the orders that belong to no event. Earlier years come in that
 * reply only as a year and a count; opening one mounts a child with its own state, which asks for
 * that year's orders. Parts that can shift under the finger report it through
 * `useChangeUnderFinger`, so that a tap aimed at the old layout does not hit what has moved there.
 */
import { useEffect, useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, SectionHeading } from '../../ui/pages/page-frames.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import type { ListedOrder } from '../common/listed-order.ts';
import { BookingsShell } from '../frame/bookings-shell.tsx';
import { exportEventsSpreadsheet } from '../frame/export-workbook.ts';
import { showBookingsIntroOnce } from '../frame/introduction.tsx';
import { BookingEventRow, eventHeight } from './event-row.tsx';
import type { LedgerHome } from './events-api.ts';
import css from './home-page.module.css';
import { BookingsHomePageState, EarlierOrdersState } from './home-page-state.ts';
import { BookingOrderRow, orderHeight } from './order-row.tsx';

/** The section "漫展". */
export function BookingsHomePage() {
  const app = useAppScope();
  const state = useFollowingState(() => new BookingsHomePageState(app));
  // An effect may return only a cleanup function or nothing, so `void` drops what the call gives
  // back.
  useEffect(() => void showBookingsIntroOnce(app, state.closed), [app, state]);
  // As long as this is empty, LoadErrorView fills the page, whether the load still runs or has
  // failed; `loadError` makes the difference.
  const home = state.reply.value;
  return (
    <BookingsShell section="home" title={<span data-testid="bk-title">漫展</span>} hasNewButton offersClear>
      <MiniAppPageBody testId="bk-home" onRefresh={() => state.refresh()}>
        {home ? (
          <HomeLists home={home} state={state} />
        ) : (
          <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
        )}
      </MiniAppPageBody>
    </BookingsShell>
  );
}

function HomeLists({ home, state }: { home: LedgerHome; state: BookingsHomePageState }) {
  const app = useAppScope();
  const { events, singleOrders, earlierYears } = home;
  // Whatever is not "ended" counts as current, so an event with an unknown phase still shows in
  // the first list. Both filters keep the order of the reply.
  const current = events.filter(({ phase }) => phase !== 'ended');
  // The ids are joined below because a fresh array is a new object on each render, while equal
  // strings stay equal: archiving 7 turns "7,9" into "9", and only then is there a change to
  // report.
  const ended = events.filter(({ phase }) => phase === 'ended');
  // The second tap on "归档" would archive the event that has moved up.
  useChangeUnderFinger(ended.map(({ id }) => id).join());
  // Only ended events get `onToggleArchive`, so only they have the button. `busy` belongs to the
  // whole page state: while one event is being archived, the buttons of all ended rows wait.
  return (
    <>
      <SectionHeading title="进行中 / 即将开始" />
      <RowBlocks rows={current} rowHeight={eventHeight}>
        {(event) => <BookingEventRow key={event.id} event={event} />}
      </RowBlocks>
      {current.length === 0 && (
        <CardBox fill="var(--fill-quiet)">
          <p class={css.invitation}>还没有漫展。建一场漫展，把这一场的客人排在一起。</p>
          <ActionPillButton
            label="新建漫展"
            primary
            compact
            testId="bk-home-new-event"
            onTap={() => app.openRoute('/mini-apps/bookings/events/new')}
          />
        </CardBox>
      )}
      {ended.length > 0 && <SectionHeading title="已结束（未归档）" />}
      <RowBlocks rows={ended} rowHeight={eventHeight}>
        {(event) => (
          <BookingEventRow
            key={event.id}
            event={event}
            busy={state.busy.value}
            onToggleArchive={() => void state.archiveEvent(event)}
          />
        )}
      </RowBlocks>
      <SectionHeading title="正片" />
      {singleOrders.length + earlierYears.length === 0 && <p class={css.none}>还没有带客人的正片。</p>}
      <SingleOrders orders={singleOrders} />
      {earlierYears.map(({ year, count }) => (
        <EarlierYear key={year} year={year} count={count} />
      ))}
      <button
        type="button"
        class={css.more}
        data-testid="bk-archived-link"
        onClick={() => app.openRoute('/mini-apps/bookings/archived')}
      >
        已归档的漫展（{home.archivedCount}）
        <PathIcon commands={icons.chevronRight} size={18} strokeWidth={2} />
      </button>
      <SectionHeading title="数据" />
      <ChipWrap>
        <ActionPillButton
          label="导出 Excel"
          compact
          testId="bk-xlsx"
          onTap={() => void exportEventsSpreadsheet(app, state.closed)}
        />
      </ChipWrap>
      <div class={css.exportNote}>
        <NoticeBanner message="Excel 含全部漫展、单子和支出，只在你自己的设备上下载。" />
      </div>
    </>
  );
}

/**
 * Serves both the orders of the home reply and those of an opened year. It passes no `onSelect`,
 * so a tap opens the order.
 */
const SingleOrders = ({ orders }: { orders: readonly ListedOrder[] }) => (
  <RowBlocks rows={orders} rowHeight={orderHeight}>
    {(order) => <BookingOrderRow key={order.id} order={order} withDay />}
  </RowBlocks>
);

/** A row that loads its orders once it is opened. */
function EarlierYear({ year, count }: LedgerHome['earlierYears'][number]) {
  // While this is false, EarlierOrders is not mounted, so a year that nobody opens sends no
  // request for its orders.
  const [isOpen, setOpen] = useState(false);
  // Opening or closing moves everything below the button, before any orders have arrived.
  useChangeUnderFinger(isOpen);
  return (
    <>
      <button
        type="button"
        class={css.more}
        aria-expanded={isOpen}
        data-testid={`bk-year-${year}`}
        onClick={() => setOpen(!isOpen)}
      >
        {year} 年（{count}）
        <PathIcon commands={isOpen ? icons.chevronUp : icons.chevronDown} size={18} strokeWidth={2} />
      </button>
      {isOpen && <EarlierOrders year={year} />}
    </>
  );
}

function EarlierOrders({ year }: { year: string }) {
  const app = useAppScope();
  // The rows above are keyed by year, so one instance keeps the same `year` for life and the state
  // never has to change it.
  const state = useFollowingState(() => new EarlierOrdersState(app, year));
  // The length goes from `undefined` to a number when the orders arrive, so even a year without
  // orders, `undefined` to 0, counts as a change.
  const orders = state.reply.value;
  // Orders that load late push the next years down: a tap meant for one of these would open an order.
  useChangeUnderFinger(orders?.length);
  // An empty array is truthy: a year without orders draws an empty list, not the error view.
  if (orders) return <SingleOrders orders={orders} />;
  return <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />;
}
