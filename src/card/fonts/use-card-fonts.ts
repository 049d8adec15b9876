import { useEffect, useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import type { CardView } from '../model/card-view.ts';
import { cardFonts } from './card-fonts.ts';
import { fontNeedsOf } from './font-needs.ts';

/** Loads the fonts of a card while it is shown. A changed text may need characters that aren't loaded yet. */
export function useCardFonts(card: CardView): void {
  const app = useAppScope();
  const savesData = app.lowDataMode.value;
  const [closing] = useState(() => new AbortController());
  useEffect(() => () => closing.abort(), [closing]);
  useEffect(() => {
    if (!savesData) void cardFonts.ensureFonts(app, fontNeedsOf(card), closing.signal);
  }, [app, card, savesData, closing]);
}
