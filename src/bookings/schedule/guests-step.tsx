import { useComputed } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { RoundCheckBox } from '../../ui/inputs/switches.tsx';
import { useLateValue } from '../common/late-content.ts';
import { describeClient } from '../common/listed-order.ts';
import css from './auto-schedule.module.css';
import type { ClockSlot } from './clock-slots.ts';
import type { GuestChoice } from './guest-choice.ts';
import type { SlotPlan } from './slot-plan.ts';

/** How many guests a tall phone shows. */
const firstScreen = 4;

interface GuestsStepProps {
  readonly plan: SlotPlan;
  readonly guests: readonly GuestChoice[];
}

/** Who takes part, and which slots suit. A tap redraws one guest alone. */
export function GuestsStep({ plan, guests }: GuestsStepProps) {
  const list = useRef<HTMLDivElement>(null);
  // Guesses the height of boxes out of sight, with about four slots to a line. It is set on each box: an
  // inherited value would make the browser restyle every slot. After a tap that adds a slot it is set later,
  // not to delay that.
  useLayoutEffect(() => {
    const guess = () => {
      const height = `auto ${98 + plan.slotCount.peek() * 11}px`;
      for (const box of list.current?.children ?? [])
        (box as HTMLElement).style.containIntrinsicHeight = height;
    };
    guess();
    return plan.slotCount.subscribe(() => void setTimeout(guess, 200));
  }, [plan, guests]);
  if (guests.length === 0) return <p class={css.none}>这一天还没有单子。</p>;
  return (
    <div ref={list}>
      {guests.map((guest, place) => (
        <GuestBox key={guest.key} plan={plan} guest={guest} beginsNear={place < firstScreen} />
      ))}
    </div>
  );
}

interface GuestProps {
  readonly plan: SlotPlan;
  /** A box always has the same guest: the guest's key is its key. */
  readonly guest: GuestChoice;
}

function GuestBox({ plan, guest, beginsNear }: GuestProps & { beginsNear: boolean }) {
  const box = useRef<HTMLDivElement>(null);
  const choice = useComputed(() => ({ slots: plan.slots.value, picks: guest.picks.value }));
  const shown = useLateValue(box, choice, beginsNear);
  const isIncluded = guest.included.value;
  const label = describeClient(guest.order);
  const { startTime } = guest.order;
  return (
    <div ref={box} class={`${css.guest} ${isIncluded ? '' : css.left}`} data-testid={`as-guest-${guest.key}`}>
      <div class={css.guestRow}>
        <RoundCheckBox
          checked={isIncluded}
          label={label}
          testId={`as-include-${guest.key}`}
          onChange={(included) => plan.include(guest, included)}
        />
        <span class={css.guestName}>{label}</span>
        {startTime && <span class={css.now}>现在 {startTime}</span>}
      </div>
      {isIncluded && shown && shown.slots.length > 0 && <SlotChips plan={plan} guest={guest} {...shown} />}
    </div>
  );
}

interface SlotChipsProps extends GuestProps {
  readonly slots: readonly ClockSlot[];
  readonly picks: readonly number[];
}

function SlotChips({ plan, guest, slots, picks }: SlotChipsProps) {
  const picked = new Set(picks);
  return (
    <div class={css.chips}>
      {slots.map((slot, index) => (
        <button
          key={index}
          type="button"
          class={css.chip}
          aria-pressed={picked.has(index)}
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
        {picks.length === slots.length ? '全不选' : '全选'}
      </button>
    </div>
  );
}
