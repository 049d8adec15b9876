/*
 * Lays out the temperature tool: the card for the light, the card with the gels and the result.
 * All three get the same state object from the caller and do not talk to each other: an input
 * calls a method of the state, and the cards that read the changed signals draw again.
 */
import { hexColorText } from '../../images/pixels/rgb.ts';
import { ChoiceChipGroup, type Options } from '../../ui/inputs/choices.tsx';
import { FieldGroup } from '../../ui/inputs/form-rows.tsx';
import { Slider } from '../../ui/inputs/slider.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { ToolCard, ToolCards } from '../tool-card.tsx';
import { coolest, warmest } from './gels.ts';
import { GelsCard } from './gels-card.tsx';
import { kelvinToRgb } from './light-colour.ts';
import { TemperatureResult } from './temperature-result.tsx';
import type { TemperatureState } from './temperature-state.ts';
import css from './temperature-tool.module.css';

/**
 * Both ends of the range and all presets lie on a step: 2700 is 1500 plus 24 steps.
 */
const sliderStep = 50;

/**
 * Kelvin and chip text. setKelvin does not check its value, so a preset has to lie within the
 * range.
 */
const presets: Options<number> = [
  [2700, '家用暖光 2700K'],
  [3200, '钨丝灯 3200K'],
  [4300, '荧光 / 白光 4300K'],
  [5600, '日光 / 闪光 5600K'],
  [6500, '阴天 6500K'],
];

/**
 * Computed once, when the module loads. The first and last temperatures are the ends of the
 * slider, so they have to change together with warmest and coolest.
 */
const stripColours = [1500, 3000, 4500, 6000, 7500, 9000, 12_000].map((kelvin) =>
  hexColorText(kelvinToRgb(kelvin)),
);
const strip = { background: `linear-gradient(to right, ${stripColours.join(', ')})` };

export function TemperatureTool({ state }: { state: TemperatureState }) {
  return (
    <ToolCards>
      <SourceCard state={state} />
      <GelsCard state={state} />
      <TemperatureResult state={state} />
    </ToolCards>
  );
}

/**
 * The text fields get the signals themselves, the slider a value limited to its range. A half
 * typed "56" counts as 56 K, so the notice shows until the number is complete.
 */
function SourceCard({ state }: { state: TemperatureState }) {
  // Neither limited nor rounded: 178.6 typed as mired gives 5599.1, which equals no preset,
  // although 5600 K is shown as 178.6.
  const kelvin = state.kelvin.value;
  return (
    <ToolCard title="光源色温">
      <div class={css.fields}>
        <FieldGroup label="色温（K）">
          <AppTextInput
            value={state.kelvinText}
            keyboard="whole"
            testId="st-kelvin"
            onInput={(text) => state.typeKelvin(text)}
          />
        </FieldGroup>
        <span class={css.swap}>
          <PathIcon commands={icons.swap} size={18} />
        </span>
        <FieldGroup label="Mired">
          <AppTextInput
            value={state.miredText}
            keyboard="decimal"
            testId="st-mired"
            onInput={(text) => state.typeMired(text)}
          />
        </FieldGroup>
      </div>
      <div class={css.range}>
        <div class={css.strip} style={strip} />
        <Slider
          label="色温"
          valueText={`${Math.round(state.sliderKelvin.value)}K`}
          min={warmest}
          max={coolest}
          step={sliderStep}
          value={state.sliderKelvin.value}
          testId="st-range"
          onInput={(kelvin) => state.setKelvin(kelvin)}
        />
      </div>
      <ChoiceChipGroup
        options={presets}
        value={kelvin}
        label="常见光源"
        keyPrefix="st-preset"
        onSelect={(preset) => state.setKelvin(preset)}
      />
      {!state.isInRange.value && <NoticeBanner message="色温请填 1500–12000K（Mired 约 83–667）。" />}
    </ToolCard>
  );
}
