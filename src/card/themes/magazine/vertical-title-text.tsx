import type { CSSProperties } from 'preact';
import { charactersOf } from '../../../ui/inputs/characters.ts';
import css from './vertical-title-text.module.css';

const perColumn = 15;

interface VerticalTitleTextProps {
  readonly text: string;
  readonly style: CSSProperties;
}

/** A text set from top to bottom, in three columns that follow each other to the left. What is longer ends there. */
export function VerticalTitleText({ text, style }: VerticalTitleTextProps) {
  const characters = charactersOf(text);
  const columns = [0, 1, 2].map((column) =>
    characters.slice(column * perColumn, (column + 1) * perColumn).join('\n'),
  );
  return (
    <div style={style}>
      <p class="for-readers">{text}</p>
      <div class={css.columns} aria-hidden="true">
        {columns.map((column, index) => column !== '' && <span key={index}>{column}</span>)}
      </div>
    </div>
  );
}
