import { useEffect, useRef } from 'preact/hooks';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { formatMonthDayWeekday } from '../../state/days.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { bookingClientLabel } from '../calendar/calendar-entries.ts';
import css from './auto-schedule.module.css';
import type { AutoScheduleState } from './auto-schedule-state.ts';

interface PreviewSectionProps {
  readonly state: AutoScheduleState;
  readonly onApply: () => void;
}

/** What the service found: an arrangement to confirm, or the guests for whom there is none. */
export function PreviewSection({ state, onApply }: PreviewSectionProps) {
  const preview = state.preview.value;
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (preview) box.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  }, [preview]);
  if (!preview) return null;
  return (
    <div ref={box} class={css.result}>
      {preview.ok_assign === true ? (
        <Arrangement state={state} preview={preview} onApply={onApply} />
      ) : (
        <Conflicts state={state} preview={preview} />
      )}
    </div>
  );
}

function Arrangement({ state, preview, onApply }: PreviewSectionProps & { preview: JsonObject }) {
  const running = state.running.value;
  return (
    <>
      <section class={css.preview} data-testid="as-preview">
        <h3 class={css.stepTitle}>3. 预览（{formatMonthDayWeekday(textOrEmpty(preview.date))}）</h3>
        <ul>
          {asJsonMapList(preview.assignment).map((item) => {
            const id = textOrEmpty(item.booking_id);
            return (
              <li key={id} class={css.line} data-testid={`as-line-${id}`}>
                <span class={css.lineTime}>
                  {textOrEmpty(item.start_time)}–{textOrEmpty(item.end_time)}
                </span>
                <span class={css.lineName}>{bookingClientLabel(item)}</span>
              </li>
            );
          })}
        </ul>
        {preview.only_one === true && <p class={css.only}>只有这一种安排。</p>}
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

function Conflicts({ state, preview }: { state: AutoScheduleState; preview: JsonObject }) {
  const [placeable, total] = [preview.placeable, preview.total].map((count) => jsonIntOrNull(count) ?? 0);
  return (
    <div class={css.conflicts} data-testid="as-conflicts">
      <NoticeBanner
        message={`找不到互不冲突的安排：最多能排下 ${placeable} / ${total} 位。下面这些客人排不进去，请给他们多勾几个时段，或加坑位。`}
      />
      {asJsonMapList(preview.conflicts).map((conflict) => {
        const id = textOrEmpty(conflict.booking_id);
        return (
          <div key={id} class={css.conflict} data-testid={`as-conflict-${id}`}>
            <strong>{bookingClientLabel(conflict)}</strong>
            <p>{conflictText(state, conflict)}</p>
          </div>
        );
      })}
    </div>
  );
}

function conflictText(state: AutoScheduleState, conflict: JsonObject): string {
  if (conflict.reason === 'no_choice') return '没有勾任何时段';
  const slots = state.plan.slots.value;
  const list = (value: unknown) => (Array.isArray(value) ? value : []);
  const wanted = list(conflict.slots).map((index) => slots[jsonIntOrNull(index) ?? -1]?.start ?? '?');
  const rivals = list(conflict.rivals).map((id) => state.clientNameForBooking(id));
  return `想要 ${wanted.join('、')}，和 ${rivals.join('、')} 抢同一批时段`;
}
