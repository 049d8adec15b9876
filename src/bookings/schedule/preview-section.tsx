/*
 * Draws the service's answer to a preview request and offers what can be done next.
 * `PreviewSection` reads `state.preview`, and the answer's `isComplete` picks the branch: times to
 * confirm, or guests who could not be placed. From the first branch, control goes back through
 * `state.runPreview(true)` for another arrangement, or through the parent's `onApply` for writing
 * this one. The second has no buttons: its texts look up slots and client names in the same state.
 */
import { useEffect, useRef } from 'preact/hooks';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { formatMonthDayWeekday } from '../../values/days.ts';
import { describeClient, hoursOf } from '../common/listed-order.ts';
import css from './auto-schedule.module.css';
import type { AutoScheduleState } from './auto-schedule-state.ts';
import type { Conflict, SchedulePreview } from './schedule-records.ts';

interface PreviewSectionProps {
  readonly state: AutoScheduleState;
  readonly onApply: () => void;
}

/** What the service found: an arrangement to confirm, or the guests for whom there is none. */
export function PreviewSection({ state, onApply }: PreviewSectionProps) {
  const preview = state.preview.value;
  const box = useRef<HTMLDivElement>(null);
  // Effects run after the render, so the box is in the page by then. Each new preview object
  // scrolls again; 'nearest' moves nothing when the box is already in view.
  useEffect(() => {
    if (preview) box.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  }, [preview]);
  // This return must stay below the hooks: they have to run in the same order on each render, with
  // or without a preview.
  if (!preview) return null;
  return (
    <div ref={box} class={css.result}>
      {preview.isComplete ? (
        <Arrangement state={state} preview={preview} onApply={onApply} />
      ) : (
        <Conflicts state={state} preview={preview} />
      )}
    </div>
  );
}

function Arrangement({ state, preview, onApply }: PreviewSectionProps & { preview: SchedulePreview }) {
  // Names the action under way. Its own button shows as busy, but both lose their handler, so an
  // arrangement cannot be applied while another is being looked for.
  const running = state.running.value;
  return (
    <>
      <section class={css.preview} data-testid="as-preview">
        <h3 class={css.stepTitle}>3. 预览（{formatMonthDayWeekday(preview.date)}）</h3>
        <ul>
          {preview.appointments.map((guest) => (
            <li key={guest.id} class={css.line} data-testid={`as-line-${guest.id}`}>
              <span class={css.lineTime}>{hoursOf(guest)}</span>
              <span class={css.lineName}>{describeClient(guest)}</span>
            </li>
          ))}
        </ul>
        {preview.isOnlyOne && <p class={css.only}>只有这一种安排。</p>}
      </section>
      <div class={css.run}>
        <ChipWrap>
          <ActionPillButton
            label="换一种"
            compact
            testId="as-another"
            busy={running === 'preview'}
            onTap={running ? undefined : () => void state.runPreview(true)}
          />
          <ActionPillButton
            label="确认写入"
            primary
            compact
            testId="as-apply"
            busy={running === 'apply'}
            onTap={running ? undefined : onApply}
          />
        </ChipWrap>
      </div>
    </>
  );
}

function Conflicts({ state, preview }: { state: AutoScheduleState; preview: SchedulePreview }) {
  const { placeable, total, conflicts } = preview;
  return (
    <div class={css.conflicts} data-testid="as-conflicts">
      <NoticeBanner
        message={`找不到互不冲突的安排：最多能排下 ${placeable} / ${total} 位。下面这些客人排不进去，请给他们多勾几个时段，或加坑位。`}
      />
      {conflicts.map((conflict) => (
        <div key={conflict.id} class={css.conflict} data-testid={`as-conflict-${conflict.id}`}>
          <strong>{describeClient(conflict)}</strong>
          <p>{conflictText(state, conflict)}</p>
        </div>
      ))}
    </div>
  );
}

/**
 * The service names slots by index, and the times come from the plan as it is now. An index
 * without a slot shows as '?': with slots at 10:00 and 10:20, the places 0 and 2 give "10:00、?". A
 * place that could not be read is -1 and ends the same way.
 */
function conflictText(state: AutoScheduleState, { hasChosen, slots, rivals }: Conflict): string {
  if (!hasChosen) return '没有勾任何时段';
  const wanted = slots.map((place) => state.plan.slots.value[place]?.start ?? '?');
  const names = rivals.map((id) => state.clientNameForBooking(id));
  return `想要 ${wanted.join('、')}，和 ${names.join('、')} 抢同一批时段`;
}
