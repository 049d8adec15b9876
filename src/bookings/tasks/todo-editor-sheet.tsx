import { useEffect } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { pickDayKey } from '../../state/pick-day.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { useMissing, useScreenState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { pickClockTime } from '../../ui/inputs/date-time-pickers.tsx';
import { DropDownField, FieldGroup, FieldPair, PickerField } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { layers } from '../../ui/layers/layer-stack.ts';
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { dayKeyYmd, formatMonthDayWeekday } from '../../values/days.ts';
import { CalendarApi } from '../calendar/calendar-api.ts';
import { joinParts } from '../common/join-parts.ts';
import { describeClient, type ListedOrder } from '../common/listed-order.ts';
import type { ListedTodo } from '../common/listed-todo.ts';
import type { LedgerScope } from '../frame/ledger-page-state.ts';
import { TasksApi } from './tasks-api.ts';
import css from './todo-editor-sheet.module.css';
import { TodoEditorState } from './todo-editor-state.ts';

/**
 * Opens the editor of a to-do, or of a new one that is due on `initialDay`; true when something was saved
 * or deleted.
 */
export async function openTodoEditorSheet(
  app: LedgerScope,
  todo?: ListedTodo,
  initialDay = '',
): Promise<boolean> {
  const create = () =>
    new TodoEditorState({
      tasks: new TasksApi(app.api),
      calendar: new CalendarApi(app.api),
      todo,
      initialDay,
      today: dayKeyYmd(app.deps.clock.now()),
      recover: handleMiniAppApiError(app),
    });
  const saved = await showStyledBottomSheet<boolean>(
    (close) => <TodoEditorSheet create={create} close={close} />,
    { testId: 'bk-todo-sheet' },
  );
  // Compared with true, so that a sheet closed without an answer would count as nothing saved,
  // like the false of the cancel button.
  return saved === true;
}

interface TodoEditorSheetProps {
  readonly create: () => TodoEditorState;
  readonly close: (saved: boolean) => void;
}

function TodoEditorSheet({ create, close }: TodoEditorSheetProps) {
  const { deps } = useAppScope();
  const state = useScreenState(create);
  const titleId = useLayerTitleId();
  const isNew = state.todoId === undefined;
  // Only now, so that the sheet opens without waiting for the orders.
  useEffect(() => void state.loadBookingChoices(), [state]);
  // Can be called again and again: a load that brought nothing leaves no mark and is tried anew,
  // while after a successful one `loadBookingChoices` returns at once.
  useMissing(() => void state.loadBookingChoices());

  // An empty result changes nothing, so leaving the picker keeps the day; removing it goes through
  // `onClear`.
  const pickDueDay = async () => {
    const day = await pickDayKey(deps.clock, state.typed.value.dueDay);
    if (day) state.change('dueDay', day);
  };
  const pickTime = async () => {
    // 18:00 is only where the picker starts when no time is set. It isn't stored until a time is
    // picked, and a time of 09:05 opens at 09:05.
    const time = await pickClockTime(state.typed.value.dueTime || '18:00');
    if (time) state.change('dueTime', time);
  };
  const save = async () => {
    // On false the sheet has to stay, since it holds both the typed words and the reason why they
    // were not saved.
    if (await state.save()) close(true);
  };
  // Needs a to-do with an id, which `state.delete` takes for granted; the button is therefore
  // drawn only when `isNew` is false.
  const remove = async () => {
    const isMeant = await showConfirmDialog({
      message: '删除这条待办？',
      confirmLabel: '删除',
      danger: true,
      confirmTestId: 'bk-todo-delete-ok',
    });
    if (isMeant && (await state.delete())) close(true);
  };
  // Read once per drawing, so that the fields, the delete button, the cancel button and the save
  // button all follow the same value.
  const busy = state.busy.value;
  const typed = state.typed.value;
  return (
    <>
      <h2 class={css.title} id={titleId}>
        {isNew ? '新建待办' : '编辑待办'}
      </h2>
      {/* While saving nothing can be typed: it would be lost when the sheet closes. */}
      <div inert={busy}>
        <FieldGroup label="标题">
          <AppTextInput
            value={typed.title}
            hint="例如：买胶带、给小白发精修"
            maxLength={120}
            faulty={state.isFaulty('title')}
            testId="bk-todo-title"
            onInput={(text) => state.change('title', text)}
          />
        </FieldGroup>
        <FieldPair>
          <FieldGroup label="截止日期">
            <PickerField
              value={formatMonthDayWeekday(typed.dueDay)}
              placeholder="不设截止"
              icon={icons.calendar}
              faulty={state.isFaulty('dueDay')}
              testId="bk-todo-date"
              onTap={() => void pickDueDay()}
              onClear={() => state.change('dueDay', '')}
            />
          </FieldGroup>
          <FieldGroup label="时间（非必选）">
            <PickerField
              value={typed.dueTime}
              placeholder="不设时间"
              icon={icons.clock}
              testId="bk-todo-time"
              onTap={() => void pickTime()}
              onClear={() => state.change('dueTime', '')}
            />
          </FieldGroup>
        </FieldPair>
        <FieldGroup label="关联单子（可选）">
          <DropDownField
            options={bookingChoices(state.bookingOptions.value, typed.orderId ?? undefined)}
            value={typed.orderId ?? undefined}
            testId="bk-todo-booking"
            onSelect={(id) => state.change('orderId', id)}
          />
        </FieldGroup>
        <FieldGroup label="备注">
          <AppTextInput
            value={typed.note ?? ''}
            lines={3}
            maxLength={1000}
            testId="bk-todo-note"
            onInput={(text) => state.change('note', text)}
          />
        </FieldGroup>
      </div>
      <div class={css.error}>
        <InlineMessageBox message={state.errorText.value} testId="bk-todo-error" />
      </div>
      <ChipWrap>
        {!isNew && (
          <ActionPillButton
            label="删除"
            danger
            compact
            testId="bk-todo-delete"
            onTap={busy ? undefined : () => void remove()}
          />
        )}
        <ActionPillButton
          label="取消"
          compact
          testId="bk-todo-cancel"
          // A save under way can't be cancelled: going back asks whether to leave.
          onTap={() => (busy ? void layers.back() : close(false))}
        />
        <ActionPillButton
          label="保存"
          primary
          compact
          busy={busy}
          testId="bk-todo-save"
          onTap={() => void save()}
        />
      </ChipWrap>
      <div class={css.notice}>
        <NoticeBanner message="待办只是给自己的提醒，会出现在“我的任务”和日历里。" />
      </div>
    </>
  );
}

/** The orders to link. A linked one that is not among them has an entry too, so that it can be unlinked. */
function bookingChoices(bookings: readonly ListedOrder[], linked: number | undefined) {
  // Each label is the day and then the client; '未定日期' fills in where formatting the date gives an
  // empty text.
  const options: [number | undefined, string][] = bookings.map((booking) => [
    booking.id,
    joinParts(formatMonthDayWeekday(booking.date) || '未定日期', describeClient(booking)),
  ]);
  // Happens before the orders have come, or when the linked one lies outside the loaded days. With
  // 7 linked and 1 and 2 loaded, the entries are '不关联', 7, 1, 2; without this one the field would
  // have no entry for its value.
  if (linked !== undefined && !options.some(([id]) => id === linked))
    options.unshift([linked, '已关联的单子']);
  // `undefined` is the value for no link, which is why the caller turns a null `orderId` into it.
  // When it is chosen, the state sends null if a link was known before, and leaves the link out if
  // the to-do never told of one.
  return [[undefined, '不关联'] as const, ...options];
}
