import { lookPageOf } from '../look-pages.ts';
import type { CardPageProps } from './card-page-props.ts';
import css from './frame.module.css';

/** One page of a card, in the card's look. */
export function ThemedCardPage(props: CardPageProps) {
  const Page = lookPageOf(props.card);
  return (
    <section class={css.page} data-testid={`card-page-${props.number}`}>
      <Page {...props} />
    </section>
  );
}
