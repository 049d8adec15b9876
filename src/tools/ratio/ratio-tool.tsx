/*
 * Lays out the input for the lights and the ambient light, with the result below. It holds no data
 * of its own: taps and typing call methods of the RatioState, whose signals then render the
 * affected parts again.
 */
import { useId } from 'preact/hooks';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { FieldGroup } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { ToolCard, ToolCards } from '../tool-card.tsx';
import { LightCard } from './light-card.tsx';
import { RatioResultCard } from './ratio-result-card.tsx';
import type { RatioState } from './ratio-state.ts';
import css from './ratio-tool.module.css';

export function RatioTool({ state }: { state: RatioState }) {
  // One id for the whole tool, handed alike to each card, and different from that of another
  // instance on the page.
  const baseName = useId();
  // The cards are keyed by id, so a card stays with its light when an earlier one is deleted. The
  // index is passed as well, because the methods of the state find a light by its place. The
  // ambient field gets the signal itself and not its value, so this component doesn't subscribe to
  // each keystroke there.
  return (
    <ToolCards>
      <ToolCard title="灯">
        {state.lights.value.map((light, index) => (
          <LightCard key={light.id} state={state} light={light} index={index} baseName={baseName} />
        ))}
        {state.canAdd.value && (
          <div>
            <ActionPillButton label="加一盏灯" compact testId="st-light-add" onTap={() => state.addLight()} />
          </div>
        )}
      </ToolCard>
      <ToolCard>
        <div class={css.ambient}>
          <FieldGroup label="环境光 EV（相对基准灯，0 = 一样亮，−2 = 暗 2 档；留空不计）">
            <AppTextInput
              value={state.ambientText}
              keyboard="signed"
              testId="st-ambient"
              onInput={(text) => state.typeAmbient(text)}
            />
          </FieldGroup>
        </div>
      </ToolCard>
      <RatioResultCard state={state} />
    </ToolCards>
  );
}
