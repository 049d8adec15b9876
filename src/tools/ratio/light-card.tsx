/*
 * Draws the inputs for one light: whether it is the base, how its brightness is given, its
 * distance and its deletion. It keeps nothing itself. Each control reports to RatioState with the
 * light's `index`, and what is shown comes back through `light` and the state's signals, so
 * `index` has to be the position by which the state knows this light.
 */
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup, type Options } from '../../ui/inputs/choices.tsx';
import { DropDownField, FieldGroup } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import css from './light-card.module.css';
import { powerSteps, type RatioLight } from './light-ratio.ts';
import type { RatioState, TypedLight } from './ratio-state.ts';

/**
 * The chosen value also decides which field stands below: the power menu or the EV text.
 */
const modes: Options<RatioLight['mode']> = [
  ['power', '功率档'],
  ['ev', '相对 EV'],
];

/**
 * The values are divisors, so a larger number means less light: 8 is shown as `1/8`. Only full
 * power gets an explanation in its label.
 */
const powers: Options<number> = powerSteps.map((step) => [step, step === 1 ? '1/1（全光）' : `1/${step}`]);

interface LightCardProps {
  readonly state: RatioState;
  /**
   * Carries EV and distance as typed text, so unfinished input such as a lone minus can stay in
   * its field.
   */
  readonly light: TypedLight;
  /**
   * Counts from 0, while the name on screen counts from 1.
   */
  readonly index: number;
  /** The common `name` of the radio buttons that choose the base light. */
  readonly baseName: string;
}

/**
 * The power and EV fields take turns in one place. Their different keys make Preact build a new
 * field when the mode changes instead of reusing the old one, while the distance field keeps its
 * own.
 */
export function LightCard({ state, light, index, baseName }: LightCardProps) {
  // Goes into the labels for screen readers too, because the controls of several lights would
  // otherwise sound alike. Index 0 gives 灯 1.
  const name = `灯 ${index + 1}`;
  return (
    <section class={css.light} aria-label={name} data-testid={`st-light-${index}`}>
      <div class={css.header}>
        <h3 class={css.name}>{name}</h3>
        <label class={css.base} data-testid={`st-base-${index}`}>
          <input
            type="radio"
            name={baseName}
            class={css.mark}
            checked={state.baseIndex.value === index}
            aria-label={`${name} 作基准`}
            onChange={() => state.chooseBase(index)}
          />
          基准
        </label>
        {state.canDelete.value && (
          <span class={css.delete}>
            <TextLinkButton label="删除" onTap={() => state.deleteLight(index)} />
          </span>
        )}
      </div>
      <ChoiceChipGroup
        options={modes}
        value={light.mode}
        label={`${name} 的亮度按`}
        keyPrefix={`st-mode-${index}`}
        onSelect={(mode) => state.chooseMode(index, mode)}
      />
      <div class={css.fields}>
        {light.mode === 'power' ? (
          <FieldGroup key="power" label="功率">
            <DropDownField
              options={powers}
              value={light.power}
              testId={`st-power-${index}`}
              onSelect={(power) => state.choosePower(index, power)}
            />
          </FieldGroup>
        ) : (
          <FieldGroup key="ev" label="相对全光 EV">
            <AppTextInput
              value={light.evText}
              keyboard="signed"
              testId={`st-ev-${index}`}
              onInput={(text) => state.typeEv(index, text)}
            />
          </FieldGroup>
        )}
        <FieldGroup key="distance" label="到主体距离（米）">
          <AppTextInput
            value={light.distanceText}
            keyboard="decimal"
            testId={`st-distance-${index}`}
            onInput={(text) => state.typeDistance(index, text)}
          />
        </FieldGroup>
      </div>
    </section>
  );
}
