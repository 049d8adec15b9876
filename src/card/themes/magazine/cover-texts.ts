import { charactersOf } from '../../../ui/inputs/characters.ts';
import type { CardView } from '../../model/card-view.ts';
import { cardPages } from '../../model/read-card.ts';
import { leadingSection } from '../frame/page-parts.tsx';

/** The phrases of a headline that the cover marks. */
export const highlightsOf = (headline: string): string[] =>
  headline
    .split(/[・｜|·]/)
    .map((phrase) => phrase.trim())
    .filter((phrase) => phrase !== '')
    .slice(0, 3);

interface ContentsEntry {
  readonly number: number;
  readonly title: string;
}

/** What the cover announces of the pages behind it. */
export const contentsOf = (card: CardView): ContentsEntry[] =>
  cardPages(card)
    .slice(1)
    .filter((page) => !page.isContinuation)
    .slice(0, 4)
    .map((page) => ({
      number: page.index + 1,
      title: leadingSection({ card, page })?.title ?? page.title,
    }));

const perColumn = 15;
const mostColumns = 3;

/** In a text that runs downwards these stand in the upper right corner of their place. */
export const isCornerMark = (character: string | undefined): boolean =>
  character !== undefined && ['，', '。', '、'].includes(character);

/** The columns of a text that runs downwards. A text too long for them is cut off. */
export function verticalColumnsOf(text: string): string[][] {
  const characters = charactersOf(text);
  const columns: string[][] = [];
  for (let start = 0; start < characters.length && columns.length < mostColumns; ) {
    const full = start + perColumn;
    // No column begins with a mark: it hangs below the one before.
    const end = isCornerMark(characters[full]) ? full + 1 : full;
    columns.push(characters.slice(start, end));
    start = end;
  }
  return columns;
}
