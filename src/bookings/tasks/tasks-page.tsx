/*
 * Draws the task list under two filters, a row of kind chips and a drop-down of events;
 * `LoadErrorView` takes their place while the reply has no value. One `TaskListState` is handed
 * down to filters, groups and rows: a tap only calls it, and what is chosen is read back from it,
 * so no part keeps a choice of its own. Groups and tasks are drawn in the order in which the reply
 * gives them. Where there are no groups, a button opens the to-do editor with today as the due
 * day.
 */
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { DropDownField } from '../../ui/inputs/form-rows.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { dayKeyYmd } from '../../values/days.ts';
import { BookingsShell } from '../frame/bookings-shell.tsx';
import type { TaskList } from './task.ts';
import { TaskListState, withoutEvent } from './task-list-state.ts';
import { TaskRow } from './task-row.tsx';
import css from './tasks-page.module.css';
import { openTodoEditorSheet } from './todo-editor-sheet.tsx';

/** Of most rows, in rem. */
const taskHeight = 5.5;

/** The section "我的任务". */
export function TasksPage() {
  const app = useAppScope();
  const state = useFollowingState(() => new TaskListState(app));
  // Only a missing list leads to the error view below: a load error isn't shown here while there
  // is a list to draw.
  const list = state.reply.value;
  return (
    <BookingsShell
      section="tasks"
      title={<span data-testid="bk-title">我的任务</span>}
      hasNewButton
      offersClear
    >
      <ScrollArea class={css.page} testId="tk-page" onRefresh={() => state.load()}>
        {list ? (
          <>
            <Filters state={state} list={list} />
            <Groups state={state} list={list} />
            <div class={css.notice}>
              <NoticeBanner message="自动任务按单子进度算出：勾掉会把单子推进到下一步（5 秒内可撤销）。交片和拍摄提醒仍发到通知中心与订阅日历。" />
            </div>
          </>
        ) : (
          <div class={css.missing}>
            <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
          </div>
        )}
      </ScrollArea>
    </BookingsShell>
  );
}

/**
 * The list is passed beside the state because the state may have none; the page has checked that
 * before it draws these parts.
 */
interface ListProps {
  readonly state: TaskListState;
  readonly list: TaskList;
}

function Filters({ state, list }: ListProps) {
  // The drop-down takes pairs of value and label. `as const` keeps each pair a tuple, so that they
  // can follow the two fixed entries, of which the empty value means no filter.
  const events = list.events.map(({ id, title }) => [id, title] as const);
  return (
    <>
      <div class={css.kinds} data-testid="tk-kinds">
        <KindChip state={state} kind="" label="全部" />
        {list.kinds.map(({ key, label, count }) => (
          <KindChip key={key} state={state} kind={key} label={label} count={count} />
        ))}
      </div>
      <div class={css.event}>
        <span class={css.eventLabel}>漫展</span>
        <DropDownField
          options={[['', '全部'], [withoutEvent, '正片 / 不关联'], ...events]}
          value={state.eventFilter.value}
          label="漫展"
          testId="tk-event"
          onSelect={(event) => state.chooseEvent(event)}
        />
      </div>
    </>
  );
}

interface KindChipProps {
  readonly state: TaskListState;
  /**
   * Empty for the chip of all kinds, whose test id then ends in `all`.
   */
  readonly kind: string;
  readonly label: string;
  readonly count?: number;
}

/**
 * The chip looks pressed when the filter in the state equals its kind, so choosing another one
 * releases it. The count is compared with 0 because a bare 0 would be drawn as text.
 */
function KindChip({ state, kind, label, count = 0 }: KindChipProps) {
  return (
    <button
      type="button"
      class={css.kind}
      aria-pressed={state.kindFilter.value === kind}
      data-testid={`tk-filter-${kind || 'all'}`}
      onClick={() => state.chooseKind(kind)}
    >
      {label}
      {count > 0 && <span class={css.count}>{count}</span>}
    </button>
  );
}

function Groups({ state, list: { groups } }: ListProps) {
  // Another task moves to where one was ticked off: the second tap of a double tap must not tick it too.
  useChangeUnderFinger(groups.flatMap(({ tasks }) => tasks.map(({ key }) => key)).join());
  // This return has to stay below the hook: hooks must run in the same order at each drawing, also
  // when the last task has gone.
  if (groups.length === 0) return <NothingToDo state={state} />;
  return (
    <>
      {groups.map(({ key, label, tasks }) => {
        // Taken from the group and not worked out from a task's day, so that the heading and its
        // rows agree.
        const isOverdue = key === 'overdue';
        return (
          <section key={key} data-testid={`tk-group-${key}`}>
            <h2 class={`${css.group} ${isOverdue ? css.overdue : ''}`}>
              {label}
              <span class={css.number}>{tasks.length}</span>
            </h2>
            <RowBlocks rows={tasks} rowHeight={taskHeight}>
              {(task) => <TaskRow key={task.key} state={state} task={task} isOverdue={isOverdue} />}
            </RowBlocks>
          </section>
        );
      })}
    </>
  );
}

function NothingToDo({ state }: { state: TaskListState }) {
  const app = useAppScope();
  // One filter is enough to blame the filters for the empty list; the hint on what will appear
  // here is for when both are empty.
  const isFiltered = state.kindFilter.value !== '' || state.eventFilter.value !== '';
  return (
    <div class={css.empty} data-testid="tk-empty">
      <p>
        {isFiltered
          ? '没有符合筛选条件的任务。'
          : '现在没有要做的事。拍摄日期到了、拍完要修图交片、尾款没收时，这里会自动列出来。'}
      </p>
      <ActionPillButton
        label="加一条待办"
        primary
        testId="tk-new-todo"
        onTap={() => void openTodoEditorSheet(app, undefined, dayKeyYmd(app.deps.clock.now()))}
      />
    </div>
  );
}
