/*
 * Shows the archived events and lets the user take one out of the archive. The state object holds
 * the reply, the load error and the busy flag, and rendering reads these signals, so a change in
 * one draws the page again. Until there is a reply the error view takes the place of the list; a
 * reply without events adds a line of text.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { BookingsNoticeStrip } from '../common/notice-strip.tsx';
import { BookingEventRow, eventHeight } from './event-row.tsx';
import css from './home-page.module.css';
import { ArchivedEventsPageState } from './home-page-state.ts';

export function ArchivedEventsPage() {
  const app = useAppScope();
  const state = useFollowingState(() => new ArchivedEventsPageState(app));
  const events = state.reply.value;
  // The joined ids change when a row comes, goes or moves: "4,7" becomes "7" once event 4 has
  // left. A new title alone leaves the string as it was.
  useChangeUnderFinger(events?.map(({ id }) => id).join());
  return (
    <MiniAppPageBody testId="bk-archived" onRefresh={() => state.load()}>
      <PageTitleRow title="已归档" />
      <BookingsNoticeStrip />
      {!events && <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />}
      {events && (
        <RowBlocks rows={events} rowHeight={eventHeight}>
          {(event) => (
            <BookingEventRow
              key={event.id}
              event={event}
              archived
              busy={state.busy.value}
              onToggleArchive={() => void state.unarchiveEvent(event)}
            />
          )}
        </RowBlocks>
      )}
      {events?.length === 0 && <p class={css.none}>没有已归档的漫展。</p>}
    </MiniAppPageBody>
  );
}
