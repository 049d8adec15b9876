import type { CSSProperties } from 'preact';
import { isCornerMark, verticalColumnsOf } from './cover-texts.ts';
import css from './vertical-title-text.module.css';

interface VerticalTitleTextProps {
  readonly text: string;
  readonly style: CSSProperties;
}

/** A text set from top to bottom, in up to three columns from right to left. A longer one is cut off. */
export function VerticalTitleText({ text, style }: VerticalTitleTextProps) {
  return (
    <div style={style}>
      <p class="for-readers">{text}</p>
      <div class={css.columns} aria-hidden="true">
        {verticalColumnsOf(text).map((column, index) => (
          <span key={index} class={css.column}>
            {column.map((character, place) => (
              <span key={place} class={isCornerMark(character) ? css.mark : css.character}>
                {character}
              </span>
            ))}
          </span>
        ))}
      </div>
    </div>
  );
}
