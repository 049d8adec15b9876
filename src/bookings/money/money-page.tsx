/*
 * Draws the page of the user's income and expenses from one state object, made once with the app's
 * scope. Until a reply is there, the error view with its retry stands in place of the content;
 * after that the statistics, the list of expenses and the form are drawn from that same reply. The
 * parts below get the state and their share of the reply as props, and hand taps back through
 * callbacks or methods of the state. Adding and editing share the single form at the bottom, so
 * both end by scrolling to it.
 */
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow, SectionHeading } from '../../ui/pages/page-frames.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import { formatDayRange, formatListedDay } from '../../values/days.ts';
import { formatCentsAsYuan } from '../../values/money.ts';
import { joinParts } from '../common/join-parts.ts';
import { BookingsNoticeStrip } from '../common/notice-strip.tsx';
import { exportEventsSpreadsheet } from '../frame/export-workbook.ts';
import { AmountTiles } from './amounts.tsx';
import { ExpenseEditorState, type MoneyScope } from './expense-editor-state.ts';
import { ExpenseFormCard } from './expense-form-card.tsx';
import type { EventMoney, Expense, LedgerMoney, MoneySums, MonthMoney } from './ledger-money.ts';
import css from './money-page.module.css';

/** Of most expenses, with the gap below, in rem. */
const expenseHeight = 5.25;

/**
 * The keys are the values that Statistics compares the chosen scope with, so a new scope needs an
 * entry here and a branch there. A Map keeps the order in which its entries are written.
 */
const scopes: ReadonlyMap<MoneyScope, string> = new Map([
  ['all', '全部'],
  ['event', '按漫展'],
  ['month', '按月'],
]);

/** The user's own book of income and expenses. */
export function BookingMoneyPage() {
  const app = useAppScope();
  const state = useFollowingState(() => new ExpenseEditorState(app));
  const form = useRef<HTMLDivElement>(null);
  const money = state.reply.value;
  // The ref is set only while a reply is shown, as the form's div stands in that branch together
  // with the buttons that lead here. In a window 800 pixels high, a form whose top is at 1500 is
  // scrolled to smoothly, while one at 1700 lies beyond 1600 and is jumped to.
  const showForm = () => {
    // Rows that are drawn on a long way would move it on.
    const isFar = form.current!.getBoundingClientRect().top > 2 * innerHeight;
    form.current!.scrollIntoView({ block: 'start', behavior: isFar ? 'instant' : 'smooth' });
  };
  // Serves both buttons. With an expense the form is opened for that one; without one it is opened
  // anew only if it was editing, so a half typed new expense survives a tap on the add button. The
  // scroll waits until the form has been opened.
  const open = async (expense?: Expense) => {
    // What was begun for a new one is gone on with.
    if (expense || state.form.editedId.value !== undefined) await state.form.open(expense);
    showForm();
  };
  return (
    <MiniAppPageBody testId="bk-money" onRefresh={() => state.load()}>
      <PageTitleRow
        title="收支"
        trailing={
          <ActionPillButton
            label="导出 Excel"
            compact
            testId="bk-money-xlsx"
            onTap={() => void exportEventsSpreadsheet(app, state.closed)}
          />
        }
      />
      <BookingsNoticeStrip />
      <NoticeBanner message="仅供自己记账，Tavlo 不参与收付款。" />
      {money ? (
        <>
          <Statistics state={state} money={money} />
          <Expenses
            state={state}
            expenses={money.expenses}
            onAdd={() => void open()}
            onEdit={(expense) => void open(expense)}
          />
          <div ref={form} class={css.form}>
            <ExpenseFormCard state={state} events={money.eventOptions} />
          </div>
        </>
      ) : (
        <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
      )}
    </MiniAppPageBody>
  );
}

/**
 * The total, the events and the months come in the same reply, so another scope merely picks
 * another part of what is already here.
 */
function Statistics({ state, money }: { state: ExpenseEditorState; money: LedgerMoney }) {
  const shown = state.moneyScope.value;
  return (
    <>
      <SectionHeading title="统计" />
      <ChoiceChipGroup
        keyPrefix="bk-scope"
        label="统计范围"
        options={scopes}
        value={shown}
        onSelect={(scope) => state.setMoneyScope(scope)}
      />
      <div class={css.sums}>
        {shown === 'all' && <AmountTiles amounts={money.total} />}
        {shown === 'all' && <NoticeBanner message="结余 = 已收 − 支出。取消的单子只算已经收到的钱。" />}
        {shown === 'event' && <SumRows rows={money.events} describe={describeEventSum} />}
        {shown === 'month' && <SumRows rows={money.months} describe={describeMonthSum} />}
      </div>
    </>
  );
}

/**
 * The text above a row differs by kind, while the amounts below are drawn alike. The time is
 * handed in so that a describing function needs no clock of its own.
 */
interface SumRowsProps<Row> {
  readonly rows: readonly Row[];
  readonly describe: (row: Row, now: number) => { readonly title: string; readonly note: string };
}

/**
 * Each row is passed whole to the tiles, which works because events and months both carry the
 * sums. The key is the position: a section that kept state of its own would hand it to another row
 * once a reload changes the order.
 */
function SumRows<Row extends MoneySums>({ rows, describe }: SumRowsProps<Row>) {
  const { clock } = useAppScope().deps;
  if (rows.length === 0) return <p class={css.none}>还没有可以统计的记录。</p>;
  return rows.map((row, index) => {
    const { title, note } = describe(row, clock.now());
    return (
      <section key={index}>
        <h3 class={css.rowTitle}>
          {title} <span class={css.rowNote}>{note}</span>
        </h3>
        <AmountTiles amounts={row} />
      </section>
    );
  });
}

/**
 * An archived event keeps its days and gets the mark behind them, so its sums can still be told
 * from those of a current one.
 */
function describeEventSum({ title, startDate, endDate, isArchived }: EventMoney, now: number) {
  return { title, note: `${formatDayRange(startDate, endDate, now)}${isArchived ? ' · 已归档' : ''}` };
}

/**
 * Takes no time, as a month reads the same on whatever day it is looked at.
 */
const describeMonthSum = ({ month, orderCount, expenseCount }: MonthMoney) => ({
  title: monthLabel(month),
  note: `${orderCount} 单 · ${expenseCount} 笔支出`,
});

/**
 * "2026-05" gives 2026 and 5, since Number drops the leading zero. A text with fewer than seven
 * characters, such as "2026-5" or an empty one, counts as undated, because the month is cut out by
 * its position.
 */
function monthLabel(month: string): string {
  if (month === 'none' || month.length < 7) return '未定日期';
  return `${Number(month.slice(0, 4))} 年 ${Number(month.slice(5, 7))} 月`;
}

interface ExpensesProps {
  readonly state: ExpenseEditorState;
  readonly expenses: readonly Expense[];
  readonly onAdd: () => void;
  readonly onEdit: (expense: Expense) => void;
}

function Expenses({ state, expenses, onAdd, onEdit }: ExpensesProps) {
  const { clock } = useAppScope().deps;
  const busy = state.busy.value;
  // The expense is the one whose button was tapped, so a reload while the dialog is open cannot
  // turn the answer to another row. An answer other than yes leaves the list as it is.
  const confirmAndDeleteExpense = async (expense: Expense) => {
    const isMeant = await showConfirmDialog({
      message: '删除这笔支出？',
      confirmLabel: '删除',
      danger: true,
      confirmTestId: 'bk-expense-delete-ok',
    });
    if (isMeant) await state.deleteExpense(expense);
  };
  return (
    <>
      <div class={css.expensesTop}>
        <SectionHeading title="支出" />
        {/* The form stands below them all. */}
        {expenses.length > 2 && <ActionPillButton label="记一笔" compact onTap={onAdd} />}
      </div>
      {expenses.length === 0 && <p class={css.none}>还没有支出记录。</p>}
      <RowBlocks rows={expenses} rowHeight={expenseHeight}>
        {(expense) => (
          <div key={expense.id} class={css.expense}>
            <CardBox testId={`bk-expense-${expense.id}`}>
              <div class={css.expenseRow}>
                <div class={css.expenseText}>
                  <h3 class={css.amount}>
                    {expense.categoryLabel} ¥{formatCentsAsYuan(expense.amount)}
                  </h3>
                  <p class={css.detail}>{describeExpense(expense, clock.now())}</p>
                </div>
                <ActionPillButton
                  label="编辑"
                  compact
                  testId={`bk-expense-edit-${expense.id}`}
                  onTap={() => onEdit(expense)}
                />
                <ActionPillButton
                  label="删除"
                  danger
                  compact
                  testId={`bk-expense-delete-${expense.id}`}
                  onTap={busy ? undefined : () => void confirmAndDeleteExpense(expense)}
                />
              </div>
            </CardBox>
          </div>
        )}
      </RowBlocks>
    </>
  );
}

/**
 * An empty event title counts as no event too, which is why the test is for a falsy value and not
 * just for a missing one.
 */
const describeExpense = ({ date, eventTitle, note }: Expense, now: number) =>
  joinParts(formatListedDay(date, now), eventTitle || '不挂漫展', note);
