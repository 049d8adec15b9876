import { firstCharacters } from '../../../ui/inputs/characters.ts';
import type { CardPage } from '../../model/card-block.ts';

/** An index tab, and the places of the pages that belong to it. */
export interface PageTab {
  readonly label: string;
  readonly pages: readonly number[];
}

/** A tab for each page that begins something; those that only go on with it share it. */
export function pageTabsOf(pages: readonly CardPage[]): PageTab[] {
  const tabs: PageTab[] = [];
  for (const [place, page] of pages.entries()) {
    const last = tabs.at(-1);
    if (page.isContinuation && last) tabs[tabs.length - 1] = { ...last, pages: [...last.pages, place] };
    else tabs.push({ label: labelOf(page) || String(place + 1), pages: [place] });
  }
  return tabs.slice(0, 6);
}

const labelOf = ({ role, title }: CardPage): string =>
  role === 'cover' ? '名片' : firstCharacters(title.replace(/\s+/g, ''), 2);
