import type { ComponentType } from 'preact';
import { cardLayoutKey } from '../../model/read-card.ts';
import type { CardPageProps } from './card-page-props.ts';
import { DefaultPage } from './default-page.tsx';
import css from './frame.module.css';

/** The looks that draw their pages themselves. */
const looks: Readonly<Record<string, ComponentType<CardPageProps>>> = {};

/** One page of a card, in the card's look. */
export function ThemedCardPage(props: CardPageProps) {
  const Page = looks[cardLayoutKey(props.card)] ?? DefaultPage;
  return (
    <section class={css.page} data-testid={`card-page-${props.number}`}>
      <Page {...props} />
    </section>
  );
}
