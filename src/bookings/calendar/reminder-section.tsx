/*
 * Shows the kept reminder settings as a drop-down for deliveries and a switch for shoots. Both
 * show the current choice and hand a change to `reminders`, without a copy of their own.
 */
import { DropDownField } from '../../ui/inputs/form-rows.tsx';
import { ToggleSwitch } from '../../ui/inputs/switches.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import type { CalendarReminders } from './calendar-reminders.ts';
import css from './drawer-sections.module.css';

/** When the service reminds of deliveries and shoots. */
export function ReminderSection({ reminders }: { reminders: CalendarReminders }) {
  // Nothing is drawn while the settings are unknown, which can happen again after a change whose
  // reply was lost.
  if (!reminders.settings.value) return null;
  const { deliverDaysBefore, shootReminder } = reminders.choice.value;
  // The first and last choices bound the shown value, so the list must be ascending and not empty.
  // With choices up to 7, a kept 10 shows as 7, and the kept value stays until the user picks.
  const days = reminders.dayChoices.value;
  // Names the switch for screen readers and is also the visible text, which is hidden from them so
  // that it is not read twice.
  const shootText = `拍摄前一天 ${reminders.shootHour.value} 提醒`;
  return (
    <section class={css.section} data-testid="cal-reminders">
      <h3 class={css.title}>提醒</h3>
      <div class={css.line}>
        <span>交片截止前</span>
        <div class={css.days}>
          <DropDownField
            options={days.map((count) => [count, count === 0 ? '当天' : `${count} 天`])}
            value={Math.min(Math.max(deliverDaysBefore, days[0]!), days.at(-1)!)}
            label="交片截止前几天提醒"
            testId="cal-remind-days"
            onSelect={(count) => void reminders.remindBeforeDelivery(count)}
          />
        </div>
        <span>提醒</span>
      </div>
      <div class={css.line}>
        <ToggleSwitch
          value={shootReminder}
          label={shootText}
          testId="cal-remind-shoot"
          onChange={(isOn) => void reminders.remindBeforeShoot(isOn)}
        />
        <span aria-hidden="true">{shootText}</span>
      </div>
      <NoticeBanner message="提醒发到站内通知（右上角铃铛的“提醒”）。同一场漫展同一天截止的会合并成一条。" />
    </section>
  );
}
