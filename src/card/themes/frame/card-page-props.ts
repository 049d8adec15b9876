import type { ReadonlySignal } from '@preact/signals';
import type { DeckState } from '../../deck/deck-state.ts';
import type { CardPage } from '../../model/card-block.ts';
import type { CardView } from '../../model/card-view.ts';
import type { CardEditorHooks } from '../../view/card-editor-hooks.ts';

/** What every look draws a page from. */
export interface CardPageProps {
  readonly card: CardView;
  /** Nothing for the cover that some looks put before all pages. */
  readonly page?: CardPage;
  /** From 1; both are 0 for that cover. */
  readonly number: number;
  readonly count: number;
  /** The deck that turns the page; nothing where it stands alone. */
  readonly deck?: DeckState;
  /**
   * How far the page has been torn away, 0 to 1. Follow it in an effect that writes to the torn pieces: it
   * changes with every frame, too often to draw the page again.
   */
  readonly tear?: ReadonlySignal<number>;
  /** The page stands in the card's editor. */
  readonly editor?: CardEditorHooks;
}

/** The page introduces the card's owner. */
export const isCoverRole = ({ page }: Pick<CardPageProps, 'page'>): boolean => page?.role === 'cover';
