/*
 * Lays out a paged card for editing as one scrolling list: each page in a frame with its number,
 * then the blocks that no page contains, then the hooks' trailing part. The pages come from the
 * card's stored pagination, so a block can exist before it has a place there. Each page compares
 * the data it depends on and keeps its earlier drawing when that is unchanged, which spares long
 * cards a full redraw for each edit.
 */
import type { CSSProperties } from 'preact';
import { useMemo, useRef } from 'preact/hooks';
import { interTextStyle } from '../../../ui/look/text-styles.ts';
import { ScrollArea } from '../../../ui/pages/scroll-area.tsx';
import { CardBlockView } from '../../blocks/card-block-view.tsx';
import type { CardPage } from '../../model/card-block.ts';
import type { CardView } from '../../model/card-view.ts';
import { cardCanvasHeight, cardCanvasWidth, cardPages, cardThemeIsDark } from '../../model/read-card.ts';
import { ThemedCardPage } from '../../themes/frame/themed-card-page.tsx';
import type { CardEditorHooks } from '../../view/card-editor-hooks.ts';
import { keepEqual } from '../keep-equal.ts';
import css from './card-pages-editor.module.css';

interface CardPagesEditorProps {
  readonly card: CardView;
  readonly editor: CardEditorHooks;
}

const labelStyle = (card: CardView): CSSProperties =>
  interTextStyle(12, { weight: 800, colour: cardThemeIsDark(card) ? 'rgb(255 255 255 / 75%)' : '#5A5566' });

/** All pages of a card below each other, and what has no page yet. */
export function CardPagesEditor({ card, editor }: CardPagesEditorProps) {
  const pages = cardPages(card);
  const placed = new Set(pages.flatMap(({ items }) => items.map(({ id }) => id)));
  // Page items hold their ids as text and blocks hold numbers, so block 7 is looked up as '7'.
  // Without `String` no block would match and all would be listed as unplaced.
  const unplaced = card.blocks.filter(({ id }) => !placed.has(String(id)));
  // The canvas size goes to the stylesheet as custom properties. The cast is there because
  // `CSSProperties` has no such keys.
  const size = { '--width': cardCanvasWidth(card), '--height': cardCanvasHeight(card) } as CSSProperties;
  return (
    <ScrollArea class={css.list} testId="editor-pages">
      {pages.map((page, index) => (
        <section key={index} class={css.place} style={size}>
          <h2 class={css.label} style={labelStyle(card)} data-testid={`edit-page-label-${index}`}>
            第 {index + 1} 页 / {pages.length}
          </h2>
          <div class={css.frame}>
            <div class={css.canvas}>
              <EditedPage card={card} editor={editor} page={page} number={index + 1} count={pages.length} />
            </div>
          </div>
        </section>
      ))}
      {unplaced.length > 0 && (
        <p
          class={css.note}
          style={interTextStyle(12, { weight: 800, colour: '#5A5566' })}
          data-testid="edit-pages-extra"
        >
          还没排进页面（隐藏的块、刚加的块；保存后重新分页）
        </p>
      )}
      {unplaced.map((block) => (
        <div key={block.id} class={css.unplaced}>
          {editor.wrapBlock(block, <CardBlockView card={card} block={block} isEdited />)}
        </div>
      ))}
      {editor.trailing}
    </ScrollArea>
  );
}

interface EditedPageProps extends CardPagesEditorProps {
  readonly page: CardPage;
  readonly number: number;
  readonly count: number;
}

/** Drawn again only when something on this very page has changed. */
function EditedPage({ card, editor, page, number, count }: EditedPageProps) {
  // Blocks and pagination cover the whole card and would change with an edit on any page, so they
  // are taken out; what remains affects all pages.
  const { blocks, pagination, ...rest } = card.json;
  // For a page with items 3 and 5, an edit to block 9 leaves this list equal. An item whose block
  // is gone gives undefined.
  const onPage = page.items.map(({ id }) => card.findBlock(id)?.json);
  const content = useRef<unknown>(undefined);
  // The memo below compares by identity, so it relies on `keepEqual` to return the earlier object
  // while the content is the same.
  content.current = keepEqual(content.current, { rest, page: page.json, onPage });
  // `card` and `page` are left out of the dependencies on purpose: they may be new objects with
  // the same content, and `content.current` stands for what matters in them.
  return useMemo(
    () => <ThemedCardPage card={card} page={page} number={number} count={count} editor={editor} />,
    [content.current, editor, number, count],
  );
}
