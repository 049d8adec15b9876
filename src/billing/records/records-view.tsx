/*
 * Draws the billing records: the range picker, the choice of kinds, a load failure if there is
 * one, the rows and a button for older records. One BillingRecordsState holds the data; the parts
 * read its signals, and taps call its methods, which change those signals and so draw the page
 * anew. The rows come from the state's filtered records, while the failure and the older-records
 * button belong to the list of the shown kind.
 */
import type { ComponentChildren } from 'preact';
import { useEffect, useMemo, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ActionPillButton, Pressable, TextButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceGroup } from '../../ui/inputs/choices.tsx';
import { MenuItem, showMenuRoute } from '../../ui/layers/menus.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import type { JsonObject } from '../../values/json.ts';
import { BillingSectionTitle } from '../billing-pieces.tsx';
import type { BillingScreenState } from '../billing-screen-state.ts';
import type { BillingOverview } from '../overview.ts';
import type { RecordKind, RecordLabels } from './describe-record.ts';
import { BillingRecordRow } from './record-row.tsx';
import { BillingRecordsState, recordKinds } from './records-state.ts';
import css from './records-view.module.css';

/**
 * The Record type makes the compiler demand a text for a newly added RecordKind.
 */
const emptyTexts: Readonly<Record<RecordKind, string>> = {
  orders: '暂无订单',
  ledger: '暂无积分流水',
  tasks: '暂无 AI 消费',
};

/** In rem. */
const rowHeight = 6.4;

interface RecordsViewProps {
  readonly screen: BillingScreenState;
  readonly overview: BillingOverview;
}

/** What was bought, and where every credit went. */
export function BillingRecordsView({ screen, overview: { labels } }: RecordsViewProps) {
  const { billing, refreshed } = screen;
  const { deps, handleApiErrorWithRecovery } = useAppScope();
  // The callback becomes the recovery of the lists of all three kinds, with /billing as the place
  // to return to.
  const state = useLoadedState(
    () =>
      new BillingRecordsState(billing.api, deps.clock, (error) =>
        handleApiErrorWithRecovery(error, { returnTo: '/billing' }),
      ),
  );
  // The list loads again when an order has ended or the user pulls at the page.
  useEffect(() => billing.payments.ended.listen(() => void state.load()), [billing, state]);
  // load() takes the list that is shown when the signal fires, so an event refreshes the current
  // kind and leaves the other lists as they are. The effect returns what listen gives back, which
  // Preact runs as cleanup.
  useEffect(() => refreshed.listen(() => void state.load()), [refreshed, state]);
  const kind = state.kind.value;
  const list = state.list.value;
  return (
    <>
      <div class={css.head}>
        <BillingSectionTitle text="交易记录" />
        <BillingRangePicker days={state.rangeDays.value} onChoose={(days) => state.setRange(days)} />
      </div>
      <ChoiceGroup
        options={recordKinds}
        value={kind}
        onSelect={(chosen) => state.selectKind(chosen)}
        keyPrefix="billing-records"
        label="交易记录"
        leadsOn
        class={css.kinds}
        choiceClass={css.kind}
      />
      {list.loadError.value && (
        <LoadErrorView message={list.loadError.value} onRetry={() => void state.retry()} />
      )}
      <Rows key={kind} state={state} labels={labels} />
      {list.hasMore.value && (
        <TextButton
          label="查看更早记录"
          busy={list.loading.value !== ''}
          testId="billing-records-more"
          onTap={() => void state.loadMore()}
        />
      )}
    </>
  );
}

/**
 * The order of the checks matters: no first page yet, then a kind without records, then records
 * that all lie outside the range.
 */
function Rows({ state, labels }: { state: BillingRecordsState; labels: RecordLabels }) {
  const kind = state.kind.value;
  const list = state.list.value;
  const rows = state.shown.value;
  // Kept elements carry the kind and labels they were made with, so a change of either needs a new
  // drawer with an empty cache.
  const draw = useMemo(() => rowDrawer(kind, labels), [kind, labels]);
  // A failure is already shown above the rows by the parent, so nothing is drawn here a second
  // time.
  if (!rows) return list.loadError.value ? null : <LoadErrorView />;
  // Asks the unfiltered list. With 20 records that are all 120 days old and a range of 90, rows is
  // empty but the list has 20, so the user is offered the whole range instead of being told there
  // is nothing.
  if (list.items.value?.length === 0) return <p class={css.empty}>{emptyTexts[kind]}</p>;
  if (rows.length === 0) {
    return (
      <div class={css.empty}>
        所选时间内没有记录
        <ActionPillButton label="查看全部" compact onTap={() => state.setRange(0)} />
      </div>
    );
  }
  return (
    <RowBlocks rows={rows} rowHeight={rowHeight}>
      {draw}
    </RowBlocks>
  );
}

/**
 * Keeps the elements of drawn rows: when more records arrive, thousands of rows need not be rendered again.
 */
function rowDrawer(kind: RecordKind, labels: RecordLabels) {
  // The key is the record object itself, not its id: a reload that brings new objects gets new
  // elements, and entries of dropped records can be collected.
  const drawn = new WeakMap<JsonObject, ComponentChildren>();
  return (record: JsonObject) => {
    const row = drawn.get(record) ?? (
      <BillingRecordRow key={String(record.id)} record={record} kind={kind} labels={labels} />
    );
    // Handing back the identical element lets Preact skip that row when the list is drawn again.
    drawn.set(record, row);
    return row;
  };
}

/**
 * The keys are days as setRange takes them, with 0 for no limit. The button finds its text here
 * too, so a range without an entry would leave it blank.
 */
const ranges = new Map([
  [90, '最近 3 个月'],
  [365, '最近一年'],
  [0, '全部'],
]);

function BillingRangePicker({ days, onChoose }: { days: number; onChoose: (days: number) => void }) {
  const place = useRef<HTMLDivElement>(null);
  const open = async () => {
    const chosen = await showMenuRoute<number>(
      place.current!,
      (close) =>
        [...ranges].map(([value, label]) => (
          <MenuItem key={value} label={label} testId={`billing-range-${value}`} onTap={() => close(value)} />
        )),
      { label: '时间范围' },
    );
    // Compared with undefined because 0 is a real choice; a plain truth check would ignore the
    // whole range.
    if (chosen !== undefined) onChoose(chosen);
  };
  return (
    <div ref={place} class={css.range}>
      <Pressable class={css.rangeButton!} testId="billing-range" onTap={() => void open()}>
        {ranges.get(days)}
        <PathIcon commands={icons.chevronDown} size={14} strokeWidth={2} />
      </Pressable>
    </div>
  );
}
