/*
 * Shows one colour as a square, with its code as a button that copies it. The hex text is made
 * once and serves as background, label, visible text and copied text, so these cannot differ.
 * Whether the caller gives `onSelect` decides if the square is a button or a plain box.
 */
import { hexColorText, type Rgb } from '../../images/pixels/rgb.ts';
import type { Clipboard } from '../../platform/dependencies.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { copyTextWithSnack } from '../../ui/layers/messages.tsx';
import css from './colour-swatch.module.css';

interface ColourSwatchProps {
  readonly colour: Rgb;
  readonly clipboard: Clipboard;
  /**
   * Adds the selected class in both forms of the square; the on state exists only for the button,
   * where a missing value counts as off.
   */
  readonly isSelected?: boolean;
  /** Without `onSelect` the colour can only be copied. */
  readonly onSelect?: () => void;
  readonly testId?: string;
}

/** A colour over its code; a tap on the code copies it. */
export function ColourSwatch({ colour, clipboard, isSelected, onSelect, testId }: ColourSwatchProps) {
  const code = hexColorText(colour);
  const look = { class: `${css.square} ${isSelected ? css.selected : ''}`, style: { background: code } };
  return (
    <div class={css.swatch} data-testid={testId}>
      {onSelect ? (
        <Pressable {...look} label={`以 ${code} 配色`} isOn={isSelected ?? false} onTap={onSelect}>
          {null}
        </Pressable>
      ) : (
        <div {...look} />
      )}
      <Pressable
        class={css.code!}
        label={`复制 ${code}`}
        onTap={() => void copyTextWithSnack(clipboard, code, `已复制 ${code}`)}
      >
        {code}
      </Pressable>
    </div>
  );
}
