/*
 * Shows four picker fields that share two values, one day and one time. A tap opens a picker with
 * the current value, and the awaited answer goes back into the signal. Rendering reads both
 * signals, so a choice made in one field appears in its partner too.
 */
import { signal } from '@preact/signals';
import { pickClockTime, showDayPicker } from '../inputs/date-time-pickers.tsx';
import { FieldGroup, FieldPair, PickerField } from '../inputs/form-rows.tsx';
import { icons } from '../look/icons.tsx';

export const title = 'Date and time pickers';

const day = signal('2026-05-20');
const time = signal('14:30');
/**
 * Fixed, so that the pickers get the same today whatever the date is.
 */
const today = '2026-05-12';

export default function Pickers() {
  const chooseDay = async (firstDay?: string) => {
    // A picker that resolves to `undefined` leaves the day as it was.
    day.value = (await showDayPicker(day.value, { today, firstDay })) ?? day.value;
  };
  const chooseTime = async (isEnd: boolean) => {
    time.value = (await pickClockTime(time.value, { isEnd })) ?? time.value;
  };
  // One set of props for both day fields; they differ in `firstDay`, which the first leaves out.
  const days = { value: day.value, placeholder: '选择日期', icon: icons.calendar };
  const times = { value: time.value, placeholder: '--:--', icon: icons.clock };
  return (
    <FieldPair>
      <FieldGroup label="日期">
        <PickerField {...days} onTap={() => void chooseDay()} testId="day" />
      </FieldGroup>
      <FieldGroup label="结束日期">
        <PickerField {...days} onTap={() => void chooseDay('2026-05-08')} testId="end-day" />
      </FieldGroup>
      <FieldGroup label="开始">
        <PickerField {...times} onTap={() => void chooseTime(false)} testId="time" />
      </FieldGroup>
      <FieldGroup label="结束">
        <PickerField {...times} onTap={() => void chooseTime(true)} testId="end-time" />
      </FieldGroup>
    </FieldPair>
  );
}
