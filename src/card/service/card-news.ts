import { News } from '../../state/news.ts';
import type { CardView } from '../model/card-view.ts';

const news = new News<CardView | undefined>();

/** The own card is another one, or may be: an answer was lost. `card`: as visitors see it now, if that is known. */
export const tellCardChanged = (card?: CardView): void => news.tell(card);
export const onCardChanged = (listener: (card?: CardView) => void): (() => void) => news.listen(listener);
