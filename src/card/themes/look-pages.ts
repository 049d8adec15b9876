import { type LazyView, lazyView } from '../../ui/pages/lazy-view.tsx';
import type { CardView } from '../model/card-view.ts';
import type { CardPageProps } from './frame/card-page-props.ts';

/** The view that draws a page, for each look. Its code loads with the first card that needs it. */
const looks: ReadonlyMap<string, LazyView<CardPageProps>> = new Map([
  ['ticket', lazyView(() => import('./ticket/ticket-page.tsx').then((module) => module.TicketPage))],
  ['journal', lazyView(() => import('./journal/journal-page.tsx').then((module) => module.JournalPage))],
  ['magazine', lazyView(() => import('./magazine/magazine-page.tsx').then((module) => module.MagazinePage))],
]);

/** Also for looks that have no pages of their own. */
const usual = lazyView(() => import('./polaroid/polaroid-page.tsx').then((module) => module.PolaroidPage));

export const lookPageOf = (card: CardView): LazyView<CardPageProps> => looks.get(card.theme.key) ?? usual;
