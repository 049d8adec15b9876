/*
 * Draws one button for each tab that `pageTabsOf` makes from the deck's pages, and marks the one
 * whose pages include the given place. A tab stays marked on the continuation pages that share it,
 * while a tap leads to the first of its pages.
 */
import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { charactersOf } from '../../../ui/inputs/characters.ts';
import { cardFontTextStyle } from '../../../ui/look/text-styles.ts';
import type { DeckState } from '../../deck/deck-state.ts';
import css from './journal-pieces.module.css';
import { pageTabsOf } from './page-tabs.ts';

const colours = ['#FD8BA8', '#7DD0F0', '#FFD66B', '#B9A4EF', '#9BE0B8'];

interface JournalPageTabsProps {
  readonly deck: DeckState;
  /** The place of the page that they stand beside, from 0. */
  readonly place: number;
}

/** The coloured tabs of a notebook: each leads to what it is named after. */
export function JournalPageTabs({ deck, place }: JournalPageTabsProps) {
  const style = cardFontTextStyle('#3B3127', 13, {
    fonts: ['klee_one', 'lxgw_wenkai'],
    weight: 600,
    lineHeight: 1.1,
  });
  // Places count from 0 within `deck.pages`, while the deck is sent to that place plus
  // `coverOffset`. Each tab has at least one page, so `pages[0]` exists. With five colours, a
  // sixth tab takes the first colour again.
  return (
    <nav class={css.tabs} aria-label="目录">
      {pageTabsOf(deck.pages).map(({ label, pages }, index) => (
        <Pressable
          key={index}
          class={`${css.tab} ${pages.includes(place) ? css.current : ''}`}
          style={{ ...style, backgroundColor: colours[index % colours.length]! }}
          label={label}
          onTap={() => void deck.goToPage(deck.coverOffset + pages[0]!)}
        >
          {charactersOf(label).map((character, line) => (
            <span key={line}>{character}</span>
          ))}
        </Pressable>
      ))}
    </nav>
  );
}
