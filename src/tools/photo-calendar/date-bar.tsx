/*
 * Draws the card with a button for the place and a row for stepping, picking or resetting the day.
 * It reads signals of `PhotoCalendarState` and keeps nothing itself. Taps on the day controls go
 * to `showDate` or `shiftDay`, which set the date at once and then load; the choice of a place is
 * left to the caller.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { showDayPicker } from '../../ui/inputs/date-time-pickers.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { calendarDateText, placeTitle } from './calendar-texts.ts';
import css from './date-bar.module.css';
import type { PhotoCalendarState } from './photo-calendar-state.ts';

/** Shows the place and the day; a tap on one lets the user choose another. */
export function DateBar({ state, onPickPlace }: { state: PhotoCalendarState; onPickPlace: () => void }) {
  // `day` is the loaded day and `date` the wanted one, so after a step the label changes at once
  // while the title still comes from the former day.
  const day = state.day.value;
  const date = state.date.value;
  const today = state.today.value;
  const pickDate = async () => {
    // `isShown` is read after the wait, as the screen may have gone while the picker was open. An
    // empty result leaves the date alone.
    const picked = await showDayPicker(date, { today });
    if (picked && state.isShown) await state.showDate(picked);
  };
  return (
    <CardBox>
      <Pressable class={css.place!} testId="cal-place" onTap={onPickPlace}>
        <PathIcon commands={icons.pin} size={20} />
        <span class={css.placeName} data-testid="cal-place-name">
          {day ? placeTitle(day) : '选择城市或地点'}
        </span>
        <span class={css.change}>换地点</span>
      </Pressable>
      <div class={css.days}>
        <Step
          icon={icons.chevronLeft}
          label="前一天"
          testId="cal-prev"
          onTap={() => void state.shiftDay(-1)}
        />
        <Pressable class={css.date!} testId="cal-date" onTap={() => void pickDate()}>
          <span class={css.dateText} data-testid="cal-date-label">
            {calendarDateText(date, today)}
          </span>
        </Pressable>
        <Step
          icon={icons.chevronRight}
          label="后一天"
          testId="cal-next"
          onTap={() => void state.shiftDay(1)}
        />
        <Pressable
          class={`${css.today} ${date === today ? '' : css.isAway}`}
          testId="cal-today"
          onTap={() => void state.showDate(today)}
        >
          今天
        </Pressable>
      </div>
    </CardBox>
  );
}

interface StepProps {
  readonly icon: IconCommands;
  readonly label: string;
  readonly testId: string;
  readonly onTap: () => void;
}

/**
 * `icon` is drawn as the child and the rest goes on to `Pressable`. The content has no words, so
 * `label` is the only text that names the button.
 */
const Step = ({ icon, ...press }: StepProps) => (
  <Pressable {...press} class={css.step!}>
    <PathIcon commands={icon} size={22} />
  </Pressable>
);
