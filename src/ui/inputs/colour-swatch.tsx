import { Pressable } from './buttons.tsx';
import css from './colour-swatch.module.css';

interface ColourSwatchProps {
  /** A CSS colour. Without one the swatch shows all colours, and opens a choice of them. */
  readonly colour?: string;
  readonly label: string;
  readonly isSelected: boolean;
  readonly isLarge?: boolean;
  readonly onTap: () => void;
  readonly testId?: string;
}

/** A colour to choose, as a circle. The chosen one lies in a ring. */
export function ColourSwatch({ colour, label, isSelected, isLarge, onTap, testId }: ColourSwatchProps) {
  return (
    <Pressable class={css.swatch!} label={label} isOn={isSelected} testId={testId} onTap={onTap}>
      <span
        class={`${css.colour} ${colour ? '' : css.all} ${isLarge ? css.large : ''}`}
        style={colour ? { background: colour } : {}}
      />
    </Pressable>
  );
}
