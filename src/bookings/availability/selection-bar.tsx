/*
 * Shows the form that gives the picked days a state, a city and a note. Buttons and chips change
 * the selection through its methods, while the two text inputs are handed its signals directly.
 * The fields are inert as long as the selection is busy, but the error and the apply button stand
 * outside them. Applying is left to the selection, which reads the form from its own signals.
 */
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import type { AvailabilityPageState } from './availability-page-state.ts';
import { dayStates } from './day-states.ts';
import css from './selection-bar.module.css';

/** The last one deletes the marks. */
const choices = [...dayStates, [0, { label: '清除', colour: '#24212a' }] as const];

/** The form for the mark of the picked days. */
export function SelectionBar({ state }: { state: AvailabilityPageState }) {
  const { selection } = state;
  // 0 is the choice that clears. It takes the text inputs off the page, but their text lives in
  // the signals of the selection, so it is there again when another state is chosen.
  const chosen = selection.state.value;
  // Read while rendering, so that a new value of `known` redraws the bar with its cities and
  // limits.
  const { cities, limits } = state.known.value;
  return (
    <div class={css.bar} data-testid="av-bar">
      <div class={css.top}>
        <p class={css.count}>已选 {selection.days.value.size} 天</p>
        <ActionPillButton
          label="取消选择"
          compact
          testId="av-clear"
          onTap={() => selection.clearSelection()}
        />
      </div>
      {/* While days get their mark nothing can be typed: it would seem to be part of it. */}
      <div class={css.fields} inert={selection.busy.value}>
        {/* biome-ignore lint/a11y/useSemanticElements: the chips take their colours from the states. */}
        <div class={css.states} role="group" aria-label="状态">
          {choices.map(([value, { label, colour }]) => (
            <button
              key={value}
              type="button"
              class={`${css.state} ${value === 0 ? css.none : ''}`}
              style={{ '--state': colour }}
              aria-pressed={value === chosen}
              data-testid={`av-state-${value}`}
              onClick={() => selection.pickState(value)}
            >
              {label}
            </button>
          ))}
        </div>
        {chosen !== 0 && (
          <>
            <AppTextInput
              value={selection.city}
              hint="城市（选填）"
              label="城市"
              maxLength={limits.city}
              testId="av-city"
            />
            <Cities cities={cities} onPick={(city) => selection.pickCity(city)} />
            <AppTextInput
              value={selection.note}
              hint="备注，如：上午可约（20 字内）"
              label="备注"
              maxLength={limits.note}
              testId="av-note"
            />
          </>
        )}
      </div>
      <InlineMessageBox message={selection.errorText.value} testId="av-error" />
      <ActionPillButton
        label="应用到所选日期"
        primary
        fillWidth
        busy={selection.busy.value}
        testId="av-apply"
        onTap={() => void selection.applyToSelection()}
      />
    </div>
  );
}

/**
 * A tap hands over the whole name, which replaces what the city field held instead of being added
 * to it. The names serve as keys, so the list must not hold one twice.
 */
function Cities({ cities, onPick }: { cities: readonly string[]; onPick: (city: string) => void }) {
  // Without cities there is no wrapper either, so no empty row stands between the inputs.
  if (cities.length === 0) return null;
  return (
    <ChipWrap>
      {cities.map((city) => (
        <button
          key={city}
          type="button"
          class={css.cityChip}
          data-testid={`av-city-${city}`}
          onClick={() => onPick(city)}
        >
          {city}
        </button>
      ))}
    </ChipWrap>
  );
}
