/*
 * Draws one button for each step and reads the current step and `canGoTo` from the state's
 * signals, so the buttons follow both.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import type { AssistantStep, PublishAssistantState } from './publish-assistant-state.ts';
import css from './step-chips.module.css';

const steps: readonly (readonly [AssistantStep, string])[] = [
  [1, '选图'],
  [2, '修图'],
  [3, '文案'],
];

export function StepChips({ state }: { state: PublishAssistantState }) {
  return (
    <nav class={css.steps} aria-label="步骤">
      {steps.map(([step, label]) => {
        const isCurrent = state.step.value === step;
        // A step that can't be entered gets no tap handler at all. The current one gets a handler
        // that does nothing.
        return (
          <Pressable
            key={step}
            class={`${css.step} ${isCurrent ? css.current : ''}`}
            isOn={isCurrent}
            testId={`pa-step-${step}`}
            onTap={isCurrent || state.canGoTo(step) ? () => !isCurrent && state.goToStep(step) : undefined}
          >
            <span class={css.number}>{step}</span>
            {label}
          </Pressable>
        );
      })}
    </nav>
  );
}
