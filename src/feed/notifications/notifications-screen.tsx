/*
 * Draws the notifications page: a tab bar with unread counts above one scrolling list of rows. All
 * data comes from one NotificationsState; the tab bar, the list and the retry view call its
 * methods, and the changed signals bring the new rows back. Going back closes the page without a
 * result, while a link in a row closes it with that link's path, so the opener has to do the
 * navigating.
 */
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { ChoiceGroup } from '../../ui/inputs/choices.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { AnnouncementEntry, NotificationEntry } from './notification-entries.tsx';
import type { NotificationGroup } from './notification-groups.ts';
import { notificationTabs } from './notification-tabs.ts';
import css from './notifications-screen.module.css';
import { NotificationsState } from './notifications-state.ts';

/** A row with two lines and the time, in rem. */
const rowHeight = 5.25;

/** "通知". It closes with the path that the user chose, if any. */
export function NotificationsScreen({ onClose }: { onClose: (result?: { path: string }) => void }) {
  const app = useAppScope();
  const state = useLoadedState(() => new NotificationsState(app));
  // The scroll area is keyed by tab, so its element is replaced when the tab changes. That is why
  // the hook below gets a function that looks the element up instead of the element itself.
  const scroller = useRef<HTMLDivElement>(null);
  const { today, earlier, announcements, loadError } = state;
  // Joined into one string, such as "3,0,1,", these parts change whenever a list grows or shrinks
  // or the error text changes. The error counts too, because it is drawn above the rows and moves
  // them.
  const parts = [today.value.length, earlier.value.length, announcements.value.length, loadError.value];
  // Events of a category that loads late push the other rows down.
  useChangeUnderFinger(parts.join(), () => scroller.current!.parentElement!);
  return (
    <FeaturePage
      title="通知"
      onBack={() => onClose()}
      backTestId="notifications-back"
      testId="notifications-page"
      actions={
        <Pressable class={css.readAll!} testId="notifications-readall" onTap={() => void state.markAllRead()}>
          全部已读
        </Pressable>
      }
    >
      <ChoiceGroup
        options={notificationTabs.map(({ key, label }) => [key, label] as const)}
        value={state.tab.value}
        onSelect={(key) => void state.selectTab(key)}
        keyPrefix="notifications-tab"
        label="通知类型"
        leadsOn
        class={css.tabs}
        choiceClass={css.tab}
        noteOf={(key) => <UnreadCount count={state.unreadIn(key)} />}
      />
      <ScrollArea key={state.tab.value} scrollerRef={scroller} class={css.list} testId="notifications-list">
        <NotificationList state={state} openLink={(path) => onClose({ path })} />
      </ScrollArea>
    </FeaturePage>
  );
}

/**
 * A count of 0 draws nothing; 99 is written in full and 100 becomes "99+".
 */
function UnreadCount({ count }: { count: number }) {
  if (count < 1) return null;
  return <span class={css.count}>{count > 99 ? '99+' : count}</span>;
}

interface ListProps {
  readonly state: NotificationsState;
  readonly openLink: (path: string) => void;
}

function NotificationList({ state, openLink }: ListProps) {
  const now = state.now.value;
  const [today, earlier, announcements] = [state.today.value, state.earlier.value, state.announcements.value];
  const error = state.loadError.value;
  // Counts the announcements as well, so a tab that has only those doesn't claim to be empty.
  const isEmpty = today.length + earlier.length + announcements.length === 0;
  const entriesOf = (groups: readonly NotificationGroup[]) => (
    <RowBlocks rows={groups} rowHeight={rowHeight}>
      {(group) => <NotificationEntry group={group} now={now} openLink={openLink} />}
    </RowBlocks>
  );
  // An error stands above whatever did load, since one failed category leaves the rows of the
  // others in place. The loading view and the empty text need a list without rows, and the empty
  // text also needs the load to have ended without an error. Announcements go under the earlier
  // heading whatever their date.
  return (
    <>
      {error && (
        <div class={css.error} data-testid="notifications-error">
          <LoadErrorView message={error} onRetry={() => void state.load()} />
        </div>
      )}
      {isEmpty && state.isLoading.value && <LoadErrorView />}
      {isEmpty && !state.isLoading.value && !error && (
        <p class={css.empty} data-testid="notifications-empty">
          {state.tab.value === 'announcements' ? '暂无公告。' : '暂无通知。'}
        </p>
      )}
      {today.length > 0 && (
        <section>
          <h2 class={css.heading}>今天</h2>
          {entriesOf(today)}
        </section>
      )}
      {earlier.length + announcements.length > 0 && (
        <section>
          <h2 class={css.heading}>更早</h2>
          {announcements.map((one, index) => (
            <AnnouncementEntry key={index} announcement={one} now={now} />
          ))}
          {entriesOf(earlier)}
        </section>
      )}
    </>
  );
}
