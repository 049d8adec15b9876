/*
 * Shows the catalog's block types in groups, narrowed by a search field, and gives the type of the
 * tapped tile to `close`. The search text is a signal handed to the input as a whole. Reading its
 * value while drawing makes the sheet filter again after each change, so no input handler is
 * needed.
 */
import { useSignal } from '@preact/signals';
import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { SearchTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { PathIcon } from '../../../ui/look/icons.tsx';
import { MemberBadge } from '../../../ui/pages/cards.tsx';
import type { BlockCatalog, BlockCatalogEntry, BlockCatalogGroup } from '../editor-data.ts';
import css from './add-block-sheet.module.css';
import { blockTypeIcon } from './block-type-icons.ts';
import { SheetScroller } from './editor-sheet.tsx';

interface AddBlockSheetProps {
  readonly catalog: BlockCatalog;
  readonly close: (type: string) => void;
}

/** The kinds of blocks; gives the chosen one. */
export function AddBlockSheet({ catalog, close }: AddBlockSheetProps) {
  const search = useSignal('');
  const groups = findBlocks(catalog, search.value);
  return (
    <>
      <SheetHeader title="添加内容" />
      <div class={css.search}>
        <SearchTextInput value={search} hint="搜索版块" label="搜索版块" testId="add-search" />
      </div>
      <SheetScroller fills>
        {groups.length === 0 && <p class={css.none}>没有找到这个版块</p>}
        {groups.map(({ label, items }) => (
          <section key={label} class={css.group}>
            <h3 class={css.heading}>{label}</h3>
            <div class={css.tiles}>
              {items.map((entry) => (
                <Tile key={entry.type} entry={entry} onTap={() => close(entry.type)} />
              ))}
            </div>
          </section>
        ))}
      </SheetScroller>
    </>
  );
}

/** Finds types by the names that the sheet shows. */
export function findBlocks({ groups }: BlockCatalog, search: string): BlockCatalogGroup[] {
  // Part of a name is enough, in upper or lower case: ` FA ` becomes `fa` and finds `FAQ`. An
  // empty search is part of every label and so leaves all blocks in place.
  const wanted = search.trim().toLowerCase();
  // The groups are copied with fewer items, never changed, as the next search starts from the
  // whole catalog again. Groups left empty are dropped, so no heading stands alone and an empty
  // result means that nothing was found.
  return groups
    .map((group) => ({
      ...group,
      items: group.items.filter(({ label }) => label.toLowerCase().includes(wanted)),
    }))
    .filter(({ items }) => items.length > 0);
}

const Tile = ({ entry, onTap }: { entry: BlockCatalogEntry; onTap: () => void }) => (
  <Pressable class={css.tile!} testId={`add-${entry.type}`} onTap={onTap}>
    <span class={css.box}>
      <PathIcon commands={blockTypeIcon(entry.type)} />
      {entry.isForMembers && (
        <span class={css.badge}>
          <MemberBadge />
        </span>
      )}
    </span>
    <span class={css.label}>{entry.label}</span>
  </Pressable>
);
