import css from './journal-pieces.module.css';

export const JournalBinderHoles = () => (
  <div class={css.holes}>
    {Array.from({ length: 18 }, (_, hole) => (
      <i key={hole} />
    ))}
  </div>
);

/** A strip of paper tape, as if it held what lies under it. */
export const WashiTape = ({ width }: { width: number }) => (
  <div class={css.tape} style={{ width: `${width}px` }} />
);

/** The leather of a notebook's back; fills the space it is given. */
export const JournalSpine = () => <div class={css.spine} />;
