/*
 * Draws the part of the order form for its event, day and times, with the sun card between them.
 * Each field reads its value from the shared form and writes it back with `form.change`. The day
 * and time pickers are awaited first, and closing one without a choice writes nothing. The
 * duration chips go through `state.chooseDuration` instead.
 */
import { useAppScope } from '../../app-scope.ts';
import { pickDay } from '../../state/pick-day.ts';
import { SunSummaryCard } from '../../tools/photo-calendar/sun-summary-card.tsx';
import { ChoicePill } from '../../ui/inputs/choices.tsx';
import { pickClockTime } from '../../ui/inputs/date-time-pickers.tsx';
import { DropDownField, FieldGroup, FieldPair, PickerField } from '../../ui/inputs/form-rows.tsx';
import { icons } from '../../ui/look/icons.tsx';
import type { BookingEditorState } from './booking-editor-state.ts';
import { BookingFormSection } from './form-section.tsx';
import { eventChoices } from './order-choices.ts';
import css from './time-section.module.css';

export function TimeSection({ state }: { state: BookingEditorState }) {
  // `eventChoices` gets the present time anew at each drawing, from the app's clock.
  const { clock } = useAppScope().deps;
  const { form } = state;
  const eventId = form.fields.event_id.value;
  // The duration chips are shortcuts, not a stored choice, so none is ever drawn as selected; a
  // tap hands its minutes to the state.
  return (
    <BookingFormSection title="时间">
      <FieldGroup label="漫展">
        <DropDownField
          options={eventChoices(state.options.value, state.order.value, eventId, clock.now())}
          value={eventId}
          onSelect={(id) => form.change('event_id', id)}
          testId={`bk-order-event-${eventId ?? 'null'}`}
        />
      </FieldGroup>
      <DateField state={state} />
      <SunCard state={state} />
      <FieldPair>
        <TimeField state={state} field="start_time" label="开始" testId="bk-order-start" />
        <TimeField state={state} field="end_time" label="结束" testId="bk-order-end" />
      </FieldPair>
      <FieldGroup label="时长快选">
        <div class={css.durations}>
          {state.options.value.quickDurations.map((minutes) => (
            <ChoicePill
              key={minutes}
              label={`${minutes} 分钟`}
              selected={false}
              onTap={() => state.chooseDuration(minutes)}
              testId={`bk-quick-${minutes}`}
            />
          ))}
        </div>
      </FieldGroup>
    </BookingFormSection>
  );
}

function DateField({ state: { form } }: { state: BookingEditorState }) {
  const { deps } = useAppScope();
  const date = form.fields.date.value;
  // A dismissed picker gives no day and leaves the date alone. Emptying the date is a separate
  // action of the field below.
  const pick = async () => {
    const day = await pickDay(deps.clock, date);
    if (day) form.change('date', day);
  };
  return (
    <FieldGroup label="日期" highlighted={form.missing.value.has('date')}>
      <PickerField
        value={date}
        placeholder="选择日期"
        icon={icons.calendar}
        onTap={() => void pick()}
        onClear={() => form.change('date', '')}
        testId="bk-order-date"
      />
    </FieldGroup>
  );
}

/** The sun times at the place of the shoot; empty until its city and day are known. */
function SunCard({ state }: { state: BookingEditorState }) {
  // An unknown city is passed on as an empty `where`, without a `city_name` key.
  const city = state.city.value;
  const date = state.form.fields.date.value;
  return (
    <SunSummaryCard
      where={city ? { city_name: city } : {}}
      date={date}
      class={css.sun}
      testId="bk-order-sun"
    />
  );
}

/**
 * The field names are the keys under which the form keeps and changes the times, so one component
 * serves both start and end.
 */
interface TimeFieldProps {
  readonly state: BookingEditorState;
  readonly field: 'start_time' | 'end_time';
  readonly label: string;
  readonly testId: string;
}

function TimeField({ state, field, label, testId }: TimeFieldProps) {
  const { form } = state;
  const time = form.fields[field].value;
  const pick = async () => {
    // An empty field opens the picker at the start time: with a start of 14:00 and no end, picking
    // the end begins at 14:00. The start is read at the tap, so it is the latest one.
    const chosen = await pickClockTime(time || form.all.value.start_time);
    if (chosen) form.change(field, chosen);
  };
  // Two separate marks: `missing` highlights the labelled group, `isFaulty` marks the picker field
  // itself.
  return (
    <FieldGroup label={label} highlighted={form.missing.value.has(field)}>
      <PickerField
        value={time}
        placeholder="--:--"
        icon={icons.clock}
        onTap={() => void pick()}
        onClear={() => form.change(field, '')}
        faulty={state.isFaulty(field)}
        testId={testId}
      />
    </FieldGroup>
  );
}
