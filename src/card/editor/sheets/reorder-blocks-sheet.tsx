/*
 * Lets the user drag the card's blocks into a new order and hands the ids back on saving. The rows
 * are built one time from the data and the order chosen so far, then live in local state; drags
 * change only that state, and nothing reaches the card until the save button closes the sheet.
 */
import { useState } from 'preact/hooks';
import { FilledButton } from '../../../ui/inputs/buttons.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { ReorderList } from '../../../ui/touch/reorder-list.tsx';
import { orderWith } from '../block-order.ts';
import type { CardEditorData } from '../editor-data.ts';
import { blockSummaryLine } from './block-summary.ts';
import { SheetScroller } from './editor-sheet.tsx';
import css from './reorder-blocks-sheet.module.css';

interface ReorderBlocksSheetProps {
  readonly data: CardEditorData;
  /** The order to begin with, where it differs from the card's. */
  readonly chosen: readonly number[];
  /** Given the blocks' ids in their new order. */
  readonly close: (ids: readonly number[]) => void;
}

/** Works on the order that it was opened with: no reload moves a row under the finger. */
export function ReorderBlocksSheet({ data, chosen, close }: ReorderBlocksSheetProps) {
  // Social blocks are left out, so the ids given to `close` don't contain them. Ids become strings
  // for the list and numbers again on saving.
  const [rows, setRows] = useState(() =>
    orderWith(data, chosen)
      .map((id) => data.blockById(id)!)
      .filter(({ isSocial }) => !isSocial)
      .map((block) => ({
        id: String(block.id),
        label: data.catalog.titleOf(block.type),
        summary: blockSummaryLine(block),
      })),
  );
  // A move takes the row out first and then inserts it, so `to` counts without it: moving 0 to 2
  // in a, b, c gives b, c, a.
  return (
    <>
      <SheetHeader title="调整顺序" />
      <p class={css.hint}>按住右侧把手拖动</p>
      <SheetScroller>
        <ReorderList
          items={rows}
          renderItem={({ id, label, summary }) => (
            <div class={css.row} data-testid={`order-${id}`}>
              <p class={css.title}>{label}</p>
              {summary && <p class={css.summary}>{summary}</p>}
            </div>
          )}
          onMove={(from, to) => setRows(rows.toSpliced(from, 1).toSpliced(to, 0, rows[from]!))}
        />
      </SheetScroller>
      <div class={css.save}>
        <FilledButton
          label="保存顺序"
          testId="reorder-save"
          onTap={() => close(rows.map(({ id }) => Number(id)))}
        />
      </div>
    </>
  );
}
