import { textOrEmpty } from '../../net/json.ts';
import { RoundCheckBox } from '../../ui/switches.tsx';
import { bookingClientLabel } from '../calendar/calendar-entries.ts';
import css from './auto-schedule.module.css';
import type { GuestChoice } from './guest-choice.ts';
import type { SlotPlan } from './slot-plan.ts';

/** Who takes part, and which slots suit. A tap redraws one guest alone. */
export function GuestsStep({ plan }: { plan: SlotPlan }) {
  const guests = plan.guests.value;
  if (guests.length === 0) return <p class={css.none}>这一天还没有单子。</p>;
  return (
    <>
      {guests.map((guest) => (
        <GuestBox key={guest.key} plan={plan} guest={guest} />
      ))}
    </>
  );
}

function GuestBox({ plan, guest }: { plan: SlotPlan; guest: GuestChoice }) {
  const isIncluded = guest.included.value;
  const label = bookingClientLabel(guest.order);
  const start = textOrEmpty(guest.order.start_time);
  return (
    <div class={`${css.guest} ${isIncluded ? '' : css.left}`} data-testid={`as-guest-${guest.key}`}>
      <div class={css.guestRow}>
        <RoundCheckBox
          checked={isIncluded}
          label={label}
          testId={`as-include-${guest.key}`}
          onChange={(included) => plan.include(guest, included)}
        />
        <span class={css.guestName}>{label}</span>
        {start && <span class={css.now}>现在 {start}</span>}
      </div>
      {isIncluded && plan.slots.value.length > 0 && <SlotChips plan={plan} guest={guest} />}
    </div>
  );
}

function SlotChips({ plan, guest }: { plan: SlotPlan; guest: GuestChoice }) {
  const slots = plan.slots.value;
  const picks = new Set(guest.picks.value);
  return (
    <div class={css.chips}>
      {slots.map((slot, index) => (
        <button
          key={index}
          type="button"
          class={css.chip}
          aria-pressed={picks.has(index)}
          data-testid={`as-pick-${guest.key}-${index}`}
          onClick={() => plan.toggleSlot(guest, index)}
        >
          {slot.start}
        </button>
      ))}
      <button
        type="button"
        class={css.all}
        data-testid={`as-pick-all-${guest.key}`}
        onClick={() => plan.toggleAllSlots(guest)}
      >
        {picks.size === slots.length ? '全不选' : '全选'}
      </button>
    </div>
  );
}
