/*
 * Draws two independent rows over the shared `AutoScheduleState`: one picks a saved template to
 * apply or delete, the other names the current slots and saves them. The first needs at least one
 * template, the second at least one slot in the plan. The component holds no state of its own:
 * taps go to methods of the state, and the signals read here bring the outcome back.
 */
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { DropDownField } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import css from './auto-schedule.module.css';
import type { AutoScheduleState } from './auto-schedule-state.ts';

/** Saves slots under a name, and uses them for any event. */
export function SlotTemplates({ state }: { state: AutoScheduleState }) {
  const templates = state.templates.value;
  const busy = state.busy.value;
  // The first template adds the upper row and the last one deleted removes it, which shifts the
  // controls below; the hook gets the count for that.
  useChangeUnderFinger(templates.length);
  // Pairs of id and text: a template named A with three slots reads `A（3 档）`.
  const choices = templates.map(({ id, name, slots }) => [id, `${name}（${slots.length} 档）`] as const);
  return (
    <>
      {templates.length > 0 && (
        <div class={css.template}>
          <div class={css.grow}>
            <DropDownField
              options={[[undefined, '选择模板'], ...choices]}
              value={state.selectedTemplateId.value}
              label="选择模板"
              testId="as-template"
              onSelect={(id) => state.selectTemplate(id)}
            />
          </div>
          <ActionPillButton
            label="套用"
            compact
            testId="as-template-use"
            onTap={() => void state.applyTemplate()}
          />
          <ActionPillButton
            label="删除模板"
            compact
            danger
            testId="as-template-delete"
            onTap={busy ? undefined : () => void state.deleteTemplate()}
          />
        </div>
      )}
      {state.plan.slots.value.length > 0 && (
        <div class={css.template}>
          <div class={css.grow}>
            <AppTextInput
              value={state.templateName}
              hint="模板名，例如：漫展 20 分钟一档"
              label="模板名"
              maxLength={80}
              faulty={state.isFaulty(state.templateName)}
              testId="as-template-name"
            />
          </div>
          <ActionPillButton
            label="存为模板"
            compact
            testId="as-template-save"
            onTap={busy ? undefined : () => void state.saveTemplate()}
          />
        </div>
      )}
    </>
  );
}
