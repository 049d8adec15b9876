/*
 * Draws the choice of what the texts emphasise: the name of the matching preset, a chip for each
 * preset and, once opened, a row of levels for each aspect. The components keep no state of their
 * own. A tap calls the `FocusChoice`, its signals change, and because they are read while drawing,
 * the section is drawn again. Labels come from the config, the selection from the signals.
 */
import { ChoiceChipGroup, SegmentedChoice } from '../../../ui/inputs/choices.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { asJsonMapList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../../values/json.ts';
import type { FocusChoice } from './focus-choice.ts';
import { readFocusLevels } from './focus-levels.ts';
import css from './focus-section.module.css';

/**
 * The position is the level: 0 is '不提', 1 is '带过' and 2 is '重点'. An unreadable level is read as 1,
 * so it shows as '带过'.
 */
const levelNames = ['不提', '带过', '重点'];

/** Chooses what the AI emphasises: by a preset, or aspect by aspect. */
export function FocusSection({ focus, config }: { focus: FocusChoice; config: JsonObject }) {
  const isOpen = focus.isOpen.value;
  const presets = asJsonMapList(config.presets);
  // The chips report just a code, so the levels are looked up in the same config that the chips
  // were made from.
  const choose = (code: string) =>
    focus.choose(readFocusLevels(presets.find((preset) => textOrEmpty(preset.code) === code)?.focus));
  return (
    <section class={css.focus} data-testid="pc-focus">
      <button
        type="button"
        class={css.head}
        aria-expanded={isOpen}
        data-testid="pc-focus-toggle"
        onClick={() => focus.toggle()}
      >
        <span class={css.title}>
          侧重：<b>{textOrEmpty(focus.preset.value?.label) || '自定义'}</b>
          {'  细调每一项'}
        </span>
        <span class={`${css.arrow} ${isOpen ? css.turned : ''}`}>
          <PathIcon commands={icons.chevronDown} size={16} strokeWidth={2} />
        </span>
      </button>
      <ChoiceChipGroup
        options={presets.map(({ code, label }) => [textOrEmpty(code), textOrEmpty(label)] as const)}
        value={focus.presetCode.value}
        label="侧重"
        keyPrefix="pc-focus-preset"
        onSelect={choose}
      />
      {isOpen && <FocusRows focus={focus} config={config} />}
    </section>
  );
}

function FocusRows({ focus, config }: { focus: FocusChoice; config: JsonObject }) {
  // Keyed by the level as an integer, to match the positions in `levelNames`.
  const names = new Map(
    asJsonMapList(config.levels).map(({ value, label }) => [jsonIntOrNull(value), textOrEmpty(label)]),
  );
  // The built-in names decide which levels exist, the config just renames them. If it has a label
  // for 2 alone, levels 0 and 1 keep their built-in names; a level 3 in the config gets no
  // segment.
  const levels = levelNames.map((name, level) => [level, names.get(level) ?? name] as const);
  return (
    <div class={css.rows} data-testid="pc-focus-rows">
      {asJsonMapList(config.aspects).map((aspect) => {
        const [code, label] = [textOrEmpty(aspect.code), textOrEmpty(aspect.label)];
        return (
          <div key={code} class={css.row}>
            <span class={css.aspect}>{label}</span>
            <SegmentedChoice
              options={levels}
              value={focus.levels.value[code]}
              label={label}
              look="compact"
              keyPrefix={`pc-focus-${code}`}
              onSelect={(level) => focus.setLevel(code, level)}
            />
          </div>
        );
      })}
    </div>
  );
}
