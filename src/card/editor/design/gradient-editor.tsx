/*
 * Edits the background gradient by its colours and its direction. Each edit builds a complete
 * gradient from the present one and passes it to the shared state, which shows it at once and
 * saves it. Tapping a colour opens a palette sheet whose result replaces the colour at that place,
 * and a long press removes it. The limits on the number of colours are kept by offering or
 * withholding these actions, not by checking the result.
 */
import { useEffect, useRef } from 'preact/hooks';
import { ActionPillButton, Pressable } from '../../../ui/inputs/buttons.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { parseHexColor } from '../../../ui/look/colours.ts';
import { followLongPress } from '../../../ui/touch/long-press.ts';
import { showAppBottomSheet } from '../sheets/editor-sheet.tsx';
import css from './looks-editor.module.css';
import type { LooksSectionProps } from './looks-editor.tsx';

/**
 * Each entry is also the key, label and test id of its button, so a colour may stand here only
 * once.
 */
const palette =
  '#FFFFFF #F1F0F4 #FCE4EC #EEE8FA #E3F2FD #FD8BA8 #7DD0F0 #7349D8 #24212A #FF76B8 #AEE4FF #7C96FF #FFCDE1 #690DAD #DB78B0 #2CA9E1 #EC79A4 #196AC3 #D874FF #FFCE72 #C98EFF #8B5A91 #F28290 #514F8B #9ADDC0 #9F99D1 #DBAAD7 #AA8BD8 #FFAA45 #44235F #F6B6A8'.split(
    ' ',
  );

/**
 * Degrees as CSS counts them: 0 points up, and they grow clockwise. They cover each multiple of 45
 * that `readGradient` can return, so a saved angle has exactly one matching button.
 */
const directions = [
  [0, '↑', '向上'],
  [45, '↗', '向右上'],
  [90, '→', '向右'],
  [135, '↘', '向右下'],
  [180, '↓', '向下'],
  [225, '↙', '向左下'],
  [270, '←', '向左'],
  [315, '↖', '向左上'],
] as const;

/**
 * These bound what the buttons offer. A saved gradient outside them is still shown: with one
 * colour nothing can be removed, and with four nothing can be added.
 */
const fewest = 2;
const most = 3;

/** Colours can come from a style that somebody shared: they are parsed, and never used as CSS directly. */
const colourOf = (text: string) => parseHexColor(text) ?? '#FFFFFF';

/** Two or three colours, and the direction of the gradient. */
export function GradientEditor({ state }: LooksSectionProps) {
  const gradient = state.gradient.value;
  const { angle, colours } = gradient;
  const setColours = (next: readonly string[]) => state.saveGradient({ angle, colours: next });
  const pick = async (place: number) => {
    const chosen = await showAppBottomSheet<string>((close) => <ColorPaletteSheet onChoose={close} />);
    // A sheet closed without a choice changes nothing. Colours are replaced by position rather
    // than by value, because the same colour may occur twice.
    if (chosen) setColours(colours.map((colour, at) => (at === place ? chosen : colour)));
  };
  // A CSS gradient is written with at least two stops, so a single colour is doubled. `colours[0]`
  // exists because `readGradient` falls back to two colours when there are none. The strip runs
  // from left to right whatever the angle, in the same order as the colours below it.
  const shown = colours.length < 2 ? [colours[0]!, colours[0]!] : colours;
  return (
    <>
      <div
        class={css.strip}
        style={{ background: `linear-gradient(90deg, ${shown.map(colourOf).join(', ')})` }}
        data-testid="gradient-strip"
      />
      <div class={css.stops}>
        {colours.map((colour, place) => (
          <Stop
            key={place}
            colour={colour}
            place={place}
            onTap={() => void pick(place)}
            onRemove={
              colours.length > fewest ? () => setColours(colours.filter((_, at) => at !== place)) : undefined
            }
          />
        ))}
        {colours.length < most && (
          <span class={css.addStop}>
            <ActionPillButton
              label="＋ 颜色"
              compact
              testId="gradient-add"
              onTap={() => setColours([...colours, '#FFFFFF'])}
            />
          </span>
        )}
      </div>
      <div class={css.directions}>
        {directions.map(([degrees, arrow, name]) => (
          <Pressable
            key={degrees}
            class={css.direction!}
            isOn={degrees === angle}
            label={name}
            testId={`gradient-dir-${degrees}`}
            onTap={() => state.saveGradient({ angle: degrees, colours })}
          >
            {arrow}
          </Pressable>
        ))}
      </div>
      <p class={css.hint}>点颜色换色，长按删除（至少两个颜色）</p>
    </>
  );
}

interface StopProps {
  readonly colour: string;
  readonly place: number;
  readonly onTap: () => void;
  /**
   * Left out when no colour may be removed; a long press then does nothing.
   */
  readonly onRemove?: () => void;
}

function Stop({ colour, place, onTap, onRemove }: StopProps) {
  const box = useRef<HTMLSpanElement>(null);
  // The long-press listener is attached once, but `onRemove` is a new function on each render,
  // made for the colours of that moment. The ref leads the listener to the latest one. Calling the
  // first one instead would filter an outdated list and bring back old colours.
  const remove = useRef(onRemove);
  remove.current = onRemove;
  // The value returned by `followLongPress` serves as the effect's cleanup. Stops are keyed by
  // place, so after removing the first of three it is the last element that goes away, while the
  // others stay mounted with new colours.
  useEffect(() => followLongPress(box.current!, () => remove.current?.()), []);
  return (
    <span ref={box} class={css.stopPlace}>
      <Pressable
        class={css.stop!}
        style={{ background: colourOf(colour) }}
        label={`颜色 ${place + 1}`}
        testId={`gradient-stop-${place}`}
        onTap={onTap}
      >
        {null}
      </Pressable>
    </span>
  );
}

/**
 * These colours come from the constant above, so they go into the style without `colourOf`.
 */
function ColorPaletteSheet({ onChoose }: { onChoose: (colour: string) => void }) {
  return (
    <>
      <SheetHeader title="选择颜色" />
      <div class={css.palette}>
        {palette.map((colour) => (
          <Pressable
            key={colour}
            class={css.colour!}
            style={{ background: colour }}
            label={colour}
            testId={`color-${colour}`}
            onTap={() => onChoose(colour)}
          >
            {null}
          </Pressable>
        ))}
      </div>
    </>
  );
}
