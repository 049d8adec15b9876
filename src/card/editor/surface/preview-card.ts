import { asJsonMap } from '../../../values/json.ts';
import { CardView } from '../../model/card-view.ts';
import { cardPages, isPagedCardLayout } from '../../model/read-card.ts';
import type { CardEditorData } from '../editor-data.ts';
import { keepEqual } from '../keep-equal.ts';

interface PreviewOptions {
  /** Otherwise a card with pages is shown as one that scrolls. */
  readonly keepsLayout?: boolean;
  /** The card shown before: given back when nothing has changed. */
  readonly before?: CardView;
}

/** The card as its editor shows it: with the blocks hidden from visitors, and without the follow button. */
export function buildEditorPreviewCard(
  data: CardEditorData,
  card: CardView,
  { keepsLayout = false, before }: PreviewOptions = {},
): CardView {
  const layout = asJsonMap(card.json.layout);
  const json = keepEqual(before?.json, {
    ...card.json,
    blocks: data.nonSocialBlocks.map((block) => block.toRenderBlock().json),
    socials: data.socialBlocks.filter(({ isEnabled }) => isEnabled).map((one) => one.toRenderBlock().json),
    layout: isPagedCardLayout(card) && !keepsLayout ? { ...layout, key: 'classic', mode: 'scroll' } : layout,
    follow: { ...card.followMap, visible: false },
  });
  return before?.json === json ? before : new CardView(json, { source: card.source, follow: card.follow });
}

const roleNames: Readonly<Record<string, string>> = { cover: '名片页', back: '封底' };

/** Where the pages of a card begin: their names by the id of their first block. */
export function pageMarksForCard(card: CardView): ReadonlyMap<string, string> {
  const marks = new Map<string, string>();
  if (!isPagedCardLayout(card)) return marks;
  for (const { index, title, role, items } of cardPages(card)) {
    const [first] = items;
    const goesOn = (first?.from ?? 0) >= 1;
    if (!first || goesOn || marks.has(first.id)) continue;
    marks.set(first.id, [`第 ${index + 1} 页`, title, roleNames[role]].filter(Boolean).join(' · '));
  }
  return marks;
}
