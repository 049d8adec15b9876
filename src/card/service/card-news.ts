import { News } from '../../state/news.ts';
import type { CardView } from '../model/card-view.ts';

const news = new News<CardView | undefined>();

/** The user's own card has changed, or may have, as after a lost reply. `card`: the new one, if known. */
export const tellCardChanged = (card?: CardView): void => news.tell(card);
export const onCardChanged = (listener: (card?: CardView) => void): (() => void) => news.listen(listener);
