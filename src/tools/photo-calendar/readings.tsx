import type { ComponentChildren } from 'preact';
import { CardBox } from '../../ui/pages/cards.tsx';
import css from './readings.module.css';

/** A card with its title. */
export const CalendarCard = ({ title, children }: { title: string; children: ComponentChildren }) => (
  <CardBox>
    <h2 class={css.title}>{title}</h2>
    {children}
  </CardBox>
);

interface ReadingProps {
  readonly label: string;
  readonly value: string;
  /** Small text right behind the value. */
  readonly addition?: string;
  readonly note?: string;
  readonly testId: string;
}

/** One value with its name. The card around it sets the size of its text. */
export const Reading = ({ label, value, addition, note, testId }: ReadingProps) => (
  <div class={css.reading}>
    <span class={css.label}>{label}</span>
    <b class={css.value} data-testid={testId}>
      {value}
      {addition && <small class={css.addition}>{addition}</small>}
    </b>
    {note && <span class={css.note}>{note}</span>}
  </div>
);

/** Values beside a drawing, two in a row. */
export const ReadingPairs = ({ children }: { children: ComponentChildren }) => (
  <div class={css.pairs}>{children}</div>
);

interface WindowRowProps {
  /** The colour of the dot before the title. */
  readonly colour: 'golden' | 'blue' | 'night' | 'core';
  readonly title: string;
  readonly note?: string;
  readonly range?: string;
  readonly testId?: string;
}

/** One row with the start and the end of a period. */
export const CalendarWindowRow = ({ colour, title, note, range, testId }: WindowRowProps) => (
  <div class={css.row} data-testid={testId}>
    <span class={`${css.dot} ${css[colour]}`} />
    <span class={css.name}>
      {title}
      {note && <span class={css.note}>{note}</span>}
    </span>
    {range && <b class={css.range}>{range}</b>}
  </div>
);
